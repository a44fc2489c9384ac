#include "settlements/windows/receivablesdialog.h"

#include "core/session.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "ui/controls/dateedit.h"
#include "ui/dialogs/paneldialog.h"
#include "vat/vatdeclarations.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QSpinBox>

namespace {

/// A list of names from a table, which begins with "all".
QComboBox *namesOf(const QString &table, const char *column)
{
    auto *box = new QComboBox;
    box->addItem("Wszystkie", 0);
    for (const auto &[name, id] : rowsOf<QString, int>(
             QString(R"(SELECT "%2","@I" FROM %1 WHERE "%2" IS NOT NULL ORDER BY "%2","@I")").arg(table, column)))
        box->addItem(name, id);
    return box;
}

QString chosenName(const QComboBox &box)
{
    return box.currentIndex() <= 0 ? QString() : box.currentText();
}

QzDateEdit *dateBox(QDate day)
{
    auto *box = new QzDateEdit;
    box->setDate(day);
    return box;
}

QDate dateOf(const QzDateEdit &box)
{
    if (!box.date().isValid())
        throw Error("Nieokreślona data.");
    return box.date();
}

/// Branches are offered where the firm has some.
QComboBox *addBranches(QFormLayout &rows)
{
    QComboBox *branches = namesOf(R"(firm."REJKS")", "Rejestr");
    if (branches->count() > 1)
        rows.addRow("&Rejestr:", branches);
    else
        branches->setParent(rows.parentWidget()), branches->hide();
    return branches;
}

} // namespace

void printReceivables(ReceivablesOptions::Order order, QWidget *parent)
{
    const bool byContractor = order == ReceivablesOptions::ByContractor;
    QWidget panel;
    auto *rows = new QFormLayout(&panel);
    auto *day = dateBox(WorkingDate());
    rows->addRow("&Na dzień:", day);
    auto *sides = new QComboBox;
    if (byContractor)
        sides->addItems({"Tylko należności", "Tylko zobowiązania", "Wszystkie"});
    else
        sides->addItems({"Należności (Wn)", "Zobowiązania (Ma)"});
    rows->addRow("&Strona:", sides);
    auto *which = new QComboBox;
    which->addItems({"Tylko przeterminowane", "Tylko nieprzeterminowane", "Wszystkie"});
    which->setCurrentIndex(2);
    rows->addRow("&Płatności:", which);
    ReceivablesOptions options{.order = order};
    std::array<QSpinBox *, 3> ranges{};
    if (order == ReceivablesOptions::ByDaysLate) {
        auto *line = new QHBoxLayout;
        for (size_t i = 0; i < ranges.size(); ++i) {
            ranges[i] = new QSpinBox;
            ranges[i]->setRange(1, 9999);
            ranges[i]->setValue(options.ranges[i]);
            line->addWidget(ranges[i]);
        }
        line->addStretch();
        rows->addRow("&Dni po terminie do:", line);
        static_cast<QLabel *>(rows->labelForField(line))->setBuddy(ranges[0]); // else its "&" is shown
    }
    auto *group = namesOf(sqlNameOf("GRKONTR"), "Nazwa");
    rows->addRow("&Grupa kontrahentów:", group);
    auto *form = namesOf(R"(bin."FORMA")", "Forma");
    rows->addRow("&Forma płatności:", form);
    const auto *branch = addBranches(*rows);

    PanelDialog dialog("Zestawienie należności i zobowiązań", panel, parent, "rozrachunki");
    dialog.EnterConfirms = true;
    dialog.onOk = [&] {
        options.day = dateOf(*day);
        options.sides = ReceivablesOptions::Sides(sides->currentIndex());
        options.which = ReceivablesOptions::Which(which->currentIndex());
        options.group = chosenName(*group);
        options.form = chosenName(*form);
        options.branch = branch->currentData().toInt();
        for (size_t i = 0; i < ranges.size() && ranges[i]; ++i)
            options.ranges[i] = ranges[i]->value();
        if (options.ranges[0] >= options.ranges[1] || options.ranges[1] >= options.ranges[2])
            throw Error("Przedziały dni muszą rosnąć.");
    };
    if (dialog.Execute() == PanelDialog::Ok)
        ShowPrintout(receivablesPages(options));
}

void printBadDebts(QWidget *parent)
{
    QWidget panel;
    auto *rows = new QFormLayout(&panel);
    auto *from = dateBox(WorkingPeriodBegin()), *to = dateBox(WorkingPeriodEnd());
    rows->addRow("&Od:", from);
    rows->addRow("&Do:", to);
    auto *vat = new QCheckBox("&VAT"), *costs = new QCheckBox("&PIT");
    vat->setChecked(true);
    auto *side = new QComboBox;
    side->addItems({"Sprzedaż", "Zakup"});
    side->setCurrentIndex(1);
    rows->addRow(vat, side);
    rows->addRow(costs);
    const auto *branch = addBranches(*rows);
    QObject::connect(vat, &QCheckBox::toggled, side, &QWidget::setEnabled);

    BadDebtOptions options;
    PanelDialog dialog("Złe długi", panel, parent);
    dialog.EnterConfirms = true;
    dialog.HelpTopic = "rozrachunki";
    dialog.onOk = [&] {
        options = {dateOf(*from),      dateOf(*to),
                   vat->isChecked(),   side->currentIndex() == 1,
                   costs->isChecked(), branch->currentData().toInt()};
        if (options.from > options.to)
            throw Error("Początek okresu jest późniejszy niż jego koniec.");
    };
    if (dialog.Execute() != PanelDialog::Ok)
        return;
    if (options.vat && options.purchases)
        dataModule<VatDeclarations>().RefreshBadDebtCorrectionForYear(options.from, options.to);
    ShowPrintout(badDebtPages(options));
}
