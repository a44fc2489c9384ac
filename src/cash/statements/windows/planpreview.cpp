#include "cash/statements/windows/planpreview.h"

#include "cash/importcontractor.h"
#include "core/opendatabase.h"
#include "engine/table.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include "ui/dialogs/arrowmeanwhile.h"
#include "ui/grid/datagrid.h"
#include <QBoxLayout>
#include <QDialog>
#include <QLabel>
#include <QPushButton>

using Who = PlannedPayment::Who;

static QString outcomeOf(const PlannedPayment &payment)
{
    if (payment.readBefore)
        return "odczytana już wcześniej";
    if (payment.document > 0)
        return "zapłata za " + payment.documentNumber;
    return payment.who == Who::Asked       ? "kontrahent do wskazania"
        : payment.who == Who::Unidentified ? "kontrahent nieznany"
                                           : "";
}

bool askToRead(const StatementPlan &plan, QWidget *parent)
{
    MemoryTable rows(database(),
                     {{"Data", FieldType::Date},
                      {"Kwota", FieldType::Currency},
                      {"@IKontrah", FieldType::Integer},
                      {"Rachunek", FieldType::Text, 40},
                      {"Opis", FieldType::Memo},
                      {"Uwagi", FieldType::Text, 120}});
    rows.addField({"Kontrahent", FieldType::Text, 30}, Field::Kind::Lookup).lookup = {
        .from = "KONTRAH", .key = "@IKontrah", .fromKey = "@I", .result = "Skrot"};
    rows.open();
    const int unknown = ImportContractor();
    int toRead = 0;
    for (const PlannedPayment &payment : plan) {
        const StatementEntry &entry = payment.entry;
        rows.append();
        rows["Data"] = entry.date.date();
        rows["Kwota"] = entry.amount;
        rows["@IKontrah"] = payment.who == Who::Unidentified ? unknown : payment.contractor;
        rows["Rachunek"] = entry.account;
        rows["Opis"] = entry.texts;
        rows["Uwagi"] = outcomeOf(payment);
        rows.post();
        toRead += !payment.readBefore;
    }
    rows.first();
    DataSource source;
    source.setDataset(&rows);

    QDialog dialog(parent);
    dialog.setObjectName("frmImpKasaPodglad");
    dialog.setWindowTitle("Import płatności");
    addHelpKey(dialog, "2010");
    auto *grid = new DataGrid;
    grid->editable = false;
    grid->setSource(&source);
    grid->setColumns(
        {{"Data", 85}, {"Kwota", 95}, {"Kontrahent", 170}, {"Uwagi", 180}, {"Opis", 380}, {"Rachunek", 215}});
    auto *question = new QLabel(QString("Liczba pozycji do odczytania w wybranym pliku: %1. Kontynuować?").arg(toRead));
    auto *yes = commandButton("&Tak", [&] { dialog.accept(); });
    auto *no = commandButton("&Nie", [&] { dialog.reject(); });
    yes->setDefault(true);
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(question, 1);
    buttons->addWidget(yes);
    buttons->addWidget(no);
    auto *layout = new QVBoxLayout(&dialog);
    layout->addWidget(grid, 1);
    layout->addLayout(buttons);
    dialog.resize(1180, 520);
    yes->setFocus();
    const ArrowMeanwhile arrow;
    const bool agreed = dialog.exec() == QDialog::Accepted;
    grid->setSource(nullptr);
    source.setDataset(nullptr);
    return agreed;
}
