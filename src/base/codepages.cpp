/*
 * Turns bytes of several code pages into text and back, with Windows-1250 in the middle.
 * Windows-1250 and 852 have full tables of their upper 128 signs and go through decodeBy and
 * encodeBy. The other pages are treated as Windows-1250 with different Polish letters, so byte
 * maps, built by mapOf at compile time, swap those and leave the rest. One byte is one QChar in
 * both directions, so lengths never change.
 */
#include "base/codepages.h"

#include <algorithm>
#include <array>

namespace {

using Map = std::array<char, 256>;

// Bytes 0x80 to 0xFF of Windows-1250; its five unused bytes stand for themselves.
constexpr std::u16string_view win1250High =
    u"€\u0081‚\u0083„…†‡\u0088‰Š‹ŚŤŽŹ\u0090‘’“”•–—\u0098™š›śťžź\u00A0ˇ˘Ł¤Ą¦§¨©Ş«¬\u00AD®Ż°±˛ł´µ¶·¸ąş»Ľ˝ľż"
    u"ŔÁÂĂÄĹĆÇČÉĘËĚÍÎĎĐŃŇÓÔŐÖ×ŘŮÚŰÜÝŢßŕáâăäĺćçčéęëěíîďđńňóôőö÷řůúűüýţ˙";
// decodeBy takes byte - 0x80 as the index without a test, so the table needs exactly 128 signs, in
// the order of the bytes.
static_assert(win1250High.size() == 128);

// The same of code page 852.
constexpr std::u16string_view cp852High = u"ÇüéâäůćçłëŐőîŹÄĆÉĹĺôöĽľŚśÖÜŤťŁ×čáíóúĄąŽžĘę¬źČş«»░▒▓│┤ÁÂĚŞ╣║╗╝Żż┐"
                                          u"└┴┬├─┼Ăă╚╔╩╦╠═╬¤đĐĎËďŇÍÎě┘┌█▄ŢŮ▀ÓßÔŃńňŠšŔÚŕŰýÝţ´\u00AD˝˛ˇ˘§÷¸°¨˙űŘř■\u00A0";
static_assert(cp852High.size() == 128);

// What is written for signs that a code page lacks and that have no plain letter.
constexpr std::u16string_view typographic = u"„”“‚‘’‹›–—•·…€µ";
constexpr std::string_view typewritten = "\"\"\"'''<>--*..Eu";
// Signs and their replacements are paired by position, one byte for one sign.
static_assert(typographic.size() == typewritten.size());

// Ą Ć Ę Ł Ń Ó Ś Ź Ż ą ć ę ł ń ó ś ź ż
constexpr std::array<std::string_view, 4> letters{
    "\xA5\xC6\xCA\xA3\xD1\xD3\x8C\x8F\xAF\xB9\xE6\xEA\xB3\xF1\xF3\x9C\x9F\xBF", // Windows-1250
    "\xA1\xC6\xCA\xA3\xD1\xD3\xA6\xAC\xAF\xB1\xE6\xEA\xB3\xF1\xF3\xB6\xBC\xBF", // ISO-8859-2
    "\x8F\x95\x90\x9C\xA5\xA3\x98\xA0\xA1\x86\x8D\x91\x92\xA4\xA2\x9E\xA6\xA7", // Mazovia
    "ACELNOSZZacelnoszz",
};

// What stands in the broken names, and the letter that was meant, in Windows-1250.
constexpr std::string_view brokenBytes = "\x23\x80\x8A\x9D\xA1\xB9\xBB\xBD\xC3\xC6\xCB\xD0\xE0\xE8\xEE\xFA";
constexpr std::string_view mendedBytes = "\xB3-\xE6\x9C\xF3\xA5\xAF\xF1\xC6\x8F\xD3\xD1\xEA\x9F\x8C\xA3";
static_assert(brokenBytes.size() == mendedBytes.size());

// Starts with each byte as itself, then changes those in `from`; `to` must be as long. The
// unsigned cast matters where char is signed, as bytes from 0x80 would be negative indexes.
constexpr Map mapOf(std::string_view from, std::string_view to)
{
    Map map{};
    for (int byte = 0; byte < 256; ++byte)
        map[size_t(byte)] = static_cast<char>(byte);
    for (size_t at = 0; at < from.size(); ++at)
        map[static_cast<unsigned char>(from[at])] = to[at];
    return map;
}

QByteArray recoded(QByteArray bytes, const Map &map)
{
    for (char &c : bytes)
        c = map[static_cast<unsigned char>(c)];
    return bytes;
}

// The order is that of `letters`, and the first map of either list changes nothing. There is no
// way back from ASCII, where an A may have been an Ą, so toWin1250 is one map shorter.
constexpr std::array<Map, 4> fromWin1250{mapOf(letters[0], letters[0]), mapOf(letters[0], letters[1]),
                                         mapOf(letters[0], letters[2]), mapOf(letters[0], letters[3])};
constexpr std::array<Map, 3> toWin1250{mapOf(letters[0], letters[0]), mapOf(letters[1], letters[0]),
                                       mapOf(letters[2], letters[0])};

/// Where the letters of a page stand in `letters`.
constexpr size_t lettersOf(CodePage page)
{
    // Cp852 gets 0 as well, but decode and encode deal with it before they ask.
    return page == CodePage::Latin2 ? 1 : page == CodePage::Mazovia ? 2 : page == CodePage::Ascii ? 3 : 0;
}

/// `high` are the signs of the bytes from 0x80.
QString decodeBy(std::u16string_view high, QByteArrayView bytes)
{
    QString text(bytes.size(), Qt::Uninitialized);
    std::transform(bytes.begin(), bytes.end(), text.begin(), [high](char c) {
        const auto byte = static_cast<unsigned char>(c);
        return QChar(byte < 0x80 ? char16_t(byte) : high[byte - 0x80]);
    });
    return text;
}

// Tries the closest match first: the page's own signs, then the typewriter ones, then the plain
// letter, and at last "?". So a page that has € keeps it, and only the others get "E".
char byteOf(QChar c, std::u16string_view high)
{
    if (c.unicode() < 0x80)
        return static_cast<char>(c.unicode());
    if (const auto at = high.find(c.unicode()); at != high.npos)
        return static_cast<char>(0x80 + at);
    if (const auto at = typographic.find(c.unicode()); at != typographic.npos)
        return typewritten[at];
    // "ñ" splits into n and a tilde and becomes "n"; "²" stands for the single sign "2". A sign
    // that doesn't split gives an empty string, and isOneLetter then keeps plain[0] from being
    // read.
    const QString plain = c.decomposition();
    const bool isOneLetter = plain.size() == 1 || c.decompositionTag() == QChar::Canonical; // "½" is no 1
    return isOneLetter && plain[0].unicode() < 0x80 ? static_cast<char>(plain[0].unicode()) : '?';
}

QByteArray encodeBy(std::u16string_view high, QStringView text)
{
    QByteArray bytes(text.size(), Qt::Uninitialized);
    std::transform(text.begin(), text.end(), bytes.begin(), [high](QChar c) { return byteOf(c, high); });
    return bytes;
}

} // namespace

QString decodeWin1250(QByteArrayView bytes)
{
    return decodeBy(win1250High, bytes);
}

QByteArray encodeWin1250(QStringView text)
{
    return encodeBy(win1250High, text);
}

QString decode(QByteArrayView bytes, CodePage page)
{
    if (page == CodePage::Cp852)
        return decodeBy(cp852High, bytes);
    // ASCII must leave here: lettersOf gives 3 for it, which is past the end of toWin1250.
    if (page == CodePage::Win1250 || page == CodePage::Ascii)
        return decodeWin1250(bytes);
    return decodeWin1250(recoded(bytes.toByteArray(), toWin1250[lettersOf(page)]));
}

QByteArray encode(QStringView text, CodePage page)
{
    // Windows-1250 comes first, so signs that it lacks are already replaced when the map changes
    // the letters.
    return page == CodePage::Cp852 ? encodeBy(cp852High, text)
                                   : recoded(encodeWin1250(text), fromWin1250[lettersOf(page)]);
}

QByteArray Win1250ToLatin2(QByteArray bytes)
{
    return recoded(std::move(bytes), fromWin1250[1]);
}
QByteArray Latin2ToWin1250(QByteArray bytes)
{
    return recoded(std::move(bytes), toWin1250[1]);
}
QByteArray Win1250ToCp852(QByteArray bytes)
{
    // Goes through text because the tables of the two pages differ in far more than the Polish
    // letters.
    return encode(decodeWin1250(bytes), CodePage::Cp852);
}
QByteArray Cp852ToWin1250(QByteArray bytes)
{
    return encodeWin1250(decode(bytes, CodePage::Cp852));
}
QByteArray Win1250ToMazovia(QByteArray bytes)
{
    return recoded(std::move(bytes), fromWin1250[2]);
}
QByteArray MazoviaToWin1250(QByteArray bytes)
{
    return recoded(std::move(bytes), toWin1250[2]);
}
QByteArray Win1250ToAscii(QByteArray bytes)
{
    return recoded(std::move(bytes), fromWin1250[3]);
}

QString withoutPolishLetters(QStringView text)
{
    // Must keep the order of `letters`, since the place found here is the index into its last row.
    // This works on text, so signs outside Windows-1250 stay as they are.
    static constexpr std::u16string_view polish = u"ĄĆĘŁŃÓŚŹŻąćęłńóśźż";
    QString plain = text.toString();
    for (QChar &c : plain)
        if (const auto at = polish.find(c.unicode()); at != polish.npos)
            c = QLatin1Char(letters[3][at]);
    return plain;
}

QByteArray ConvertToWin1250(QByteArray bytes)
{
    // For broken names only, and only once: some mended bytes are in the broken list themselves,
    // so a second pass would change them again.
    static constexpr Map mended = mapOf(brokenBytes, mendedBytes);
    return recoded(std::move(bytes), mended);
}
