/*
 * Shows what an import is about to read and asks whether to go on. Two versions of askToRead()
 * copy their plan, payments or reports, into a memory table and pass it to ask(), which shows it
 * in a grid with the question below and answers true only for "Tak". The tables are made just for
 * display; nothing of the plan is changed.
 */
#include "cash/statements/windows/planpreview.h"

#include "cash/importcontractor.h"
#include "core/numbering.h"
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

// The tests go by precedence: a payment read before is told as such even if it also has a
// document, and a document found hides the doubt about the contractor. A known contractor without
// a document gives an empty remark.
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

/// The rows with the question under them. True for "Tak".
static bool ask(MemoryTable &rows, const QList<GridColumn> &columns, const QString &question, QWidget *parent)
{
    // Filling leaves the table at the row added last; the grid is to open at the first.
    rows.first();
    DataSource source;
    source.setDataset(&rows);

    QDialog dialog(parent);
    dialog.setObjectName("frmImpKasaPodglad");
    dialog.setWindowTitle(parent ? parent->windowTitle() : QString());
    addHelpKey(dialog, "2010");
    auto *grid = new DataGrid;
    grid->editable = false;
    grid->setSource(&source);
    grid->setColumns(columns);
    auto *yes = commandButton("&Tak", [&] { dialog.accept(); });
    auto *no = commandButton("&Nie", [&] { dialog.reject(); });
    yes->setDefault(true);
    auto *buttons = new QHBoxLayout;
    // The questions may break lines with '\r', as the message boxes do, while QLabel needs '\n'.
    buttons->addWidget(new QLabel(QString(question).replace(u'\r', u'\n')), 1);
    buttons->addWidget(yes);
    buttons->addWidget(no);
    auto *layout = new QVBoxLayout(&dialog);
    layout->addWidget(grid, 1);
    layout->addLayout(buttons);
    // 60 pixels besides the columns. Those of the payments add up to 1125, so that window opens
    // 1185 wide.
    int width = 60;
    for (const GridColumn &column : columns)
        width += column.width;
    dialog.resize(width, 520);
    yes->setFocus();
    const ArrowMeanwhile arrow;
    const bool agreed = dialog.exec() == QDialog::Accepted;
    // The table belongs to the caller and the source is local here, so both links are undone
    // before the method returns.
    grid->setSource(nullptr);
    source.setDataset(nullptr);
    return agreed;
}

// Lists every payment of the plan, also those read before, so the user sees why the number in the
// question may be smaller than the number of rows.
bool askToRead(const StatementPlan &plan, QWidget *parent)
{
    MemoryTable rows(database(),
                     {{"Data", FieldType::Date},
                      {"Kwota", FieldType::Currency},
                      {"@IKontrah", FieldType::Integer},
                      {"Rachunek", FieldType::Text, 40},
                      {"Opis", FieldType::Memo},
                      {"Uwagi", FieldType::Text, 120}});
    // The name isn't stored in the row: it is looked up in KONTRAH by the "@IKontrah" set for each
    // payment below.
    rows.addField({"Kontrahent", FieldType::Text, 30}, Field::Kind::Lookup).lookup = {
        .from = "KONTRAH", .key = "@IKontrah", .fromKey = "@I", .result = "Skrot"};
    rows.open();
    // Fetched once, ahead of the loop, as it is the same for all rows.
    const int unknown = importContractor();
    int toRead = 0;
    for (const PlannedPayment &payment : plan) {
        const StatementEntry &entry = payment.entry;
        rows.append();
        rows["Data"] = entry.date.date();
        rows["Kwota"] = entry.amount;
        // An unidentified payment appears under the contractor kept for such cases, where the
        // import is to put it, and not with an empty name.
        rows["@IKontrah"] = payment.who == Who::Unidentified ? unknown : payment.contractor;
        rows["Rachunek"] = entry.account;
        rows["Opis"] = entry.texts;
        rows["Uwagi"] = outcomeOf(payment);
        rows.post();
        // Adds 1 for a payment not read before: of 10 payments with 3 read before, the question
        // tells 7.
        toRead += !payment.readBefore;
    }
    return ask(rows,
               {{"Data", 85}, {"Kwota", 95}, {"Kontrahent", 170}, {"Uwagi", 180}, {"Opis", 380}, {"Rachunek", 215}},
               QString("Liczba pozycji do odczytania w wybranym pliku: %1. Kontynuować?").arg(toRead), parent);
}

// The question comes from the import itself; this version only lists the reports above it.
bool askToRead(const QList<PlannedReport> &plan, const QString &question, QWidget *parent)
{
    MemoryTable rows(database(),
                     {{"Kasa/Rachunek", FieldType::Text, 80},
                      {"Numer", FieldType::Text, 50},
                      {"Od", FieldType::Date},
                      {"Do", FieldType::Date},
                      {"Pozycje", FieldType::Integer},
                      {"Uwagi", FieldType::Text, 60}});
    rows.open();
    for (const PlannedReport &report : plan) {
        rows.append();
        // Cash desk and bank account share one column, joined without a separator.
        rows["Kasa/Rachunek"] = report.row["Kasa"].asString() + report.row["Rachunek"].asString();
        // The number is put together from its pattern and the counter, so the user sees it in the
        // form used for documents.
        rows["Numer"] = documentNumber(report.row["@Uklad"].asString(), report.row["@Nr"].asInteger());
        rows["Od"] = report.row["Od"].asDate();
        rows["Do"] = report.row["Do"].asDate();
        rows["Pozycje"] = report.items;
        rows["Uwagi"] = report.remark;
        rows.post();
    }
    return ask(rows, {{"Kasa/Rachunek", 200}, {"Numer", 130}, {"Od", 85}, {"Do", 85}, {"Pozycje", 70}, {"Uwagi", 220}},
               question, parent);
}
