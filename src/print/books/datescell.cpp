#include "print/books/datescell.h"
#include "base/formats.h"

namespace {

const QString noDate(10, u'-');

/// `date` below `above`.
QString below(QDate date, QDate above)
{
    return !date.isValid() ? noDate : date == above ? QString("- // -") : formatDate(date);
}

DatesCell oneBelowTheOther(const BookEntry &entry, bool four)
{
    const QDate third = four ? entry.received : entry.receivedOrSold;
    DatesCell cell{Html(entry.date.isValid() ? formatDate(entry.date) : noDate) + "<BR>"
                       + below(entry.issued, entry.date) + "<BR>" + below(third, entry.issued),
                   3};
    if (four) {
        cell.text += Html("<BR>") + (entry.sold.isValid() ? below(entry.sold, third) : QString(" Brak daty"));
        cell.lines = 4;
    }
    return cell;
}

/// Settled and issued; received and sold.
DatesCell fourOnTwoLines(const BookEntry &entry)
{
    const QString settled = entry.date.isValid() ? formatDate(entry.date) : noDate;
    const QString issued = entry.issued.isValid() ? "," + formatDate(entry.issued) : QString();
    const QString sold = entry.sold.isValid() ? "," + formatDate(entry.sold) : QString(", Brak daty");
    return {Html("<nobr>") + (settled + issued) + "</nobr><br><nobr>" + (formatDate(entry.received) + sold) + "</nobr>",
            2};
}

} // namespace

DatesCell datesCell(const BookEntry &entry, DatesCell::Form form, bool four)
{
    if (form == DatesCell::Lines)
        return oneBelowTheOther(entry, four);
    if (four)
        return fourOnTwoLines(entry);

    QStringList others; // only what differs from the date before
    if (entry.issued.isValid() && entry.issued != entry.date)
        others << formatDate(entry.issued);
    if (entry.receivedOrSold.isValid() && entry.receivedOrSold != entry.issued)
        others << formatDate(entry.receivedOrSold);
    const QString settled = entry.date.isValid() ? formatDate(entry.date) : noDate;
    if (others.isEmpty())
        return {Html("<nobr>") + settled + "</nobr>", 1};
    if (form == DatesCell::OneLine)
        return {Html("<nobr>") + (settled + "," + others.join(u',')) + "</nobr>", 1};
    return {Html("<nobr>") + settled + "</nobr><br><nobr>" + others.join(u',') + "</nobr>", 2};
}
