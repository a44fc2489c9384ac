#include "core/firstlines.h"

QString firstLines(const QStringList &lines, int most)
{
    return lines.mid(0, most).join("\r\n")
        + (lines.size() > most ? QString("\r\n… (razem %1)").arg(lines.size()) : QString());
}
