#include "incoming/filetext.h"

#include <QStringDecoder>
#include <algorithm>

/// Some programs write Windows-1250 where code page 852 belongs: then ł, ą and ż would be frames of tables, which no
/// document has.
static bool isWin1250Instead(QByteArrayView file)
{
    const auto count = [file](QByteArrayView letters) {
        return std::ranges::count_if(file, [letters](char c) { return letters.contains(c); });
    };
    return count("\xB3\xB9\xBF") > count("\x88\xA5\xBE");
}

/// Most programs don't mark their UTF-8. Texts of the other code pages are none, or have signs of other alphabets then:
/// so has "SPÓŁKA" in Windows-1250.
static bool isUnmarkedUtf8(QByteArrayView file)
{
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(file);
    return !utf8.hasError() && std::ranges::any_of(text, [](QChar c) { return c >= u'\u0080' && c < u'\u0250'; });
}

QString textOfFile(QByteArrayView file, CodePage page)
{
    if (file.startsWith(utf8Mark))
        return QString::fromUtf8(file.sliced(utf8Mark.size()));
    if (isUnmarkedUtf8(file))
        return QString::fromUtf8(file);
    return decode(file, page == CodePage::Cp852 && isWin1250Instead(file) ? CodePage::Win1250 : page);
}
