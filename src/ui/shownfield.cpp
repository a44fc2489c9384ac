/*
 * Makes read-only edits bound to a field of a data source; they have no parent yet, so the caller
 * must place them.
 */
#include "ui/shownfield.h"

#include "ui/controllooks.h"
#include "ui/dbcontrols.h"

QWidget *shownField(DataSource &source, const QString &field)
{
    auto *edit = new QzDBEdit(source, field);
    edit->setObjectName(field);
    setControlReadOnly(*edit, true, QColor(223, 223, 223));
    return edit;
}

QWidget *checkDigitsField(DataSource &source, const QString &field)
{
    QWidget *digits = shownField(source, field);
    // Four digits' width in the current font plus 8 pixels.
    digits->setFixedWidth(digits->fontMetrics().horizontalAdvance("0000") + 8);
    digits->setToolTip("Wyliczana automatycznie liczba kontrolna - powinna się zgadzać z 2 pierwszymi cyframi numeru "
                       "konta w nowym formacie");
    return digits;
}
