#include "base/errors.h"
#include "import/bufferfile/bufferfile.h"
#include <gtest/gtest.h>

TEST(BufferLine, IsSplitIntoItsFields)
{
    struct Case {
        const char *line;
        QStringList fields;
    };
    for (const auto &[line, fields] : std::initializer_list<Case>{
             {"Nowak;Jan;", {"Nowak", "Jan"}},
             {"Nowak;Jan", {"Nowak"}}, // the last one isn't ended
             {";; a ;", {"", "", " a "}},
             {R"("a;b";c;)", {"a;b", "c"}},
             {R"("""Zośka"" i inni";"";)", {"\"Zośka\" i inni", ""}},
             {R"(Sklep "Świt";)", {"Sklep \"Świt\""}},
             {R"(a;"b")", {"a", "b"}}, // a quote at the end of the line ends it
             {R"(a;"b)", {"a"}},
             {"ĺň;", {"ĺň"}},
             {"", {}},
         })
        EXPECT_EQ(splitBufferLine(line), fields) << line;
    try {
        splitBufferLine(R"(a;"b"c;)");
        FAIL();
    } catch (const Error &error) {
        EXPECT_EQ(error.message,
                  "Nastąpił błąd odczytu danych nr 2 w linii:#13#10#a;\"b\"c;#13#10#Niepoprawna "
                  "struktura znaków \" lub ; ");
    }
}

TEST(BufferField, ReadsBackAsItWas)
{
    for (const auto &[text, written] : std::initializer_list<std::pair<const char *, const char *>>{
             {"", ";"},
             {"Sklep \"Świt\"", "Sklep \"Świt\";"},
             {"\"Świt\"", "\"\"\"Świt\"\"\";"},
             {"a;b", "\"a;b\";"},
             {"a;\"b", "\"a;\"\"b\";"},
         }) {
        EXPECT_EQ(bufferField(text), written);
        EXPECT_EQ(splitBufferLine(bufferField(text)), QStringList(text));
    }
    EXPECT_EQ(bufferField(QString("a\r\nb\rc\nd")), "a@$%b@$%c@$%d;");
}

TEST(BufferFile, HoldsRecordsInTheirSections)
{
    const BufferFile file =
        BufferFile::parse("v3.08\r\n*W\r\nŻak;\r\n\r\nĆma;\r\n*F\r\nA;\r\nR;x;\r\n*K\r\nk1;\r\n*F\r\nB;\r\n"
                          "*F\r\nC;\r\n*K\r\nk2;\r\n*abc;\r\n*K\r\nk3;\r\n*U\r\nP;lost;\r\nŻak;\r\nP;A;\r\n"
                          "P;B;\r\n*K\r\nk4;\r\n\r\n\x1a",
                          CodePage::Win1250);
    EXPECT_EQ(file.owners.size(), 2);
    ASSERT_EQ(file.firms.size(), 3);
    EXPECT_EQ(file.firms[0].accounts.size(), 1);
    EXPECT_EQ(file.firms[0].contractors.value(0).field(1), "k1");
    EXPECT_EQ(file.firms[0].contractors.value(0).line, 10);
    EXPECT_TRUE(file.firms[1].contractors.isEmpty()); // not those of the next firm
    EXPECT_EQ(file.firms[2].contractors.size(), 2);
    ASSERT_EQ(file.holders.size(), 1);
    EXPECT_EQ(file.holders[0].shares.size(), 2);
    EXPECT_EQ(file.holders[0].shares[1].field(1), "B");
}

TEST(BufferFile, IsRefusedWhenItIsNone)
{
    for (const auto &[text, reason] : std::initializer_list<std::pair<QByteArray, const char *>>{
             {"", "Nie można odczytać podanego pliku"},
             {"\r\n\x1a", "Nie można odczytać podanego pliku"},
             {QByteArray("a\0b", 3), "Nie można odczytać podanego pliku"},
             {"v\r\n\r\n*W\r\n", "Struktura pliku jest nieprawidłowa"},
             {"*F\r\nA;\r\n\r\n*K\r\n", "Struktura pliku jest nieprawidłowa"},
             {"*F\r\n*K\r\nk;\r\n", "Struktura pliku jest nieprawidłowa"},
         })
        try {
            BufferFile::parse(text, CodePage::Win1250);
            ADD_FAILURE() << text.toStdString();
        } catch (const Error &error) {
            EXPECT_EQ(error.message, reason);
        }
}

TEST(BufferFile, ComesInEitherCodePage)
{
    // In files of DOS programs every field may have several lines.
    const auto field = [](const QByteArray &text, CodePage page) {
        return BufferFile::parse("*W\r\n" + text, page).owners.value(0).field(1);
    };
    EXPECT_EQ(field("\xAF\xF3\xB3@$%b;", CodePage::Win1250), "Żół@$%b");
    EXPECT_EQ(field("\xBD\xA2\x88@$%b;", CodePage::Cp852), "Żół\r\nb");
}
