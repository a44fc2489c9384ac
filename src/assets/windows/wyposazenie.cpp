#include "assets/windows/wyposazenie.h"

#include "assets/pages/assetpages.h"
#include "assets/windows/dictionaries.h"
#include "contractors/windows/kontrah.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/windows/offerrows.h"
#include <QKeyEvent>
#include <QMenu>

TfrmWYP::TfrmWYP(QWidget *parent) : TLPRForm(parent), m_filter("@IGrupa", {"Użytkowany", "Nieużytkowany"})
{
    setObjectName("frmWYP");
    HelpTopic = "801";
    Table = &dataModule<TSrDM>().tblWYP;
    IniSection = "Wyposazenie";
    DocumentWindowCode = "WP";
    EnterTurnsPages = true;
    DefaultSearchField = "Skrot";
    ListWidth = 960;
    LGrid->setColumns({{"Nr", 50},
                       {"Nr ewidencyjny", 100},
                       {"Skrot", 210},
                       {"Grupa", 110},
                       {"Status", 100},
                       {"Data przyjecia", 90},
                       {"Wartosc przyjecia", 100},
                       {"Data likwidacji", 90}});
    addProperty("&Grupa", m_filter.groupBox);
    addProperty("&Status", m_filter.statusBox);

    FieldControls &fields = entryFields();
    addControl(
        {},
        beside(fields.block(
                   {{"&Grupa", "Grupa"}, {"&Skrót", "Skrot"}, {"S&tatus", "Status"}, {"Nr e&wid.", "Nr ewidencyjny"}}),
               fields.block({{"&Nazwa", "Nazwa", "", 4}})));
    const char fromLedger[] = "Wybierz z księgi";
    m_tabs = tabsOf(
        {{column({fields.block({{"D.przy&jęcia", "Data przyjecia"}, {"Wa&rtość", "Wartosc przyjecia"}}, 2),
                  fields.block({{"Dostaw&ca", "Dostawca"},
                                {"Nr &dowodu", "Nr dowodu zakupu"},
                                {"Wy&bierz", "Księga", fromLedger},
                                {"Data", "Data zakupu"},
                                {"Lp w księdze", "Pozycja zakupu"}},
                               2, "Zakup")}),
          "Przyjęci&e"},
         {column(
              {fields.block(
                   {{"&Charakterystyka", "Charakterystyka", "", 4}, {"Dane &fabryczne", "Dane_fabryczne", "", 4}}, 2),
               fields.block({{"P&roducent", "Producent", "Skrót nazwy kontrahenta"},
                             {"Serwis", "Serwis", "Skrót nazwy kontrahenta"}},
                            2)}),
          "O&pis"},
         {column({fields.block({{"Wa&rtość", "Wartosc likwidacji", "Wartość w momencie likwidacji (za ile sprzedano)"},
                                {"D.likwidac&ji", "Data likwidacji"}},
                               2),
                  fields.block({{"Przyczyny\nlikwidacji", "Przyczyny", "", 3}}),
                  fields.block({{"Nab&ywca", "Nabywca"},
                                {"Nr &dowodu", "Nr dowodu sprzedazy"},
                                {"Wy&bierz", "KsięgaS", fromLedger},
                                {"Data", "Data sprzedazy"},
                                {"Lp w księdze", "Pozycja sprzedazy"}},
                               2, "Sprzedaż")}),
          "&Likwidacja"},
         {column({fields.block({{"&Uwagi", "Uwagi", "", 5}, {"Notat&ki", "Notatki", "", 5}}, 2)}), "&Inne"}});
    addControl({}, m_tabs);
    setControlReadOnly(*fields.control("Status"), true);
    offerReasons(*this, "Przyczyny");
    offerRows<TfrmGrupa>(*fields.control("Grupa"));
    for (const char *contractor : {"Dostawca", "Nabywca", "Producent", "Serwis"})
        offerContractors(*fields.control(contractor));
    offerLedgerEntries(
        *fields.control("Księga"), [] { return AssetDocument::Purchase; }, false);
    offerLedgerEntries(
        *fields.control("KsięgaS"), [] { return AssetDocument::Sale; }, false);
}

/// What comes from the ledger is changed there.
void TfrmWYP::followRow()
{
    TLPRForm::followRow();
    for (const char *field : {"Data zakupu", "Nr dowodu zakupu", "Dostawca", "Pozycja zakupu"})
        setControlReadOnly(*entryFields().control(field), (*Table)["@I_KSIEGI"].asInteger() > 0);
    for (const char *field : {"Data sprzedazy", "Nr dowodu sprzedazy", "Nabywca", "Pozycja sprzedazy"})
        setControlReadOnly(*entryFields().control(field), (*Table)["@I_KsiegiS"].asInteger() > 0);
}

/// Enter leaves out what few items need: who sold or repairs them, and for a new one its end. Tab leads there.
bool TfrmWYP::FormKeyDown(QKeyEvent &key)
{
    const QString field = focusWidget() ? focusWidget()->objectName() : QString();
    const bool producer = field == "Producent";
    if (!isEnter(key) || !EnterMovesFocus || isSingleModifier(key) || MainPage->currentWidget() == Lista
        || !(producer || field == "Wartosc przyjecia" || field == "Wartosc likwidacji"))
        return TLPRForm::FormKeyDown(key);
    dynamic_cast<DBControl &>(*focusWidget()).storeTyped(); // what it refuses stays in sight
    m_tabs->setCurrentIndex(m_tabs->currentIndex() + (producer && Table->state() == DatasetState::Insert ? 2 : 1));
    return true;
}

void TfrmWYP::PrintMenuPopup()
{
    TLPRForm::PrintMenuPopup();
    if (PrintMenu->isEmpty())
        return;
    QAction *print = addEntry(*PrintMenu, "Ewidencja wyposażenia",
                              [this] { ShowPrintout(equipmentRegisterPages(*Table, m_filter.groupName())); });
    PrintMenu->insertAction(PrintMenu->actions().first(), print);
}

void TfrmWYP::tableMessage(QzTable &table, TableMessage message)
{
    TLPRForm::tableMessage(table, message);
    if (&table != Table || !isVisible())
        return;
    if (message == AssetMessage::LedgerLinkChanged)
        followRow();
    else if (message == TableMessage::AfterInsert) {
        if (m_filter.group() > 0)
            table["@IGrupa"] = m_filter.group();
        m_tabs->setCurrentIndex(0);
    }
}

// --- What the list shows

void TfrmWYP::ReadFormStatus()
{
    TLPRForm::ReadFormStatus();
    m_filter.read(IniSection);
}

void TfrmWYP::WriteFormStatus()
{
    TLPRForm::WriteFormStatus();
    m_filter.write(IniSection);
}

void TfrmWYP::BeforeCallStatus()
{
    TLPRForm::BeforeCallStatus();
    m_filter.offer();
}

void TfrmWYP::CancelCallStatus()
{
    TLPRForm::CancelCallStatus();
    m_filter.giveUp();
}

void TfrmWYP::AfterCallStatus()
{
    if (m_filter.wasOffered())
        m_filter.take();
    Table->PropertiesFilter = m_filter.condition();
}

void TfrmWYP::SetStatusBar()
{
    TLPRForm::SetStatusBar();
    m_filter.show(*StatusBar);
}

/// A stored item never disappears behind the filter: the one of the status goes with each, that of the group with an
/// item of another one.
bool TfrmWYP::KeepPostedEntryVisible()
{
    const bool group = m_filter.dropGroupUnlessOf(*Table);
    return m_filter.dropStatus() || group;
}
