#include "vat/windows/amounttable.h"

#include "ui/controls/dbcontrols.h"
#include "ui/controls/fieldcontrols.h"
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

QWidget *amountTable(DataSource &source, FieldControls &fields, const QList<AmountLine> &lines, const char *netTitle,
                     const char *vatTitle)
{
    auto *table = new QWidget;
    auto *grid = new QGridLayout(table);
    grid->setVerticalSpacing(2);
    int place = 0;
    for (const char *title : {netTitle, vatTitle})
        grid->addWidget(new QLabel(title), 0, ++place, Qt::AlignRight);
    int row = 0;
    for (const AmountLine &line : lines) {
        auto *text = new QLabel(line.text);
        grid->addWidget(text, ++row, 0);
        place = 0;
        for (const char *field : {line.net, line.vat}) {
            ++place;
            if (!field)
                continue;
            QWidget *control =
                line.kind == AmountLine::Reckoned ? shownField(source, field) : fields.make({line.text, field});
            control->setObjectName(field);
            if (auto *edit = qobject_cast<QLineEdit *>(control)) {
                edit->setAlignment(Qt::AlignRight);
                edit->setMaximumWidth(edit->fontMetrics().averageCharWidth() * 20);
            }
            grid->addWidget(control, row, place);
            text->setBuddy(control);
        }
    }
    grid->setColumnStretch(0, 1);
    return table;
}
