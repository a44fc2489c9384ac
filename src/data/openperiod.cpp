#include "data/openperiod.h"

#include "base/formats.h"

QString howToEndPeriod(QDate from, QDate to, QDate newFrom)
{
    if (to.isValid() || from >= newFrom)
        return {};
    return "\r\rOkres od " + formatDate(from) + " nie ma jeszcze końca. Zrezygnuj (Esc), wpisz w nim \"Do\" "
        + formatDate(newFrom.addDays(-1)) + " i dodaj nowy okres.";
}
