#include "incoming/filetext.h"

#include <QStringDecoder>
#include <algorithm>
#include <optional>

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

/// Nothing for UTF-8.
static std::optional<CodePage> pageOf(QByteArrayView file, CodePage page)
{
    if (file.startsWith(utf8Mark) || isUnmarkedUtf8(file))
        return {};
    return page == CodePage::Cp852 && isWin1250Instead(file) ? CodePage::Win1250 : page;
}

QString textOfFile(QByteArrayView file, CodePage page)
{
    if (const auto own = pageOf(file, page))
        return decode(file, *own);
    return QString::fromUtf8(file.startsWith(utf8Mark) ? file.sliced(utf8Mark.size()) : file);
}

QByteArray fileWithText(const QString &text, QByteArrayView file, CodePage page)
{
    if (const auto own = pageOf(file, page))
        return encode(text, *own);
    return (file.startsWith(utf8Mark) ? utf8Mark.toByteArray() : QByteArray()) + text.toUtf8();
}
