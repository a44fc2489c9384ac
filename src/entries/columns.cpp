#include "entries/columns.h"

#include "core/session.h"
#include <QStringList>

static constexpr std::array names{
    "H - handel 3%",      "P - produkcja 5,5%",  "U85 - usługi 8,5%",   "U170 - usługi 17%",
    "U200 - usługi 20%",  "P10 - przychód 10%",  "7 - sprzedaż tow.",   "8 - pozost.przych.",
    "S - tylko rej.VAT",  "10 - towary handl.",  "11 - koszty uboczne", "?",
    "12 - wynagrodzenia", "13 - pozost.wydatki", "Z - tylko rej.VAT",   "Zh - zakupy handl.",
    "Pz - pozost.zakupy", "15 - kolumna pusta",  "ST - środki trwałe",  "N - przychód",
    "K - koszty",         "N20 - przychód 20%",  "U55 - usługi 5,5%",   "Uw - uwaga",
};

/// Until 2006 advertising had a column of its own, and those after it one number more.
static const char *nameBefore2007(int column)
{
    switch (column) {
    case advertisingColumn:
        return "12 - reprez.i rekl.";
    case 12:
        return "13 - wynagrodzenia";
    case 13:
        return "14 - pozost.wydatki";
    case 17:
        return "16 - kolumna pusta";
    default:
        return names[std::size_t(column)];
    }
}

QString LedgerColumnName(int column, QDate date)
{
    if (column < 0 || column >= int(names.size()))
        return {};
    const QDate day = date.isValid() ? date : WorkingPeriodBegin();
    return day.isValid() && day.year() < 2007 ? nameBefore2007(column) : names[std::size_t(column)];
}

QString LedgerColumnShortName(int column)
{
    const QString name = LedgerColumnName(column);
    return name.left(std::max<qsizetype>(name.indexOf(u'-'), 0)).trimmed();
}

QString ledgerColumnCode(int column)
{
    static constexpr std::array services{"U", "U17", "U20"}; // of columns 2 to 4
    if (column >= 2 && column <= 4)
        return services[std::size_t(column) - 2];
    const QString name = LedgerColumnName(column);
    return name.contains(u'-') ? LedgerColumnShortName(column) : name;
}

QString LedgerColumnParamList(LedgerColumns columns)
{
    QStringList parameters;
    for (int column = 0; column < int(names.size()); ++column)
        if (columns.has(column))
            parameters += ":K" + QString::number(column);
    return parameters.join(u',');
}
