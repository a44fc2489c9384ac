#include "incoming/filetext.h"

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

QString textOfFile(QByteArrayView file, CodePage page)
{
    if (file.startsWith(utf8Mark))
        return QString::fromUtf8(file.sliced(utf8Mark.size()));
    return decode(file, page == CodePage::Cp852 && isWin1250Instead(file) ? CodePage::Win1250 : page);
}
