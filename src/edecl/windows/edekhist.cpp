#include "edecl/windows/edekhist.h"

#include "core/messages.h"
#include "core/session.h"
#include "edecl/history.h"
#include "edecl/receiptpage.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include <QApplication>

static const QString printCommand = "Drukuj potwierdzenie (UPO)";

TfrmEdekHist::TfrmEdekHist(QzTable &history, QWidget *parent) : TLForm(parent)
{
    setObjectName("frmEdekHist");
    setWindowTitle("HISTORIA EDEKLARACJI");
    setWindowIcon(themeIcon("view-history"));
    HelpTopic = "645";
    Table = &history;
    IniSection = "EdekHist";
    NeedsFirm = !history.Bin();
    CanInsert = CanEdit = false;
    ListWidth = 1000;
    LGrid->editable = false;
    LGrid->setColumns({{"TYP", 80, "Typ"},
                       {"Rok", 50},
                       {"Miesiac", 90},
                       {"Data_wyslania", 140},
                       {"Data_wplyniecia", 140},
                       {"STATUS", 100},
                       {"REF_ID", 240},
                       {"SIGNED_BY", 180}});
    m_print = addButton({.icon = "document-print-preview", .hint = printCommand, .click = [this] { printReceipt(); }});
}

void TfrmEdekHist::showRows(QzTable &history, const QString &filter)
{
    history.close();
    history.WindowFilter = filter;
    history.open();
    if (history.isEmpty())
        return InfoMsg("Za ten okres nie wystawiono żadnych e-deklaracji");
    TfrmEdekHist(history, QApplication::activeWindow()).ShowModalView();
    history.close();
}

void TfrmEdekHist::showVatHistory(int year)
{
    showRows(dataModule<TdtmEdek>().tblEdekHist, QString("[Rok]=%1").arg(year));
}

void TfrmEdekHist::ShowPitHistory(int year, int owner)
{
    // Registration forms have a firm's number in that column.
    showRows(dataModule<TdtmEdek>().tblEdekHistBin,
             QString("[Rok]=%1 AND [@IOwner]=%2 AND [TYP]<%3").arg(year).arg(owner).arg(int(EdekTyp::VatR)));
}

void TfrmEdekHist::ShowPitHistory()
{
    showRows(dataModule<TdtmEdek>().tblEdekHistBin, {});
}

void TfrmEdekHist::printReceipt()
{
    showUpo(Table->Bin() ? QString() : session().firm().name, (*Table)["UPO_IMAGE"].asBytes());
}

void TfrmEdekHist::followRow()
{
    TLForm::followRow();
    m_print->setEnabled(Table->active() && !Table->isEmpty() && !(*Table)["UPO_IMAGE"].isNull());
}

void TfrmEdekHist::GridPopupMenuPopup()
{
    TLForm::GridPopupMenuPopup();
    addEntry(*GridPopupMenu, printCommand, [this] { printReceipt(); })->setEnabled(m_print->isEnabled());
}
