/*
 * Decides which imports the cash and bank windows can offer and starts them. The system that a
 * report's payments come from is found in one place, by the bank account or, for a cash desk, by
 * the firm's source of documents; caption, availability and import all rest on it. The rest lets
 * the user put a real contractor in place of the one given to unidentified payments.
 */
#include "cash/statements/windows/importactions.h"

#include "banks/banks.h"
#include "cash/dtmkasa.h"
#include "cash/importcontractor.h"
#include "cash/statements/windows/impkasa.h"
#include "cash/statements/windows/impkasakontr.h"
#include <QScopedValueRollback>

/// From which program the firm takes its documents: "@ImportDok".
enum ImportSource { Quendra = 0, ProfiPiek = 4 };

static int importSource()
{
    return DM().CurrentFirmValue("@ImportDok").toInt();
}

QString reportsImportCaption()
{
    return importSource() == Quendra ? "Import z programu KORVAN - Quendra" : "";
}

// An empty result means that no system is known. For a bank that depends on its account, for a
// cash desk on the firm's setting.
static QString systemOf(int report)
{
    const CashReport found = cashReport(report);
    if (found.ofBank)
        return importSystemOf(found.account);
    return importSource() == ProfiPiek ? "ProfiPIEK" : "";
}

QString paymentsImportCaption(int report)
{
    const QString system = systemOf(report);
    return system.isEmpty() ? "Import płatności" : "Import płatności z systemu \"" + system + '"';
}

// True for a bank report even without a system: importPayments() then tells the user where to set
// one.
bool takesStatements(int report)
{
    return cashReport(report).ofBank || !systemOf(report).isEmpty();
}

void importPayments(int report, QWidget *parent)
{
    const QString system = systemOf(report);
    if (system.isEmpty())
        throw Error("Najpierw określ z jakiego systemu będą importowane płatności (okno RACHUNKI BANKOWE, zakładka "
                    "\"Wydruki/Eksport/Import\", pole \"Import płatności z\").");
    // An item still being edited is posted first, so the import doesn't start over an unsaved
    // change.
    QzTable &items = dataModule<TdtmKasa>().tblKP;
    if (items.isEditing())
        PostWithFieldCheck(items);
    TfrmImpKasa::Execute(report, system, parent);
}

bool isItemUnidentified()
{
    // The order matters: the item's field is read only when the table has an item.
    const TdtmKasa &cash = dataModule<TdtmKasa>();
    return cash.currentReport().ofBank && !cash.tblKP.isEmpty()
        && cash.tblKP["@IKontrah"].asInteger() == importContractor();
}

void identifyItem(QWidget *parent)
{
    QzTable &items = dataModule<TdtmKasa>().tblKP;
    // One signed amount from two columns: 0.00 in "Obrot_WN" and 35.50 in "Obrot_MA" give -35.50.
    const Currency amount = (items["Obrot_WN"].asCurrency() - items["Obrot_MA"].asCurrency()).rounded();
    const int contractor = TfrmImpKasaKontr::ChooseForCashItem(items["Notatki"].asString(), amount,
                                                               items["@IKontrah"].asInteger(), parent);
    if (contractor == 0)
        return;
    // Editing starts only after a contractor was chosen, so giving up leaves the item as it was.
    if (!items.isEditing())
        EditWithRetry(items);
    items["@IKontrah"] = contractor;
    // Switches off the question before posting for this one post. The old value comes back when
    // the method ends, also by an exception.
    const QScopedValueRollback unasked(items.BeforePostConfirmation, false);
    PostWithFieldCheck(items);
}
