#include "import/freeskrot.h"

#include "engine/catalogue.h"

QString freeSkrot(const QString &skrot, const std::function<bool(const QString &)> &isTaken)
{
    const int width = Catalogue::instance().find("KONTRAH")->column("Skrot")->size;
    QString free = skrot.left(width);
    for (int n = 1; isTaken(free); ++n) {
        const QString number = n < 10 ? '_' + QString::number(n) : QString::number(n);
        free = skrot.left(width - number.size()) + number;
    }
    return free;
}
