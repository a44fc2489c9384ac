/*
 * Shows a modal box with the number of rows left after each filter of a window, followed by a
 * legend of two icons. The counts come ready from the caller; only the hidden rows are worked out
 * here, as all minus shown. `withPeriod` changes just one caption.
 */
#include "ui/dialogs/countsdialog.h"

#include "ui/controls/icons.h"
#include "ui/windows/tlform.h"
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>

void showRowCounts(QWidget &window, const RowCounts &counts, int shown, bool withPeriod)
{
    QDialog dialog(&window);
    dialog.setWindowTitle("Pozycje w oknie");
    auto *layout = new QGridLayout(&dialog);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    // What the highlight filter leaves is what the window shows, hence `shown` twice. With 100
    // rows in all and 30 shown, 70 are hidden.
    const std::pair<const char *, int> lines[] = {
        {"Wszystkie:", counts.all},
        {"Po ograniczeniu przez prawa dostępu:", counts.afterRights},
        {withPeriod ? "Po ogr.przez filtr właściwości lub daty:" : "Po ograniczeniu przez filtr właściwości:",
         counts.afterProperties},
        {"Po ograniczeniu przez podświetlenia:", shown},
        {"Pokazane w oknie:", shown},
        {"Ukryte:", counts.all - shown},
    };
    for (const auto &[text, count] : lines) {
        // Taken once for both cells: adding the caption raises rowCount(), and the number would
        // land a row lower.
        const int row = layout->rowCount();
        layout->addWidget(new QLabel(text), row, 0, 1, 2);
        layout->addWidget(new QLabel(QString::number(count)), row, 2, Qt::AlignRight);
    }
    for (const auto &[icon, text] : {std::pair{"object-locked", "Prawa dostępu"},
                                     std::pair{"view-filter", "Filtr właściwości, daty lub podświetlenia"}}) {
        const int row = layout->rowCount();
        auto *sign = new QLabel;
        sign->setPixmap(themeIcon(icon).pixmap(16, 16));
        layout->addWidget(sign, row, 0);
        layout->addWidget(new QLabel(text), row, 1, 1, 2);
    }
    layout->setColumnStretch(1, 1);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    layout->addWidget(buttons, layout->rowCount(), 0, 1, 3);
    dialog.exec();
}
