#include "base/codepages.h"
#include <gtest/gtest.h>

static const char polish[] = "ĄĆĘŁŃÓŚŹŻ ąćęłńóśźż";

TEST(CodePages, Windows1250KeepsAll256Bytes)
{
    QByteArray all;
    for (int byte = 0; byte < 256; ++byte)
        all += static_cast<char>(byte);
    EXPECT_EQ(encodeWin1250(decodeWin1250(all)), all);
    EXPECT_EQ(decodeWin1250("\x80\x9C\xFF"), "€ś˙");
    EXPECT_EQ(encodeWin1250(u"ñ m³ ½ Ж"), "n m3 ? ?"); // what the page lacks
}

TEST(CodePages, ConvertThePolishLettersBothWays)
{
    struct Case {
        CodePage page;
        const char *bytes;
    };
    for (auto [page, bytes] :
         {Case{CodePage::Latin2, "\xA1\xC6\xCA\xA3\xD1\xD3\xA6\xAC\xAF \xB1\xE6\xEA\xB3\xF1\xF3\xB6\xBC\xBF"},
          {CodePage::Cp852, "\xA4\x8F\xA8\x9D\xE3\xE0\x97\x8D\xBD \xA5\x86\xA9\x88\xE4\xA2\x98\xAB\xBE"},
          {CodePage::Mazovia, "\x8F\x95\x90\x9C\xA5\xA3\x98\xA0\xA1 \x86\x8D\x91\x92\xA4\xA2\x9E\xA6\xA7"}}) {
        EXPECT_EQ(encode(QString(polish), page), bytes);
        EXPECT_EQ(decode(bytes, page), polish);
    }
    EXPECT_EQ(encode(QString(polish), CodePage::Ascii), "ACELNOSZZ acelnoszz");
    EXPECT_EQ(withoutPolishLetters(u"Łódź Ü"), "Lodz Ü");
}

TEST(CodePages, HaveAllSignsOf852)
{
    EXPECT_EQ(decode("\xE6koda \xF5\x35 \xF8\x43 \xCD", CodePage::Cp852), "Škoda §5 °C ═");
    QByteArray all;
    for (int byte = 0; byte < 256; ++byte)
        all += static_cast<char>(byte);
    EXPECT_EQ(encode(decode(all, CodePage::Cp852), CodePage::Cp852), all);
    EXPECT_EQ(encode(u"„Żółw” – 5 ñ ‰", CodePage::Cp852), "\"\xBD\xA2\x88w\" - 5 n ?");
    EXPECT_EQ(Win1250ToCp852("\x8Akoda \xA7"), "\xE6koda \xF5");
    EXPECT_EQ(Cp852ToWin1250("\xE6koda \xF5"), "\x8Akoda \xA7");
}

TEST(CodePages, LeaveEveryOtherByteAlone)
{
    EXPECT_EQ(Win1250ToLatin2("\xC4 A1\x80"), "\xC4 A1\x80"); // Ä and € keep their bytes
    EXPECT_EQ(ConvertToWin1250("\x23 \xC6 x"), "\xB3 \x8F x");
}
