/*
 * Runs the main window of fixed assets: list, tabbed entry, child windows, printouts and the
 * filter of the list. The constructor builds the controls once; followRow then adapts them to the
 * current asset, locking what operations decide and hiding the tax track when it is not kept
 * separately. The filter has two parts, m_filter for group and status and m_filterSymbol for the
 * classification, and both are read and written with the form status. BeforeCallStatus copies them
 * into the properties dialog, CancelCallStatus drops the exchange, and AfterCallStatus takes the
 * choice and applies it to the table.
 */
#include "assets/windows/srodkitrwale.h"

#include "assets/forms/assetforms.h"
#include "assets/pages/assetpages.h"
#include "assets/windows/dictionaries.h"
#include "assets/windows/writeoffdialogs.h"
#include "contractors/windows/kontrah.h"
#include "contractors/windows/kontrakt.h"
#include "core/fieldhelpers.h"
#include "core/session.h"
#include "core/settings.h"
#include "data/dm.h"
#include "templates/documents.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/lookupcombo.h"
#include "ui/grid/detailsbox.h"
#include "ui/windows/offerrows.h"
#include "ui/windows/registry.h"
#include "ui/windows/statuspanels.h"
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <span>

// The status names come from the catalogue column, and RegisterFilter takes the place of a name in
// that list as the stored number, so their order matters.
TfrmST::TfrmST(QWidget *parent)
    : MasterForm(parent), m_filter("@I_Grupy", Catalogue::instance().find("ST")->column("Status")->values),
      m_symbol(new QLineEdit)
{
    TSrDM &module = dataModule<TSrDM>();
    setObjectName("frmST");
    HelpTopic = "800";
    Table = &module.tblST;
    IniSection = "SrodkiTrwale";
    DocumentWindowCode = "ST";
    EnterTurnsPages = true;
    DefaultSearchField = "Skrot";
    ListWidth = 1080;
    LGrid->setColumns({{"Nr kolejny", 60, "Nr"},
                       {"Nr ewidencyjny", 100},
                       {"Skrot", 190},
                       {"Numer KST", 50, "KŚT"},
                       {"Grupa", 90},
                       {"Status", 100},
                       {"Data przyjecia", 90},
                       {"Wartosc zaktualizowana", 105, "Wartość"},
                       {"Dotychczasowy odpis", 105, "Odpisano"},
                       {"Wartosc ksiegowa", 105},
                       {"AktualnyOdpis", 90}});
    // Hints in the operations window name Ctrl+Shift+D for the documents, so a change of this key
    // has to be repeated in those texts.
    addRecords<TfrmDokST>({.caption = "Dokumenty", .icon = "view-calendar-list", .key = Qt::Key_D});
    addRecords<TfrmOperacjeST>({.caption = "Operacje", .icon = "view-history", .key = Qt::Key_O});
    addRecords<TfrmCzesciST>({.caption = "Części składowe", .icon = "view-list-tree", .key = Qt::Key_C});
    addRecords<TfrmAmortST>({.caption = "Amortyzacja", .icon = "view-calendar", .key = Qt::Key_A});
    addProperty("&Grupa", m_filter.groupBox);
    addProperty("&Status", m_filter.statusBox);
    m_symbol->setMaxLength(3);
    addProperty("Symbol &KŚT", m_symbol);

    FieldControls &fields = entryFields();
    addControl({},
               beside(fields.block({{"&Rodzaj", "Rodzaj"}, {"&Nazwa", "Nazwa", "", 2}, {"Skró&t nazwy", "Skrot"}}),
                      fields.block({{"&Grupa", "Grupa"},
                                    {"KŚT", "@KST", "Rodzaj według klasyfikacji środków trwałych"},
                                    {"Nr kole&jny", "Nr kolejny"},
                                    {"Nr e&wid.", "Nr ewidencyjny"}})));
    addControl({},
               fields.block(
                   {{"Komp&let", "Komplet", "K - główny element kompletu, x - jego część"}, {"Stat&us", "Status"}}, 2));

    auto *costs = new DetailsBox(
        "Podział kosztów", module.tblRodzKoST,
        {{"Data od", 90}, {"Data do", 90}, {"NazwaMPK", 180, "MPK"}, {"Kontrakt", 160}, {"Wartosc", 100}},
        "Miejsca powstawania kosztów i kontrakty, które obciąża ten środek");
    costs->grid->lookupCells["NazwaMPK"].dictionary = offerRows<TfrmMPK>;
    costs->grid->lookupCells["Kontrakt"].dictionary = offerRows<TfrmKontrakt>;
    m_tabs = tabsOf(
        {{column({fields.block({{"&Data przyjęcia", "Data przyjecia"},
                                {"Lokali&zacja", "Lokalizacja"},
                                {"Oso&ba odpowiedzialna", "Osoba"}})}),
          "Przyjęci&e"},
         {makeTracks(), "A&mortyzacja"},
         {column(
              {fields.block(
                   {{"&Charakterystyka", "Charakterystyka", "", 4}, {"Dane &fabryczne", "Dane_fabryczne", "", 4}}, 2),
               fields.block({{"Pro&ducent", "Producent"}, {"&Serwis", "Serwis"}, {"Dostawca", "Dostawca"}})}),
          "O&pis"},
         {column({costs}), "&Koszty"},
         {column(
              {fields.block({{"Uwagi", "Uwagi", "Drukowane na karcie środka", 5}, {"Notatki", "Notatki", "", 5}}, 2)}),
          "&Inne"}});
    addControl({}, m_tabs);
    FirstEntryControl = fields.control("Nazwa");

    const auto lookup = [&](const char *field) { return static_cast<QzDBLookupComboBox *>(fields.control(field)); };
    offerRows<TfrmGrupa>(*lookup("Grupa"));
    // Unlike the other dictionaries, this one is wired by hand: its click handler is
    // pickIn<TfrmKST> and its list has an order set by name.
    lookup("@KST")->OnKartotekaClick = pickIn<TfrmKST>;
    lookup("@KST")->ListOrder = "Wg grupy i podgrupy";
    offerRows<TfrmLokalizacja>(*lookup("Lokalizacja"));
    offerRows<TfrmOsoby>(*lookup("Osoba"));
    for (const char *contractor : {"Producent", "Serwis", "Dostawca"})
        offerContractors(*fields.control(contractor));
}

namespace {

// One line of the comparison: a label shared by the two columns that hold the value for balance
// and for tax.
struct TrackLine {
    const char *label, *balance, *tax;
};
// Being listed here does not make a line editable: makeTracks sets "Odpis miesieczny" and
// "Planowany odpis" read-only.
constexpr TrackLine typedLines[]{
    {"Meto&da", "Metoda", "Metoda P"},
    {"Odpis&y", "Odpisy", "Odpisy P"},
    {"&Stawka %", "Stawka %", "Stawka % P"},
    {"Współ&czynnik", "Wspolczynnik", "Wspolczynnik P"},
    {"Wartość początkowa", "Wartosc poczatkowa", "Wartosc poczatkowa P"},
    {"Odpis miesięczny", "Odpis miesieczny", "Odpis miesieczny P"},
    {"Planowany odpis", "Planowany odpis", "Planowany odpis P"},
};
// All six are read-only, but through the list of names in makeTracks, so a line added here has to
// be added there too.
constexpr TrackLine reckonedLines[]{
    {"Wartość zaktualiz.", "Wartosc zaktualizowana", "Wartosc zaktualizowana P"},
    {"Dotychczas odpisano", "Dotychczasowy odpis", "Dotychczasowy odpis P"},
    {"Wartość księgowa", "Wartosc ksiegowa", "Wartosc ksiegowa P"},
    {"Miesięcy odpisów", "Czas eksploatacji", "Czas eksploatacji P"},
    {"Zamortyzowany do", "Data zamortyzowania", "Data zamortyzowania P"},
    {"Ostatni odpis", "Ostatni odpis", "Ostatni odpis P"},
};

} // namespace

/// Both tracks beside each other, line by line. What follows from operations and write-offs is only shown.
QWidget *TfrmST::makeTracks()
{
    // Called twice, so each half gets its own headings. Over both halves m_trackParts collects
    // four headings and thirteen tax controls.
    const auto block = [this](std::span<const TrackLine> lines) {
        auto *holder = new QWidget;
        auto *grid = bareLayout<QGridLayout>(holder);
        for (const auto &[title, column] : {std::pair{"Bilansowa", 1}, std::pair{"Podatkowa", 2}}) {
            auto *heading = new QLabel(title);
            grid->addWidget(heading, 0, column);
            m_trackParts[column - 1] << heading;
        }
        // Row 0 holds the headings, so the lines start at 1; the counter moves on with the last
        // widget of each line.
        for (int row = 1; const TrackLine &line : lines) {
            auto *label = new QLabel(line.label);
            QWidget *balance = entryFields().make({line.label, line.balance}),
                    *tax = entryFields().make({line.label, line.tax});
            label->setBuddy(balance);
            for (QWidget *control : {balance, tax}) { // four beside each other have to fit on a small screen
                control->setSizePolicy(QSizePolicy::Expanding, control->sizePolicy().verticalPolicy());
                control->setMinimumWidth(fontMetrics().horizontalAdvance("Degresywna 30%") + 20);
            }
            grid->addWidget(label, row, 0);
            grid->addWidget(balance, row, 1);
            grid->addWidget(tax, row++, 2);
            m_trackParts[TaxTrack] << tax;
        }
        return holder;
    };
    QWidget *page = column({entryFields().block({{"Oddzielna amorty&zacja podatkowa", "Oddzielna amortyzacja"}}),
                            beside(column({block(typedLines)}), column({block(reckonedLines)}))});
    // The suffix turns one name into the columns of both tracks, such as "Ostatni odpis" and
    // "Ostatni odpis P". This has to follow the making of the page, as control() is dereferenced.
    for (const char *shown : {"Wartosc zaktualizowana", "Odpis miesieczny", "Planowany odpis", "Dotychczasowy odpis",
                              "Wartosc ksiegowa", "Czas eksploatacji", "Data zamortyzowania", "Ostatni odpis"})
        for (const Track track : tracks)
            setControlReadOnly(*entryFields().control(shown + PVariantSuffix(track)), true);
    return page;
}

void TfrmST::FormShow()
{
    TSrDM &module = dataModule<TSrDM>();
    // Tables are opened before the base class shows the form; tblWYP is skipped, as this window
    // does not work with it.
    for (QzTable *table : module.tables())
        if (table != &module.tblWYP)
            table->EnsureOpen();
    MasterForm::FormShow();
}

/// What operations decide is read-only once there are some.
void TfrmST::followRow()
{
    MasterForm::followRow();
    // A row being inserted stays open for typing whatever its status; a stored one is locked as
    // soon as the status is not 0.
    const bool accepted = (*Table)["Status"].asInteger() != 0 && Table->state() != DatasetState::Insert;
    for (const char *field : {"Data przyjecia", "Lokalizacja", "Osoba"})
        setControlReadOnly(*entryFields().control(field), accepted);
    for (const char *field : {"Stawka %", "Wspolczynnik", "Wartosc poczatkowa"})
        for (const Track track : tracks)
            setControlReadOnly(*entryFields().control(field + PVariantSuffix(track)), accepted);
    // An asset that already has separate tracks keeps the switch even when the program setting is
    // off, so it does not vanish while it is in force.
    entryFields()
        .control("Oddzielna amortyzacja")
        ->setVisible(DM().SeparateDepreciationOn() || (*Table)["Oddzielna amortyzacja"].asBoolean());
    const bool separate = (*Table)["Oddzielna amortyzacja"].asBoolean();
    for (QWidget *part :
         m_trackParts[TaxTrack] + m_trackParts[BalanceTrack]) // with one track there is nothing to tell apart
        part->setVisible(separate);
    growToPage();
}

void TfrmST::SetDate()
{
    TLPRForm::SetDate();
    Table->showWritten(); // what was written off in the period
    LGrid->viewport()->update();
}

// --- Menus

void TfrmST::GridPopupMenuPopup()
{
    MasterForm::GridPopupMenuPopup();
    const bool enabled = !Table->isEmpty() && !Table->isEditing();
    GridPopupMenu->addSeparator();
    // The month is taken from the working date when the entry is chosen. All assets are written
    // off, not just those the filter shows.
    addEntry(*GridPopupMenu, "Dokonaj odpisów za miesiąc...", [this] {
        writeOffAllAssets(TRokMiesiac::of(WorkingDate()), this);
    })->setEnabled(enabled);
}

void TfrmST::PrintMenuPopup()
{
    TLPRForm::PrintMenuPopup();
    // first() below needs at least one entry in the menu, and the printouts need a row.
    if (Table->isEmpty() || PrintMenu->isEmpty())
        return;
    QAction *first = PrintMenu->actions().first();
    const auto add = [&](int kind, const std::function<Printout()> &make) {
        // Each entry goes in before the same action, so they keep the order of the calls below.
        // make is copied, because the menu entry outlives this call.
        PrintMenu->insertAction(first, addEntry(*PrintMenu, PrintoutKindName(kind), [make] { ShowPrintout(make()); }));
    };
    add(AssetForm::KS, [this] { return PrintDocument(AssetForm::KS, {}, Table); });
    add(208, depreciationPlanPages);
    add(209, [this] { return depreciationTablePages(shownRows()); });
    add(210, [this] { return assetRegisterPages(shownRows()); });
    add(211, [this] { return assetListPages(shownRows()); });
    PrintMenu->insertSeparator(first);
}

// --- What the list shows

void TfrmST::ReadFormStatus()
{
    TLPRForm::ReadFormStatus();
    m_filter.read(IniSection);
    m_filterSymbol = IniReadString(IniSection, u"CurrentKST", 1, {});
}

void TfrmST::WriteFormStatus()
{
    TLPRForm::WriteFormStatus();
    m_filter.write(IniSection);
    IniWriteString(IniSection, u"CurrentKST", 1, m_filterSymbol);
}

void TfrmST::BeforeCallStatus()
{
    TLPRForm::BeforeCallStatus();
    m_filter.offer();
    m_symbol->setText(m_filterSymbol);
}

void TfrmST::CancelCallStatus()
{
    TLPRForm::CancelCallStatus();
    m_filter.giveUp();
}

void TfrmST::AfterCallStatus()
{
    // False until the dialog was filled, and again after a cancel or after a stored asset loosened
    // the filter; then the kept choice is applied as it stands.
    if (m_filter.wasOffered()) {
        // Checked before anything is taken, so a wrong symbol leaves the old filter whole.
        if (!KstSymbolExists(m_symbol->text()))
            throw Error("Nie ma grupy, podgrupy ani rodzaju KŚT o symbolu " + m_symbol->text() + ".");
        m_filterSymbol = m_symbol->text();
        m_filter.take();
    }
    // The symbol is applied separately, because condition() covers only status and group.
    showKinds(*Table, m_filterSymbol);
    Table->PropertiesFilter = m_filter.condition();
}

void TfrmST::SetStatusBar()
{
    TLPRForm::SetStatusBar();
    m_filter.show(*StatusBar);
    StatusBar->setText(7, m_filterSymbol.isEmpty() ? QString() : " KŚT: " + m_filterSymbol);
}

/// A stored asset never disappears behind the filter.
bool TfrmST::KeepPostedEntryVisible()
{
    const Dataset &asset = *Table;
    // An empty symbol fits any number, and "62" fits 621 as well as 622.
    if (!m_filter.hides(asset) && asset["Numer KST"].asString().startsWith(m_filterSymbol))
        return false;
    // The status is dropped even if it was not what hid the asset; the group stays when it is the
    // asset's own. With status 1 and group 4 set, storing an asset of group 4 with status 2 leaves
    // only the group.
    m_filter.dropStatus();
    m_filter.dropGroupUnlessOf(asset);
    m_filterSymbol.clear();
    return true;
}
