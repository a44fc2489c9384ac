/*
 * Builds the HTML of the cell that holds an entry's dates and tells how many lines that cell
 * takes. datesCell picks a layout by `form` and `four`, and datesLines goes through the same
 * choices without building any text. A change of layout in one therefore needs the matching change
 * in the other.
 */
#include "print/books/datescell.h"
#include "base/formats.h"
#include "base/mapped.h"

namespace {

const QString noDate(10, u'-');

/// `date` below `above`.
QString below(QDate date, QDate above)
{
    // Validity is tested first, so two missing dates in a row give the dashes of noDate and not
    // the repeat mark.
    return !date.isValid() ? noDate : date == above ? QString("- // -") : formatDate(date);
}

Html oneBelowTheOther(const BookEntry &entry, bool four)
{
    const QDate third = four ? entry.received : entry.receivedOrSold;
    Html text = Html(entry.date.isValid() ? formatDate(entry.date) : noDate) + "<BR>" + below(entry.issued, entry.date)
        + "<BR>" + below(third, entry.issued);
    if (four)
        text += Html("<BR>") + (entry.sold.isValid() ? below(entry.sold, third) : QString(" Brak daty"));
    return text;
}

/// Settled and issued; received and sold.
Html fourOnTwoLines(const BookEntry &entry)
{
    const QString settled = entry.date.isValid() ? formatDate(entry.date) : noDate;
    const QString issued = entry.issued.isValid() ? "," + formatDate(entry.issued) : QString();
    const QString sold = entry.sold.isValid() ? "," + formatDate(entry.sold) : QString(", Brak daty");
    return Html("<nobr>") + (settled + issued) + "</nobr><br><nobr>" + (formatDate(entry.received) + sold) + "</nobr>";
}

/// Those that differ from the date before.
QList<QDate> datesBehind(const BookEntry &entry)
{
    QList<QDate> dates;
    if (entry.issued.isValid() && entry.issued != entry.date)
        dates << entry.issued;
    // Compared with the day of issue, not with the first date: settled on the 5th, issued on the
    // 3rd and received on the 5th gives both the 3rd and the 5th.
    if (entry.receivedOrSold.isValid() && entry.receivedOrSold != entry.issued)
        dates << entry.receivedOrSold;
    return dates;
}

} // namespace

Html datesCell(const BookEntry &entry, DatesForm form, bool four)
{
    if (form == DatesForm::Lines)
        return oneBelowTheOther(entry, four);
    if (four)
        return fourOnTwoLines(entry);

    const QString settled = entry.date.isValid() ? formatDate(entry.date) : noDate;
    const QStringList others = mapped(datesBehind(entry), formatDate);
    if (others.isEmpty())
        return Html("<nobr>") + settled + "</nobr>";
    if (form == DatesForm::OneLine)
        return Html("<nobr>") + (settled + "," + others.join(u',')) + "</nobr>";
    return Html("<nobr>") + settled + "</nobr><br><nobr>" + others.join(u',') + "</nobr>";
}

int datesLines(const BookEntry &entry, DatesForm form, bool four)
{
    // oneBelowTheOther gives a missing date its line too, so the count doesn't depend on the
    // entry.
    if (form == DatesForm::Lines)
        return four ? 4 : 3;
    if (four)
        return 2;
    return form == DatesForm::OneLine || datesBehind(entry).isEmpty() ? 1 : 2;
}
