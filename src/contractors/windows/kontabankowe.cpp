#include "contractors/windows/kontabankowe.h"

#include "banks/banks.h"
#include "banks/windows/banks.h"
#include "contractors/kdm.h"
#include "ui/windows/registry.h"
#include <QKeyEvent>

TfrmKontaBankowe::TfrmKontaBankowe(QWidget *parent) : TLForm(parent)
{
    beDictionary(dataModule<TKDM>().KontaBankoweT, "KontaBankowe", "kontrahenci", "BankKonto");
    IniSection = "KontaBankoweIniSection";
    setWindowTitle("KONTA BANKOWE KONTRAHENTA");
    ListWidth = 700;
    GridColumn bank("BankNazwa", 160);
    bank.button = GridColumn::Ellipsis;
    LGrid->setColumns({{"BankKonto", 250}, bank, {"BankSwift", 100}, {"BankPrefix", 50}, {"Domyslny", 70}});
    LGrid->buttonClick = [this](const QString &) { pickBank(); };
}

void TfrmKontaBankowe::FormShow()
{
    TLForm::FormShow();
    setWindowTitle("KONTA BANKOWE KONTRAHENTA: " + dataModule<TKDM>().KontrT["Skrot"].asString());
}

/// Ctrl+Enter in the bank's cell presses its button.
bool TfrmKontaBankowe::LGridKeyDown(QKeyEvent &key)
{
    if (!isEnter(key) || !isOnly(key, Qt::ControlModifier) || LGrid->currentField() != &(*Table)["BankNazwa"])
        return TLForm::LGridKeyDown(key);
    pickBank();
    return true;
}

void TfrmKontaBankowe::pickBank()
{
    LGrid->closeEditor(true);
    EditWithRetry(*Table);
    if (const int bank = pickIn<TBankF>(0, 0); bank > 0)
        (*Table)["BankNazwa"] = bankName(bank);
}
