#pragma once

#include <QByteArray>
#include <QString>

/// The code pages of files: the program's own, those of older programs and of banks, and plain ASCII (write only).
enum class CodePage { Win1250, Latin2, Cp852, Mazovia, Ascii };

/// What stands before a text in UTF-8.
inline constexpr QByteArrayView utf8Mark = "\xEF\xBB\xBF";

/// Windows-1250 to text and back, all 256 bytes. What Windows-1250 lacks is written as its plain letter, else as "?".
QString decodeWin1250(QByteArrayView bytes);
QByteArray encodeWin1250(QStringView text);

/// Texts of the other code pages. 852 has all its signs; of the others only the 18 Polish letters are told apart, and
/// every other byte is taken as it stands in Windows-1250.
QString decode(QByteArrayView bytes, CodePage page);
QByteArray encode(QStringView text, CodePage page);

QByteArray Win1250ToLatin2(QByteArray bytes);
QByteArray Latin2ToWin1250(QByteArray bytes);
QByteArray Win1250ToCp852(QByteArray bytes);
QByteArray Cp852ToWin1250(QByteArray bytes);
QByteArray Win1250ToMazovia(QByteArray bytes);
QByteArray MazoviaToWin1250(QByteArray bytes);
QByteArray Win1250ToAscii(QByteArray bytes);

/// Ą becomes A, ł becomes l: for receivers that take no Polish letters.
QString withoutPolishLetters(QStringView text);

/// Mends the letters of names that an older program stored with a broken font map.
QByteArray ConvertToWin1250(QByteArray bytes);
