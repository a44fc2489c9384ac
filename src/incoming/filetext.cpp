#include "incoming/filetext.h"

QString textOfFile(QByteArrayView file, CodePage page)
{
    return file.startsWith(utf8Mark) ? QString::fromUtf8(file.sliced(utf8Mark.size())) : decode(file, page);
}
