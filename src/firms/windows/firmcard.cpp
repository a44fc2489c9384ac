#include "firms/windows/firmcard.h"

#include "banks/windows/banks.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/session.h"
#include "edecl/windows/edekhist.h"
#include "firms/currentfirm.h"
#include "firms/dtmfirms.h"
#include "firms/dtmowners.h"
#include "firms/windows/bankaccounts.h"
#include "firms/windows/firmlogo.h"
#include "firms/windows/konwert00.h"
#include "firms/windows/localities.h"
#include "firms/windows/officedeclarations.h"
#include "firms/windows/officeprintouts.h"
#include "firms/windows/places.h"
#include "firms/windows/shareholders.h"
#include "registration/windows/commands.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/controls/navigator.h"
#include "ui/grid/detailsbox.h"
#include "ui/windows/registry.h"
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QTabWidget>

static const QString placesCommand = "Adresy miejsc prowadzenia działalności";

TFirmF::TFirmF(QWidget *parent) : TLPRForm(parent), m_rules(dataModule<TdtmFirms>()), m_pages(Source)
{
    setObjectName("FirmF");
    HelpTopic = "305";
    Table = &DM().FirmT;
    IniSection = "Firmy";
    NeedsFirm = false;
    EnterTurnsPages = true;
    m_rules.ConvertLibraries = TfrmKonwert00::Execute;
    DocumentWindowCode = "F";
    DefaultSearchField = "Nazwa";
    DefaultIndexName = "Nazwa firmy";
    LGrid->setColumns({{"Nazwa", 160}, {"NazwaPelna", 300}, {"Katalog", 90, "Katalog"}});
    makeEntry();
    m_shareholdersBtn = addButton({{}, "Udziałowcy", [this] { toggleShareholders(); }});
    addButton({"document-send", "Seryjne e-deklaracje VAT-7/7K", signAndSendOfFirms});
    addButton({"document-multiple", "Seryjny wydruk deklaracji VAT-7/7K", printVat7OfFirms});
    Source.listen([this](DataEvent event, Field *field) {
        if (event == DataEvent::FieldChanged || event == DataEvent::RowChanged)
            onField(field);
    });
}

// --- The card

namespace {

/// An example gives way to the first key, and so does the short name as heading; a second click sets the cursor into
/// it.
class ExamplesGiveWay : public QObject {
public:
    explicit ExamplesGiveWay(QWidget &card) : QObject(&card)
    {
        for (QWidget *part : card.findChildren<QWidget *>())
            part->installEventFilter(this);
    }

    bool eventFilter(QObject *part, QEvent *event) override
    {
        const auto reason =
            event->type() == QEvent::FocusIn ? static_cast<QFocusEvent *>(event)->reason() : Qt::NoFocusReason;
        const bool enters = reason <= Qt::BacktabFocusReason || reason == Qt::ShortcutFocusReason;
        if (!enters && event->type() != QEvent::MouseButtonRelease)
            return false;
        auto *control = dynamic_cast<DBControl *>(part);
        if (!control) // the mouse is over what a memo shows
            control = dynamic_cast<DBControl *>(part->parent());
        const Field *field = control && !control->isStoring() ? control->field() : nullptr;
        if ((std::exchange(m_entered, enters) || enters) && field && (field->dataset().isEditing() || !enters)
            && (isSampleText(*field) || isProposedHeading(*field)))
            QMetaObject::invokeMethod(&control->widget(), "selectAll", Qt::QueuedConnection);
        return false;
    }

private:
    static bool isProposedHeading(const Field &field)
    {
        return field.name() == "NazwaPelna" && field.value() == field.dataset()["Nazwa"].value()
            && field.value() != field.oldValue();
    }

    bool m_entered = false;
};

} // namespace

void TFirmF::makeEntry()
{
    auto *layout = new QVBoxLayout;
    auto *top = new QHBoxLayout;
    top->addWidget(m_pages.fields({{"&Skrócona nazwa firmy", "Nazwa"},
                                   {"&Grupa", "Grupa",
                                    "Grupa może być użyta w prawach dostępu, aby ograniczyć dostęp do wszystkich firm "
                                    "należących do jednej grupy"}}),
                   1);
    m_logo = new FirmLogo(Source);
    top->addWidget(m_logo, 0, Qt::AlignTop);
    layout->addLayout(top);
    FirstEntryControl = m_pages.control("Nazwa");

    m_settings = tabsOf(
        {{m_pages.ledgerSettings(), "&Księga/Ewidencja"}, {makeVatPage(), "&VAT"}, {m_pages.otherSettings(), "Inn&e"}});
    m_settings->setTabPosition(QTabWidget::South);
    m_accountsBtn = commandButton("Rachunki &bankowe", [this] { toggleAccounts(); });
    m_accountsBtn->setIcon(themeIcon("view-bank-account"));
    m_accountsBtn->setToolTip("Rachunki bankowe firmy (Ctrl+Enter)");
    m_tabs = tabsOf({{m_pages.data(), "&Dane"},
                     {m_pages.transfers(m_accountsBtn), "&Przelewy"},
                     {m_pages.address(), "Ad&res"},
                     {m_pages.others(), "&Inne"},
                     {m_pages.office(), "Doku&mentacja"},
                     {m_settings, "&Ustawienia"},
                     {m_pages.notes(), "&Notatki"}});
    layout->addWidget(m_tabs);
    setEntryLayout(layout);
    beginsLines(static_cast<QPlainTextEdit &>(*m_pages.control("NazwaPelna")));
    setTabOrder(m_pages.control("Notatki"), m_logo); // after all that is typed
    new ExamplesGiveWay(*PGroupBox);

    m_pages.control("EnableVat")->setEnabled(false); // the last of the VAT periods
    connect(static_cast<DBCheckBox *>(m_pages.control("LpMonthly")), &QCheckBox::clicked, this,
            [this] { guarded([this] { askAboutNumbering(); }); });
    connect(static_cast<DBCheckBox *>(m_pages.control("KontrGlobal")), &QCheckBox::clicked, this, [this](bool on) {
        if (Table->isEditing())
            (*Table)["KontraktGlobal"] = on;
    });
    // Companies keep full accounts, which can't be chosen.
    static_cast<QComboBox *>(m_pages.control("Ksiegowosc"))->setPlaceholderText("pełna księgowość");
    offerTaxOffices(*m_pages.control("UrzadSkarbowy"));
    addLocalityChooser(*m_tabs, *Table);
    m_officeLocality = addLocalityChooser(*m_tabs, *Table, "B ");
    addDotsButton(*m_pages.control("MiejsceDzialalnosci"), placesCommand, [this] { openPlaces(); });
}

QWidget *TFirmF::makeVatPage()
{
    GridColumn payer("EnableVat", 70, "VAT");
    payer.pickList = {"tak", "nie"};
    GridColumn declaration("Vat7Typ", 100, "Deklaracja");
    declaration.pickList = {"VAT-7", "VAT-7K", "VAT-7D"};
    m_vatPeriods =
        new DetailsBox("Parametry", m_rules.tblVatType, {{"Od", 100}, {"Do", 100}, payer, declaration, {"ProcSO", 90}},
                       "Jeżeli parametry firmy nigdy się nie zmieniły, wystarczy jedna pozycja od 1 stycznia roku "
                       "rozpoczęcia działalności, z pustą datą końcową. Każda zmiana jest nowym okresem.");
    m_vatPeriods->grid->emptyText = "Okresy dodaje klawisz Ins, gdy firma jest już zatwierdzona.";
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(m_vatPeriods, 1);
    layout->addWidget(
        m_pages.fields({{"Vat-7", "Vat7"},
                        {"Vat-12 (Taxi)", "Taxi"},
                        {"Zagraniczne", "Transakcje zagraniczne"},
                        {"Waluty", "Waluty"},
                        {"Vat-UE mies.", "UEMiesieczny", "Miesięczne VAT-UE i VAT-UEK w miejsce kwartalnych"},
                        {"Automat. korekta złych długów", "AutoVatDebt",
                         "Automatyczna korekta podatku naliczonego od faktur zakupu przeterminowanych o "
                         "ponad 150 dni, według przepisów od 01.01.2013"}},
                       3));
    layout->addWidget(
        m_pages.fields({{"Metoda", "MetodaKasowaNew", "Memoriałowa, kasowa lub obie jednocześnie"},
                        {"Metoda od dnia", "MetodaKasowaOd",
                         "Pierwszy dzień tej metody. Wcześniejszą sprzedaż i zakupy, także wpisane później, rozlicza "
                         "poprzednia. Puste pole: zawsze tak było."},
                        {"Vat sprzedaż", "VS"},
                        {"Vat zakup", "VZ"},
                        {"Cel zakupu", "CZ"},
                        {"Vat-UE od dnia", "UEMiesiecznyOd",
                         "Pierwszy dzień, którego dotyczy pole VAT-UE MIES. Wcześniejsze VAT-UE pozostają "
                         "takie, jak składano je wtedy. Puste pole: zawsze tak było."}},
                       2));
    return page;
}

void TFirmF::openPlaces()
{
    if (Table->state() == DatasetState::Insert) // places belong to a stored firm
        postAndStay(*Table);
    TfrmAdrMjPD(this).ShowModalView();
}

template <class Button> static auto holding(Button *button)
{
    return [button](bool down) {
        button->setChecked(down); // while it is checkable: only so it is painted anew
        button->setCheckable(down);
        button->setChecked(down);
    };
}

void TFirmF::toggleShareholders()
{
    m_shareholders = static_cast<FirmRowsForm *>(kept<TfrmUdzialowcy>());
    if (!m_shareholders->isVisible())
        checkMayHaveShareholders();
    m_shareholders->toggle(*this, holding(m_shareholdersBtn));
}

void TFirmF::toggleAccounts()
{
    m_accounts = static_cast<FirmRowsForm *>(kept<TBankAccountsF>());
    if (!m_accounts->isVisible() && Table->state() == DatasetState::Insert) {
        postAndStay(*Table); // accounts belong to a stored firm; the typing goes on
        EditOrInsert();
    }
    m_accounts->toggle(*this, holding(m_accountsBtn));
}

void TFirmF::PrintMenuPopup()
{
    TLPRForm::PrintMenuPopup();
    addFirmForms(*PrintMenu, *this);
    addEntry(*PrintMenu, "Historia e-deklaracji", printEdekHistoryOfFirms);
    addOfficePrintouts(*PrintMenu, *this);
}

void TFirmF::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    QAction *first = GridPopupMenu->actions().first();
    for (QAction *own : {addEntry(*GridPopupMenu, "Udziałowcy", [this] { toggleShareholders(); }),
                         addEntry(*GridPopupMenu, placesCommand, [this] { openPlaces(); })}) {
        own->setEnabled(m_shareholdersBtn->isEnabled()); // for a stored firm
        GridPopupMenu->insertAction(first, own);
    }
    GridPopupMenu->insertSeparator(first);
    GridPopupMenu->addSeparator();
    addEntry(*GridPopupMenu, "Seryjne e-deklaracje Vat-7", signAndSendOfFirms);
    addEntry(*GridPopupMenu, "Seryjny wydruk VAT-7(K)", printVat7OfFirms);
    addEntry(*GridPopupMenu, "Historia e-deklaracji", [] { TfrmEdekHist::ShowPitHistory(); });
}

// --- Showing and closing

void TFirmF::FormShow()
{
    for (QzTable *chosenFrom : {&DM().tblFirmTMP, &DM().tblKraj, &DM().UrzSkarbT})
        chosenFrom->EnsureOpen();
    TLPRForm::FormShow();
    m_rules.tblVatType.EnsureOpen();
    DM().locateCurrentFirm();
    if (Choosing() && CurrentId > 0)
        LocateCurrentId();
    if (Table->isEmpty())
        SetActivePage(Pozycja);
    UpdateOfficeFields();
    UpdateVatControls();
}

/// Accounts and shareholders are those of the firm shown here, and go first.
bool TFirmF::FormCloseQuery()
{
    for (FirmRowsForm *behind : {m_accounts.data(), m_shareholders.data()})
        if (behind && behind->isVisible() && !behind->close())
            return false;
    return TLPRForm::FormCloseQuery();
}

void TFirmF::FormClose()
{
    TLPRForm::FormClose();
    DM().locateCurrentFirm(); // the rest of the program sees the current one again
}

bool TFirmF::isShownFirmOpen() const
{
    return (*Table)["@I"].asInteger() == session().firm().number;
}

/// Ctrl+Enter opens the bank accounts behind the name for transfers.
bool TFirmF::FormKeyDown(QKeyEvent &key)
{
    const auto *control = dynamic_cast<DBControl *>(focusWidget());
    if (!isEnter(key) || !isOnly(key, Qt::ControlModifier) || !control
        || !QStringList{"Nazwa 1", "Nazwa 2"}.contains(control->fieldName()))
        return TLPRForm::FormKeyDown(key);
    toggleAccounts();
    return true;
}

// --- What the controls allow

void TFirmF::enable(const QStringList &fields, bool on)
{
    for (const QString &field : fields)
        m_pages.control(field)->setEnabled(on);
}

void TFirmF::tableMessage(QzTable &table, TableMessage message)
{
    if (message == TableMessage::BeforePost) {
        QStringList lines = MemoFieldText((*Table)["NazwaPelna"], "\n").split('\n');
        StringsToMemoField(lines, (*Table)["NazwaPelna"]);
    }
    TLPRForm::tableMessage(table, message);
    if (message == TableMessage::AfterPost || message == TableMessage::AfterCancel)
        m_transferNames = {};
}

void TFirmF::SourceStateChange()
{
    TLPRForm::SourceStateChange();
    UpdateOfficeFields();
}

/// One field changed, or with null the whole row.
void TFirmF::onField(const Field *changed)
{
    if (!Table->active() || isShowing())
        return;
    const QString name = changed ? changed->name() : QString();
    if (name == "NazwaPelna")
        fillTransferNames();
    if (QStringList{"EnableVat", "Vat7", "UEMiesieczny", "MetodaKasowaNew"}.contains(name) || !changed)
        UpdateVatControls();
    // A switch that is turned decides on those behind it, until the row is shown anew.
    if (name == "Vat7" || name == "Transakcje zagraniczne")
        enable({"Waluty", "UEMiesieczny"}, changed->asBoolean() && (*Table)["EnableVat"].asBoolean());
    if (name == "Transakcje zagraniczne" && !changed->asBoolean() && Table->isEditing())
        setFieldIfChanged((*Table)["Waluty"], false);
    static const QStringList officeFields{"B Dokumentacja", "@BIFirma", "Ksiegowosc", ""};
    if (officeFields.contains(name))
        UpdateOfficeFields();
}

void TFirmF::UpdateVatControls()
{
    const QzTable &firm = *Table;
    const bool payer = firm["EnableVat"].asBoolean();
    const bool declares = payer && firm["Vat7"].asBoolean();
    enable({"Transakcje zagraniczne", "Waluty", "MetodaKasowaNew", "VS", "VZ", "CZ"}, declares);
    enable({"Vat7", "Taxi", "UEMiesieczny"}, payer);
    enable({"UEMiesiecznyOd"}, payer && !firm["UEMiesiecznyOd"].isNull());
    enable({"MetodaKasowaOd"}, declares && !firm["MetodaKasowaOd"].isNull());
}

void TFirmF::UpdateOfficeFields()
{
    if (!Table || !Table->active())
        return;
    const QzTable &firm = *Table;
    const bool inOffice = firm["B Dokumentacja"].asInteger() == 1;
    showWithLabel(*m_pages.control("B Firma"), inOffice);
    const bool copied = inOffice && firm["@BIFirma"].asInteger() > 0;
    for (const char *field :
         {"B NIP", "B Nazwa", "B Kraj", "B Miejscowosc", "B Gmina", "B Powiat", "B Województwo", "B Ulica",
          "B Nr domu_7", "B Nr lokalu_7", "B Kod pocztowy", "B Poczta", "B Telefon", "B Fax", "B Email"})
        setControlReadOnly(*m_pages.control(field), copied);
    m_officeLocality->setEnabled(!copied);
    const int books = firm["Ksiegowosc"].asInteger();
    m_pages.control("Taxi")->setVisible(books != 2 && books != 3);
    const bool shared = firm["KontrGlobal"].asBoolean() || firm["KontraktGlobal"].asBoolean();
    const bool mayShare = books != 4 || shared; // full accounting can only end it
    enable({"KontrGlobal", "KontraktGlobal"}, mayShare && (isShownFirmOpen() || firm.state() == DatasetState::Insert));
}

/// The first two lines of the full name, until the firm has other ones for its transfers.
void TFirmF::fillTransferNames()
{
    QzTable &firm = *Table;
    const auto names = [&firm] { return std::pair(firm["Nazwa 1"].asString(), firm["Nazwa 2"].asString()); };
    const QStringList before = firm["NazwaPelna"].oldValue().toString().remove(u'\r').split(u'\n');
    const auto stored = [&](int line) { return before.value(line).left(firm["Nazwa 1"].size()); };
    if (!firm.isEditing()
        || (!firm["Nazwa 1"].isNull() && names() != m_transferNames && names() != std::pair(stored(0), stored(1))))
        return;
    const QString second = MemoFieldLine(firm["NazwaPelna"], 2); // the first one may change the full name
    firm["Nazwa 1"] = MemoFieldLine(firm["NazwaPelna"], 1);
    firm["Nazwa 2"] = second;
    m_transferNames = names();
}

void TFirmF::askAboutNumbering()
{
    Field &monthly = (*Table)["LpMonthly"];
    if (Table->isEditing()
        && !confirmed("Zmiana sposobu numerowania księgi/ewidencji nie powinna być wykonywana w trakcie roku, gdyż "
                      "spowoduje przenumerowanie dotychczasowych wpisów. Zmienić?"))
        monthly = !monthly.asBoolean();
}

void editCurrentFirm()
{
    if (!WindowRegistry::instance().open("actFirmy"))
        return;
    DM().locateCurrentFirm(); // it may have stood open on another one
    static_cast<TFirmF &>(*kept<TFirmF>()).EditOrInsert();
}
