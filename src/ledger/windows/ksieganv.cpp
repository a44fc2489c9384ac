#include "ledger/windows/ksieganv.h"

#include "banks/banks.h"
#include "base/polish.h"
#include "contractors/kdm.h"
#include "contractors/windows/kontabankowe.h"
#include "core/closedperiod.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/workdates.h"
#include "currencies/currencies.h"
#include "data/dm.h"
#include "engine/condition.h"
#include "entries/vatperiods.h"
#include "ledger/dtmksiega.h"
#include "ledger/messages.h"
#include "ledger/windows/contractoraddress.h"
#include "ledger/windows/entryheader.h"
#include "ledger/windows/internalcommands.h"
#include "ledger/windows/paymentspage.h"
#include "ledger/windows/positionspage.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/lookupcombo.h"
#include "ui/controls/navigator.h"
#include "ui/windows/registry.h"
#include "ui/windows/statuspanels.h"
#include <QFormLayout>
#include <QKeyEvent>
#include <QMenu>
#include <QPushButton>
#include <QTabWidget>

// The ledger window: its parts, and the way of an entry through it.

TfrmKsiegaNV::TfrmKsiegaNV(bool withVat, QWidget *parent)
    : TLPRForm(parent), m_withVat(withVat), m_ledger(dataModule<TdtmKsiega>()), m_filter(withVat)
{
    setObjectName("frmKsiegaNV");
    setWindowTitle("KSIĘGA PRZYCHODÓW I ROZCHODÓW");
    HelpTopic = "609";
    Table = &m_ledger.tblKsiega;
    IniSection = "KsiegaNV";
    DocumentWindowCode = "KSG";
    PeriodMode = Period::Working;
    DateField = "Data wpisu";
    DefaultIndexName = "Data wpisu";
    DefaultSearchField = "Nr dowodu";
    ListWidth = 1130;
    ListHeight = 600;
    LGrid->setColumns({{"Lp", 45},
                       {"Data wpisu", 85, "Data"},
                       {"Nr dowodu", 130},
                       {"Kontrahent", 150},
                       {"Zdarzenie", 220, "Opis zdarzenia"},
                       {"Przychod", 95},
                       {"Rozchod", 95},
                       {"Do zaplaty", 95},
                       {"Termin platnosci", 85}});
    makeEntry();
    for (const InternalDocumentCommand &command : internalDocumentCommands())
        if (command.icon && (withVat || !command.onlyVat))
            m_documents.emplace_back(
                command.name,
                addButton({.icon = command.icon,
                           .click = [name = command.name] { WindowRegistry::instance().open(name); },
                           .always = true,
                           .onEntry = false}));
    m_import = addButton({.icon = "document-import",
                          .click = [] { WindowRegistry::instance().open(importCommand); },
                          .always = true,
                          .onEntry = false});
    m_filter.addTo(*this);
}

void TfrmKsiegaNV::makeEntry()
{
    m_header = new EntryHeader(Source);
    m_positions = new PositionsPage(m_ledger, Source);
    m_payments = new PaymentsPage(Source);
    m_positions->done = m_payments->done = [this] { goOn(); };
    m_payments->storeEntry = [this] { storeHere(); };
    m_payments->showList = [this] { SetActivePage(Lista); };
    m_tabs = tabsOf({{m_positions, "&Pozycje"}, {m_payments, "Pła&tności"}, {makeOtherPage(), "&Inne"}});
    auto *rows = new QVBoxLayout;
    rows->addWidget(m_header);
    rows->addWidget(m_tabs, 1);
    setEntryLayout(rows);
    FirstEntryControl = m_header->control("Nr dowodu");
}

QWidget *TfrmKsiegaNV::makeOtherPage()
{
    QWidget *page = column(
        {beside(entryFields().block({{"&Uwagi", "Uwagi", "Uwagi drukowane w księdze przychodów", 3}}),
                entryFields().block({{"Notatki", "Notatki", "Własne notatki, niedrukowane w księdze przychodów", 3}})),
         entryFields().block(
             {{"Utworzył", "Utworzyl", "Kto utworzył ten wpis"},
              {"Poprawił", "Poprawil", "Kto ostatni poprawiał ten wpis"},
              {"&Konto", "KontoBankowe",
               "Jeżeli chcemy uregulować należność za ten dokument komuś przelewem,\nmożemy w tym polu "
               "wybrać konto bankowe kontrahenta, na które przelew ten\nma zostać wykonany. Pola nie "
               "trzeba wypełniać - wtedy przelew utworzy się\nna konto oznaczone w liście kont kontrahenta "
               "(na zakładce Przelewy)\njako domyślne."},
              {"Kor&ekta do", "KorektaDo",
               "Jeśli bieżący wpis dotyczy faktury korygującej, wybierz dokument korygowany. Istotne "
               "przy automatycznym korygowaniu podatku VAT o złe długi."}},
             2)});
    for (const char *field : {"Utworzyl", "Poprawil"})
        setControlReadOnly(*entryFields().control(field), true);
    auto &account = static_cast<QzDBLookupComboBox &>(*entryFields().control("KontoBankowe"));
    const auto contractor = [this] { return (*Table)["@IKontrah"].asInteger(); };
    account.ListFields = QStringList{"BankKonto", "BankNazwa"};
    account.OnDropDown = [=, &account] { account.ListFilter = QString("[@IKontr]=%1").arg(contractor()); };
    account.OnKartotekaClick = [=](int key, int current) {
        QzTable &contractors = dataModule<TKDM>().KontrT;
        contractors.EnsureOpen();
        return contractors.locateKnown("@I", {contractor()}) ? pickIn<TfrmKontaBankowe>(key, current) : current;
    };
    auto &corrected = static_cast<QzDBLookupComboBox &>(*entryFields().control("KorektaDo"));
    corrected.ListFields = QStringList{"Nr dowodu", "Data wpisu", "Rozchod"};
    corrected.OnDropDown = [this] {
        m_ledger.tblKsiegaL.setSqlLayer("contractor", R"("@IKontrah"=? AND "@I"<>?)",
                                        {(*Table)["@IKontrah"].asInteger(), (*Table)["@I"].asInteger()});
    };
    return page;
}

// --- Life

void TfrmKsiegaNV::FormShow()
{
    m_positions->WidthsSection = IniSection == "KsiegaNV" ? "PozKolNV"
        : DM().IsFullAccounting()                         ? "PozKolFK"
                                                          : "PozKolKsiega";
    m_ledger.VatWindowActive = m_withVat;
    if (Table->active())
        m_ledger.labelColumns();
    m_ledger.BindPositionsToLedger();
    m_ledger.numbers.renumberIfDue();
    setWindowTitle(LedgerTitle(booksOfFirm().kind));
    Table->setOutTableName(windowTitle());
    dataModule<TdtmPlatnosc>().tblPlatnosc.EnsureOpen();
    m_arranged = false;
    TLPRForm::FormShow();
    offerDocuments();
}

void TfrmKsiegaNV::FormActivate()
{
    TLPRForm::FormActivate();
    if (!Table->isEditing())
        dataModule<TdtmPlatnosc>().tblPlatnosc.refresh();
    followRow();
}

void TfrmKsiegaNV::FormClose()
{
    m_positions->saveWidths();
    TLPRForm::FormClose();
}

/// The window belongs to firms that pay VAT, or to those that don't, and the firm may change from month to month.
void TfrmKsiegaNV::SetDate()
{
    TLPRForm::SetDate();
    const bool paysVat = VatStatusAt(WorkingDate()).vatPayer;
    if (!isVisible() || paysVat == m_withVat)
        return;
    WarningMsg("W wybranym okresie firma " + QString(paysVat ? "JEST" : "NIE JEST") + " płatnikiem VAT, a okno "
               + windowTitle() + (paysVat ? " nie zawiera informacji" : " zawiera informacje")
               + " dotyczących VAT. Okno zostanie zamknięte, otwórz je ponownie.");
    if (close()) // not while the user goes on with an entry
        Table->close();
}

// --- What the entry looks like

EntryLook TfrmKsiegaNV::lookOfEntry() const
{
    const QzTable &entry = *Table;
    EntryLook look;
    look.withVat = m_withVat;
    look.books = Books::Kind(DM().CurrentFirmValue("Ksiegowosc").toInt());
    look.currencies = DM().CurrenciesOn();
    look.branches = m_ledger.tblRejestr.active() ? m_ledger.tblRejestr.recordCount() : 0;
    look.cashReports = mayOpen("actKasaBank");
    if (entry.isEmpty())
        return look;
    look.kind = m_ledger.current.kind();
    look.foreign = look.currencies && isForeignCurrency(entry["@IWaluta"].asInteger());
    look.unit = entry["Mnoznik"].asInteger();
    look.vatInZloty = m_ledger.IsCurrencyVatInPln();
    look.byTable = entry["NBP"].asBoolean();
    look.settled = !entry["KasaBank"].isNull();
    look.date = entry["Data wpisu"].asDate();
    look.editing = entry.isEditing();
    const QDate stored = entry["Data wpisu"].oldValue().toDate(); // one that is being typed can be typed anew
    look.closed = stored.isValid() && stored <= session().dates().generalClose;
    // In a currency the payments stand while a rate is being typed. Another one needs its own rate.
    look.paid = !entry[look.foreign ? "ZaplaconoWaluta" : "Zaplacono"].asCurrency().isZero()
        && entry["@IWaluta"].value() == entry["@IWaluta"].oldValue();
    look.fromInternalDocument = !look.editing && entry["Powiazanie_DW"].asInteger() > 0;
    look.inSalesSummary = entry["@IDowod"].asInteger() > 0;
    look.hasPositions = m_ledger.tblKsgPoz.active() && m_ledger.tblKsgPoz.recordCount() > 0;
    const QzTable &payments = dataModule<TdtmPlatnosc>().tblPlatnosc;
    look.severalInstalments = payments.active() && payments.recordCount() > 1;
    look.vatTyped = entry["KorektaVat"].asBoolean();
    look.onlyVat = entry["Tylko rejestr VAT"].asBoolean();
    look.internalInvoice = m_ledger.internalInvoices.mayHaveInternalInvoice();
    look.ownInvoicePattern = !entry["@AutoUkladFWew"].isNull() && !entry["@AutoUkladFWew"].asBoolean();
    return look;
}

void TfrmKsiegaNV::followRow()
{
    TLPRForm::followRow();
    if (MainPage->currentWidget() == Lista)
        return; // the entry isn't seen
    const EntryLook look = lookOfEntry();
    if (m_arranged && look == m_look)
        return m_header->contractor().follow();
    m_look = look;
    m_arranged = true;
    arrangeEntry(look);
}

void TfrmKsiegaNV::MainPageChange()
{
    followRow(); // first: hidden controls can't take the focus
    TLPRForm::MainPageChange();
}

void TfrmKsiegaNV::arrangeEntry(const EntryLook &look)
{
    m_header->arrange(look);
    m_positions->arrange(look);
    m_payments->arrange(look);
    m_tabs->setTabVisible(m_tabs->indexOf(m_payments), look.isTrade());
    showWithLabel(*entryFields().control("KontoBankowe"), look.isTrade() && HasBankAccountMarker());
    showWithLabel(*entryFields().control("KorektaDo"), look.kind == EntryKind::Purchase);
}

QString TfrmKsiegaNV::kindOfEntry() const
{
    const auto kind = m_ledger.current.kind();
    const bool isTaken = kind == EntryKind::InternalDocument && (*Table)["Powiazanie_DW"].asInteger() > 0;
    return PolishUpperCase(entryKindName(kind)) + (isTaken ? " Z EWIDENCJI" : "");
}

void TfrmKsiegaNV::showFirstPages()
{
    m_tabs->setCurrentWidget(m_positions);
}

// --- The way of an entry

/// The kind of a new entry, or all that the last one left. Its letter chooses it. False: none was chosen.
bool TfrmKsiegaNV::chooseKind()
{
    refuseAllClosed(WorkingPeriodEnd());
    QMenu menu;
    for (const Choice &kind : m_ledger.current.kinds())
        if (EntryKind(kind.code) != EntryKind::ResultTransfer)
            menu.addAction('&' + kind.name)->setData(kind.code);
    menu.addSeparator();
    const QString last = PolishUpperCase(entryKindName(m_last.kind()).mid(4, 50));
    QAction *like = menu.addAction("&O - Ostatni wpis" + (m_last.isAvailable() ? " (" + last + ')' : QString()));
    like->setEnabled(m_last.isAvailable());
    const QAction *chosen = menu.exec(Navigator->mapToGlobal(QPoint(2, Navigator->height() - 2)));
    if (!chosen)
        return false;
    m_likeLast = chosen == like;
    m_nextKind = m_likeLast ? m_last.kind() : EntryKind(chosen->data().toInt());
    return true;
}

void TfrmKsiegaNV::fillNewEntry()
{
    const EntryKind kind = std::exchange(m_nextKind, EntryKind::None);
    const bool likeLast = std::exchange(m_likeLast, false);
    if (Table->FillFromBuffer || kind == EntryKind::None) // pasted, or added by the program
        return;
    (*Table)["Rodzaj"] = int(kind);
    if (likeLast)
        m_last.fill(*Table);
}

void TfrmKsiegaNV::tableMessage(QzTable &table, TableMessage message)
{
    if (&table == Table && message == TableMessage::BeforePost)
        m_wasNew = Table->state() == DatasetState::Insert;
    TLPRForm::tableMessage(table, message);
    if (&table != Table || !isVisible())
        return;
    if (message == TableMessage::NewRecord)
        fillNewEntry();
    else if (message == TableMessage::AfterInsert)
        noteDayOutsidePeriod((*Table)["Data wpisu"]);
    else if (message == TableMessage::AfterPost)
        continueTyping();
    else if (message == LedgerMessage::EntryDateChanged)
        checkEntryDate();
    else if (message == PaymentsChangedMessage || message == LedgerMessage::DetailsChanged
             || message == TableMessage::AfterEdit) // colleagues may have changed its details before
        followRow();
}

/// The user stays at the payments of what he types, and can go on there.
void TfrmKsiegaNV::storeHere()
{
    if (!Table->isEditing())
        return;
    m_payments->grid->setFocus(); // also when he doesn't store it after all: the cell's editor goes
    const QScopedValueRollback staying(m_staysHere, true), unasked(Table->BeforeCancelConfirmation, false);
    if (Table->modified())
        OkBtnClick(); // which leads to what is missing
    else
        Table->cancel();
    SetActivePage(Pozycja);
    m_tabs->setCurrentWidget(m_payments);
    m_payments->grid->setFocus();
}

/// The next document of a series begins by itself, where the user wants it.
void TfrmKsiegaNV::continueTyping()
{
    m_last.store(*Table);
    if (!m_wasNew || m_staysHere || !ProgIniReadBool(u"Ksiega", u"AutoCont"))
        return;
    QMetaObject::invokeMethod( // when the table is done with the row
        this,
        [this] {
            m_nextKind = m_last.kind();
            guarded([this] { Table->insert(); }); // given up, the stored one is current again
        },
        Qt::QueuedConnection);
}

/// An entry outside the period would vanish from the list.
void TfrmKsiegaNV::checkEntryDate()
{
    if (m_ledger.ImportMode || m_correctsDate)
        return;
    const QDate typed = (*Table)["Data wpisu"].asDate(), inside = keepInPeriod(typed);
    if (inside == typed)
        return;
    const QScopedValueRollback correcting(m_correctsDate, true); // what it was before may lie outside, too
    m_ledger.typed.correctEntryDate(inside);
    QMetaObject::invokeMethod( // where another date was meant
        this,
        [this] {
            if (Table->isEditing() && MainPage->currentWidget() == Pozycja)
                typeAnew(*m_header->control("Data wpisu"));
        },
        Qt::QueuedConnection);
}

// --- Keys

/// Enter leads through the whole entry: from the amount into the positions, from their end to OK.
bool TfrmKsiegaNV::FormKeyDown(QKeyEvent &key)
{
    if (key.key() == Qt::Key_F4 && !isSingleModifier(key) && MainPage->currentWidget() != Lista
        && m_positions->grid->isAncestorOf(focusWidget()) && m_positions->reckonPositions())
        return true;
    if (!isEnter(key) || !EnterMovesFocus || isSingleModifier(key) || MainPage->currentWidget() == Lista)
        return TLPRForm::FormKeyDown(key);
    QWidget &control = *focusWidget();
    if (const DataGrid *grid = gridAround(control); grid && grid->editable) {
        if (grid == m_positions->grid)
            return m_positions->enterPressed();
        if (grid == m_payments->grid)
            return m_payments->enterPressed();
    }
    if (&control == m_header->control("Kwota brutto") && Table->isEditing()) {
        dynamic_cast<DBControl &>(control).storeTyped();
        if ((*Table)["Pozostalo"].asCurrency() > 0 || m_ledger.tblKsgPoz.isEmpty()) {
            m_tabs->setCurrentWidget(m_positions);
            m_positions->beginPosition();
            return true;
        }
    }
    if (QWidget *next = m_header->nextAfter(control); next && canTakeFocus(*next)) {
        next->setFocus(Qt::TabFocusReason);
        return true;
    }
    return TLPRForm::FormKeyDown(key);
}

void TfrmKsiegaNV::goOn()
{
    OKBtn->setFocus(Qt::TabFocusReason);
}

void TfrmKsiegaNV::EnterDetailGrid(DataGrid &grid)
{
    TLPRForm::EnterDetailGrid(grid);
    if (&grid == m_payments->grid)
        m_payments->showLatenessOf(true);
}

void TfrmKsiegaNV::LeaveDetailGrid(DataGrid &grid)
{
    TLPRForm::LeaveDetailGrid(grid);
    if (&grid == m_payments->grid)
        m_payments->showLatenessOf(false);
    else if (&grid == m_positions->grid)
        m_positions->saveWidths();
}

void TfrmKsiegaNV::AfterDefaultColumns()
{
    TLPRForm::AfterDefaultColumns();
    m_positions->resetWidths();
    m_arranged = false;
    followRow();
}

// --- Which entries the list shows

void TfrmKsiegaNV::ReadFormStatus()
{
    TLPRForm::ReadFormStatus();
    m_filter.read(IniSection);
}

void TfrmKsiegaNV::WriteFormStatus()
{
    TLPRForm::WriteFormStatus();
    m_filter.write(IniSection);
}

void TfrmKsiegaNV::BeforeCallStatus()
{
    TLPRForm::BeforeCallStatus();
    m_filter.offer();
}

void TfrmKsiegaNV::CancelCallStatus()
{
    m_filter.giveUp();
}

void TfrmKsiegaNV::AfterCallStatus()
{
    Table->PropertiesFilter = m_filter.text();
    const QString begins = m_filter.description();
    const Condition described = textCondition(quotedName("@Zdarzenie2"), begins, true, true);
    Table->setSqlLayer("description", begins.isEmpty() ? QString() : described.sql, described.values);
}

void TfrmKsiegaNV::SetStatusBar()
{
    TLPRForm::SetStatusBar();
    int panel = 6;
    for (const QString &text : m_filter.shown())
        StatusBar->setText(panel++, text);
}

bool TfrmKsiegaNV::KeepPostedEntryVisible()
{
    return m_filter.liftFor(*Table);
}
