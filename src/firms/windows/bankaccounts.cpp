#include "firms/windows/bankaccounts.h"

#include "core/program.h"
#include "data/banks.h"
#include "firms/windows/banks.h"
#include "firms/windows/currencies.h"
#include "ui/dbcontrols.h"
#include "ui/icons.h"
#include "ui/lookupcombo.h"
#include "ui/registry.h"
#include "ui/shownfield.h"
#include "ui/statuspanels.h"
#include "ui/windowmenus.h"
#include <QAction>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QTabBar>
#include <QTabWidget>

namespace {

/// A list of names for a field that holds their codes.
class NamesCombo : public QzDBComboBox {
public:
    NamesCombo(DataSource &source, const QString &field, const QStringList &names) : QzDBComboBox(source, field)
    {
        setObjectName(field);
        SetItems(names);
    }

protected:
    void showField(const Field *field) override { setCurrentIndex(field ? findText(field->displayText()) : -1); }
    void storeField(Field &field) override { field.setText(currentText()); }
};

QLabel *labelOf(QWidget *control, const QString &text)
{
    auto *label = new QLabel(text);
    label->setBuddy(control);
    return label;
}

} // namespace

TBankAccountsF::TBankAccountsF(QWidget *parent)
    : ActiveRowsForm("Aktywne rachunki (ShiftF4)", parent), m_firm(&DM().FirmT), m_pages(new QTabWidget)
{
    dataModule<TdtmBanks>(); // its rules
    setObjectName("BankAccountsF");
    setWindowIcon(themeIcon("view-bank-account"));
    HelpTopic = "306";
    Table = &DM().BankAccT;
    IniSection = "BankAccounts";
    NeedsFirm = false;
    DefaultSearchField = "Nazwa";
    GridColumn isDefault("Domyślny", 80);
    isDefault.alignment = Qt::AlignCenter;
    LGrid->setColumns({{"Nazwa", 120}, {"@Konto", 290}, {"Waluta", 70, "Waluta"}, isDefault});

    AddEntry({}, makeAccountPage());
    AddEntry({}, m_pages);
    m_pages->tabBar()->setFocusPolicy(Qt::NoFocus);
    m_pages->addTab(makeTransfersPage(), "&Wydruk/Eksport/Import");
    m_pages->addTab(m_numbering = makeNumberingPage(), "Nu&meracja");
    connect(m_pages, &QTabWidget::currentChanged, this,
            [this] { FocusControlOrFirst(Focus::Set, *m_pages->currentWidget()); });
    m_firm.listen([this](DataEvent event, Field *) {
        if (isVisible() && event != DataEvent::UpdateRecord)
            followFirm();
    });
}

// --- The entry

QWidget *TBankAccountsF::makeAccountPage()
{
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    grid->setContentsMargins({});
    const auto add = [&](const EntryField &field, int row, int column, int span = 1) {
        QWidget *control = Fields().make(field);
        QLabel *label = labelOf(control, field.label);
        grid->addWidget(label, row, column);
        grid->addWidget(control, row, column + 1, 1, span);
        return QList<QWidget *>{label, control};
    };
    add({"&Nazwa rachunku:", "Nazwa"}, 0, 0);
    add({"&Bank:", "Bank"}, 1, 0, 3);

    auto *number = new QHBoxLayout;
    grid->addLayout(number, 2, 1, 1, 3);
    QWidget *prefix = Fields().make({"", "Prefix", "Prefiks kraju"});
    QWidget *account = Fields().make({"", "Konto", "Pełny numer konta bankowego"});
    QWidget *checkDigits = checkDigitsField(Source, "Lk");
    prefix->setFixedWidth(checkDigits->maximumWidth());
    grid->addWidget(labelOf(account, "&Konto:"), 2, 0);
    for (QWidget *part : {prefix, account, static_cast<QWidget *>(new QLabel("Lk:")), checkDigits})
        number->addWidget(part);

    add({"Wa&luta:", "Waluta"}, 3, 0);
    m_foreign = add({"&SWIFT:", "Swift", "Kod SWIFT wybranego banku"}, 3, 2) << prefix;
    add({"N&r klienta:", "Nr klienta", "Nr klienta, np. do logowania do programu typu \"home banking\""}, 4, 0);
    add({"NI&P-B:", "NIP2Status"}, 4, 2);
    grid->addWidget(Fields().make({"&Domyślny", "Domyślny"}), 5, 1);
    grid->addWidget(Fields().make({"Ak&tywny", "Aktywny"}), 5, 3);

    auto *bank = static_cast<QzDBLookupComboBox *>(Fields().control("Bank"));
    bank->ListFields = {"Nazwa", "Nr banku"};
    bank->ListOrder = "Nazwa banku";
    bank->OnKartotekaClick = pickIn<TBankF>;
    auto *currency = static_cast<QzDBLookupComboBox *>(Fields().control("Waluta"));
    currency->MayClear = false;
    currency->OnKartotekaClick = pickIn<TfrmWaluty>;
    return page;
}

QWidget *TBankAccountsF::makeTransfersPage()
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    auto *way = new DBRadioGroup(Source, "@Wydruk", "Przelewy z tego rachunku są",
                                 {"dr&ukowane", "&eksportowane do systemu bankowego"}, Qt::Horizontal);
    way->setValues({"0", "1"});
    layout->addWidget(way);

    m_exportSystem = new QGroupBox("Wybierz system bankowy");
    auto *system = new NamesCombo(Source, "@System", BankSystemNames());
    system->MayClear = false;
    (new QVBoxLayout(m_exportSystem))->addWidget(system);
    QSizePolicy policy = m_exportSystem->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // the entry keeps its size
    m_exportSystem->setSizePolicy(policy);
    layout->addWidget(m_exportSystem);

    auto *imports = new QHBoxLayout;
    layout->addLayout(imports);
    auto *import = new NamesCombo(Source, "@SystemImp", ImportSystemNames());
    imports->addWidget(labelOf(import, "&Import płatności z "));
    imports->addWidget(import, 1);
    return page;
}

QWidget *TBankAccountsF::makeNumberingPage()
{
    const char *pattern = "Układ numeru (np. #/RR, #/RR/F - w miejsce znaku # będzie podstawiany kolejny numer, a w "
                          "miejsce RR aktualny rok)\n"
                          "Symbole systemowe:\n"
                          "RR - rok 2-cyfrowy\n"
                          "RRRR - rok 4-cyfrowy\n"
                          "MM - miesiąc (numeracja co miesiąc od 1)\n"
                          "MC - miesiąc (numeracja w obrębie roku)\n"
                          "$U - symbol użytkownika";
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(Fields().block({{"&Układ:", "Uklad", pattern},
                                      {"P&ierwszy:", "Pierwszy", "Numer pierwszego raportu w programie"},
                                      {"Pozwól na luki w numeracji", "PozwolNaLuki"},
                                      {"W roku:", "Wroku", "Rok rozpoczęcia pracy w programie"},
                                      {"W miesiącu:", "Wmiesiacu", "Miesiąc rozpoczęcia pracy w programie"}},
                                     2, "Numer raportu bankowego (wyciągu)"));
    layout->addStretch();
    return page;
}

void TBankAccountsF::FollowRow()
{
    m_exportSystem->setVisible((*Table)["@Wydruk"].asString() == "1");
}

// --- The firm

void TBankAccountsF::FormShow()
{
    DM().FirmT.EnsureOpen();
    m_pages->setCurrentIndex(0);
    ActiveRowsForm::FormShow();
    followFirm();
}

void TBankAccountsF::FormClose()
{
    ActiveRowsForm::FormClose();
    Q_EMIT closed();
}

void TBankAccountsF::followFirm()
{
    const QzTable &firm = DM().FirmT;
    if (!firm.active() || !Table->active())
        return;
    BaseCaption = "RACHUNKI BANKOWE - " + firm["Nazwa"].asString();
    setWindowTitle(BaseCaption + (Table->HighlightedOnly() ? " - TYLKO PODŚWIETLONE" : ""));
    const bool foreign = firm["Transakcje zagraniczne"].asBoolean();
    for (QWidget *part : m_foreign)
        part->setVisible(foreign);
    setControlReadOnly(*Fields().control("Waluta"), !foreign || !firm["Waluty"].asBoolean(), QColor(223, 223, 223));
    m_pages->setTabVisible(m_pages->indexOf(m_numbering), firm["KasaWlaczona"].asBoolean());
    if (program().applyTableRights) // they are those on the firm's row
        program().applyTableRights(*Table);
    UpdateNavigatorButtons();
}

// --- Commands

bool TBankAccountsF::FormKeyDown(QKeyEvent &key)
{
    if (key.key() != Qt::Key_G || !key.modifiers().testFlag(Qt::ControlModifier))
        return ActiveRowsForm::FormKeyDown(key);
    if (FirmCard && FirmCard->isVisible()) {
        FirmCard->raise();
        FirmCard->activateWindow();
    }
    return true;
}

void TBankAccountsF::GridPopupMenuPopup()
{
    ActiveRowsForm::GridPopupMenuPopup();
    QAction *entry = addFirstEntry(*GridPopupMenu, "&Ustaw jako domyślny", [this] { setAsDefault(); });
    entry->setEnabled(!Table->isEmpty() && !Table->isEditing());
}

void TBankAccountsF::setAsDefault()
{
    if ((*Table)["Domyślny"].asBoolean())
        return;
    EditWithRetry(*Table);
    (*Table)["Domyślny"] = true;
    PostWithFieldCheck(*Table);
}

/// It has only the filter to tell of.
void TBankAccountsF::SetStatusBar()
{
    ActiveRowsForm::SetStatusBar();
    StatusBar->setVisible(!Table->PropertiesFilter.isEmpty());
}
