#include "banks/banks.h"
#include "base/formats.h"
#include "base/mapped.h"
#include "base/plurals.h"
#include "base/polish.h"
#include "core/closedperiod.h"
#include "core/fieldhelpers.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "firms/windows/bankaccounts.h"
#include "transfers/accountforms.h"
#include "transfers/banks/exportrun.h"
#include "transfers/forms/transferlists.h"
#include "transfers/payeeaccounts.h"
#include "transfers/settled.h"
#include "transfers/transferrules.h"
#include "transfers/windows/exportbank.h"
#include "transfers/windows/printsettings.h"
#include "transfers/windows/printsheets.h"
#include "transfers/windows/przelewy.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/registry.h"
#include <QCursor>
#include <QFormLayout>
#include <QMenu>
#include <QRadioButton>
#include <QToolButton>

// What the window of transfers does with many of them: printing, export, changes.

namespace {

/// The firm's account that pays the transfer, as far as its way to the bank goes.
struct WayOfAccount {
    bool isOwn = false;
    bool isExported = false;
    QString system;
};

WayOfAccount wayOf(const Dataset &transfer)
{
    for (const auto &[way, system] : rowsOf<QString, QString>(
             R"(SELECT "@Wydruk","@System" FROM bin."BANKACC" WHERE "@I"=?1)", {transfer["@IBankAccZlec"].asInteger()}))
        return {true, way == "1", bankSystemOfCode(system)};
    return {};
}

} // namespace

// --- Menus

void TKPrzelewF::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    if (Table->isEditing() || Table->isEmpty())
        return;
    GridPopupMenu->addSeparator();
    addEntry(*GridPopupMenu, "Eksport do systemów bankowych", [this] {
        dropExportMenu();
    })->setEnabled(m_export->isEnabled());
    addEntry(*GridPopupMenu, "Zmień nr rachunku zleceniodawcy", [this] { changePayer(); });
    addEntry(*GridPopupMenu, "Zmień datę", [this] { changeDate(); });
}

void TKPrzelewF::PrintMenuPopup()
{
    TLPRForm::PrintMenuPopup();
    if (Table->isEmpty() || Table->isEditing())
        return;
    PrintMenu->addSeparator();
    const bool isOrder = (*Table)["WP"].asString() == "P";
    addEntry(*PrintMenu, isOrder ? "Polecenie przelewu" : "Wpłata gotówkowa", [this] { printTransfers(); });
    if (isOrder)
        addEntry(*PrintMenu, "Z&biorcze polecenie przelewu", [this] { printCollectiveOrder(); });
}

/// The systems that the current transfer can go to: that of its account, or all.
void TKPrzelewF::dropExportMenu()
{
    const WayOfAccount way = wayOf(*Table);
    if (way.isOwn && !way.isExported)
        return InfoMsg("Przelewów z tego rachunku nie można eksportować");
    QMenu menu;
    for (const QString &system : way.isOwn ? QStringList(way.system) : BankSystemNames())
        addEntry(menu, system, [=, this] { exportTo(system); });
    menu.addSeparator();
    addEntry(menu, "Lista kontrolna", [this] { printControlList(); });
    menu.addSeparator();
    addEntry(menu, "Wyzeruj znacznik", [this] { clearMarks(); });
    QPoint place = QCursor::pos();
    for (const QObject *shown : m_export->associatedObjects())
        if (const auto *button = qobject_cast<const QToolButton *>(shown); button && button->isVisible())
            place = button->mapToGlobal(button->rect().bottomLeft());
    menu.exec(place);
}

void TKPrzelewF::exportTo(const QString &system)
{
    TExportBankF(bankSystem(system), *Table, this).exec();
    RecomputeSums();
}

// --- Changes in many rows

void TKPrzelewF::clearMarks()
{
    QStringList ids; // what a colleague exports during the question keeps its mark
    for (const Row &transfer : transfersShown(*Table))
        if (transfer["Wyeksportowany"].isNull() || transfer["Wyeksportowany"].asBoolean())
            ids << transfer["@I"].asString();
    if (ConfirmMsg("Na pewno wyzerować znacznik 'Wyeksportowany' z każdego przelewu", Buttons::YesNoCancel, Answer::No)
        != Answer::Yes)
        return;
    if (!ids.isEmpty())
        database().exec(R"(UPDATE firm."NPRZELEW" SET "Wyeksportowany"=0 WHERE "@I" IN ()" + ids.join(',') + ")");
    RefreshTable();
}

/// The rows that the user highlighted, of those that show.
static QList<Row> highlighted(QzTable &table)
{
    QSet<int> ids;
    for (int at = 0; at < table.recordCount(); ++at)
        if (const RowPeek peek(table, at); table.IsHighlighted())
            ids << table["@I"].asInteger();
    QList<Row> rows = transfersShown(table);
    rows.removeIf([&](const Row &row) { return !ids.contains(row["@I"].asInteger()); });
    return rows;
}

void TKPrzelewF::changeHighlighted(const QString &where, const std::function<ColumnValues(const Row &transfer)> &change)
{
    QList<std::pair<int, ColumnValues>> changes;
    for (const PositionKept stays(*Table); const Row &transfer : highlighted(*Table))
        if (const ColumnValues values = change(transfer); !values.isEmpty()) {
            Table->Locate("@I", {transfer["@I"].value()});
            EditWithRetry(*Table); // throws where the user may not, or a colleague types
            Table->cancel();
            changes << std::pair(transfer["@I"].asInteger(), values);
        }
    Transaction transaction(database(), database().firmFolder());
    for (const auto &[id, values] : changes)
        updateRow("NPRZELEW", id, values);
    transaction.commit();
    RefreshTable();
    const int count = int(changes.size());
    InfoMsg("OK. Zmieniono " + QString::number(count) + ' ' + AccusativePozycja(count) + (count ? where : QString()));
}

void TKPrzelewF::changePayer()
{
    if (!userAgrees("Zmienić numer rachunku zleceniodawcy wszystkim podświetlonym pozycjom?"))
        return;
    DM().locateCurrentFirm(); // whose accounts the window shows
    const int account = pickIn<TBankAccountsF>(0, 0);
    if (account <= 0)
        return;
    const QString number = database().value(R"(SELECT "Konto" FROM bin."BANKACC" WHERE "@I"=?1)", {account}).toString();
    if (!isPayerAccount(SplitPayerAccount(number).number))
        throw Error(number.isEmpty() ? "Nieokreślony numer rachunku zleceniodawcy"
                                     : "Nieprawidłowy nr banku zleceniodawcy");
    const TransferPayer firm = currentPayer();
    const QString shortName = DM().CurrentFirmValue("Nazwa").toString();
    changeHighlighted({}, [&](const Row &transfer) -> ColumnValues {
        const auto is = [&](const char *column, const QString &name) {
            return samePolishText(transfer[column].asString(), name.left(transferNameLength));
        };
        const bool paysItself = transfer["Zus"].asBoolean()
            ? is("Nazwa zleceniodawcy 1", shortName)
            : is("Nazwa zleceniodawcy 1", firm.name1) && is("Nazwa zleceniodawcy 2", firm.name2);
        if (!paysItself)
            return {};
        return payerAccountValues(number) + ColumnValues{{"@IBankAccZlec", account}};
    });
}

void TKPrzelewF::changeDate()
{
    if (!userAgrees("Zmienić datę wszystkim podświetlonym pozycjom?"))
        return;
    QWidget panel;
    auto *rows = new QFormLayout(&panel);
    auto *edit = new QzDateEdit;
    edit->setDate(WorkingDate());
    rows->addRow("&Nowa data:", edit);
    PanelDialog dialog("Zmiana daty", panel, this);
    dialog.EnterConfirms = true;
    dialog.onOk = [&] {
        if (edit->date().isNull())
            throw Error("Nieokreślona data");
        CheckClosedPeriod(RowOperation::Post, false, edit->date());
    };
    if (dialog.Execute() != PanelDialog::Ok)
        return;
    const QDate date = edit->date();
    changeHighlighted(whereTransfersAre(date), [date](const Row &transfer) -> ColumnValues {
        if (transfer["Data"].asDate() == date)
            return {};
        Row moved = transfer;
        moved.set("Data", date);
        ColumnValues values{{"Data", date}, {"@Miesiac", date.month()}};
        const QDate change = transfer["Zus"].asBoolean() ? ownZusAccounts : ownTaxAccounts; // of offices' accounts
        if ((transfer["Data"].asDate() < change) != (date < change))
            values << officeAccountValues(moved);
        return values;
    });
}

// --- Printing

/// Which transfers are printed: the current one, or more of them as the list has them. Empty when the user gives up.
static QList<Row> askForTransfers(QzTable &table, const QString &caption, QWidget *parent)
{
    const QList<Row> all = transfersShown(table), marked = highlighted(table);
    if (all.size() < 2)
        return all;
    QWidget panel;
    auto *rows = new QVBoxLayout(&panel);
    auto *one = new QRadioButton("&bieżący przelew");
    auto *some = new QRadioButton(QString("&podświetlone przelewy (%1)").arg(marked.size()));
    auto *every = new QRadioButton(QString("&wszystkie pokazane przelewy (%1)").arg(all.size()));
    for (QRadioButton *choice : {one, some, every})
        rows->addWidget(choice);
    some->setEnabled(!marked.isEmpty());
    (marked.size() > 1 ? some : one)->setChecked(true);
    PanelDialog dialog(caption, panel, parent);
    dialog.EnterConfirms = true;
    if (dialog.Execute() != PanelDialog::Ok)
        return {};
    return every->isChecked() ? all : some->isChecked() ? marked : QList<Row>{currentRow(table)};
}

/// A single one is printed in any case: its user chose it, and may want a copy.
static QList<Row> withoutSettled(QList<Row> transfers)
{
    if (transfers.size() < 2)
        return transfers;
    const QStringList heldBack =
        holdBackSettled(transfers, [](const Row &transfer) { return !transfer["Wyeksportowany"].asBoolean(); });
    if (!heldBack.isEmpty())
        WarningMsg("Te przelewy nie będą wydrukowane:\r\n" + firstLines(heldBack));
    return transfers;
}

/// Paper gets check digits that suit the number. With them a wrong number looks right, and the money goes astray.
static void askAboutWrongAccounts(const QList<Row> &transfers)
{
    QStringList wrong, missing;
    for (const Row &transfer : transfers)
        if (lacksPayeeAccount(transfer))
            missing << transfer["Nazwa odbiorcy 1"].asString() + ", " + formatAmount(transfer["Kwota"].asCurrency());
        else if (hasWrongPayeeAccount(transfer))
            wrong << transfer["Nazwa odbiorcy 1"].asString() + ", " + transfer["Lk"].asString() + ' '
                    + transfer["Nr banku"].asString() + ' ' + transfer["Nr rachunku odbiorcy"].asString();
    if (!missing.isEmpty())
        goOnOnlyIfConfirmed("Nieokreślony numer rachunku odbiorcy:\r\n" + missing.join("\r\n")
                            + "\r\n\r\nWydrukować mimo to?");
    if (!wrong.isEmpty()
        && !confirmed("Nieprawidłowa liczba kontrolna dla rachunku odbiorcy:\r\n" + wrong.join("\r\n")
                      + "\r\n\r\nWydrukować mimo to?"))
        throw AbortError();
}

void TKPrzelewF::printTransfers()
{
    if (!remindOfPrintSettings(currentRow(*Table), this))
        return;
    QList<TransferSheets::Sheet> wanted;
    for (const Row &transfer : withoutSettled(askForTransfers(*Table, "Wydruk przelewów", this)))
        wanted << TransferSheets::Sheet{transfer, printConfigOf(transfer)};
    const TransferSheets sheets = sheetsOf(wanted);
    askAboutWrongAccounts(mapped(sheets.sheets, &TransferSheets::Sheet::transfer));
    printSheets(sheets, "Przelewy", this);
}

void TKPrzelewF::printCollectiveOrder()
{
    const Row current = currentRow(*Table);
    QList<Row> orders = transfersShown(*Table);
    orders.removeIf([&](const Row &order) {
        return order["WP"].asString() != "P" || order["Data"].asDate() != current["Data"].asDate()
            || order["Waluta"].asString() != current["Waluta"].asString()
            || payerAccountOnPaper(order) != payerAccountOnPaper(current);
    });
    orders = withoutSettled(orders);
    if (orders.isEmpty())
        return;
    const Row &first = orders.first();
    const auto own = rowOf<QString, QString>(R"(SELECT "Konto","Nazwa" FROM bin."BANKACC" WHERE "@I"=?1)",
                                             {first["@IBankAccZlec"].asInteger()});
    const auto [number, name] = own.value_or(std::tuple(first["Nr rachunku zleceniodawcy"].asString(), QString()));
    const QString account = number + " (" + name + ')';
    if (!userAgrees("Drukujesz zbiorcze polecenie przelewu do przelewów\r\nz dnia " + (*Table)["Data"].asString()
                    + "\r\nz rachunku nr " + account))
        return;
    askAboutWrongAccounts(orders);
    ShowPrintout(collectiveOrder(orders, account));
}

void TKPrzelewF::printControlList()
{
    if (const QList<Row> transfers = askForTransfers(*Table, "Lista kontrolna", this); !transfers.isEmpty())
        ShowPrintout(controlList(transfers));
}
