#include "firms/windows/bankaccounts.h"

#include "banks/banks.h"
#include "banks/windows/banks.h"
#include "currencies/windows/currencies.h"
#include "templates/documents.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/controls/lookupcombo.h"
#include "ui/controls/namescombo.h"
#include "ui/windows/registry.h"
#include "ui/windows/statuspanels.h"
#include "ui/windows/windowmenus.h"
#include <QAction>
#include <QApplication>
#include <QBoxLayout>
#include <QClipboard>
#include <QKeyEvent>
#include <QLabel>
#include <QRegularExpression>
#include <QStackedWidget>

static constexpr int bankReport = 751; ///< the printout

namespace {

/// On a bank's paper the number is one: typed or pasted whole into the box of the country's letters, it goes on in the
/// one behind it.
class NumberGoesOn : public QObject {
public:
    NumberGoesOn(QWidget &letters, QWidget &number) : QObject(&letters), m_number(number)
    {
        letters.installEventFilter(this);
    }
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        const auto &key = static_cast<QKeyEvent &>(*event);
        const bool isNumber = key.matches(QKeySequence::Paste) ? QApplication::clipboard()->text().trimmed().size() > 2
                                                               : key.text().contains(QRegularExpression("^\\d"));
        if (!isNumber)
            return false;
        m_number.setFocus(Qt::TabFocusReason);
        QApplication::sendEvent(&m_number, event);
        return true;
    }

private:
    QWidget &m_number;
};

} // namespace

AccountPrint &accountPrint()
{
    static AccountPrint print;
    return print;
}

TBankAccountsF::TBankAccountsF(QWidget *parent)
    : ActiveRowsForm("RACHUNKI BANKOWE", "Aktywne rachunki (ShiftF4)", parent)
{
    dataModule<TdtmBanks>(); // its rules
    setObjectName("BankAccountsF");
    setWindowIcon(themeIcon("view-bank-account"));
    HelpTopic = "306";
    Table = &DM().BankAccT;
    IniSection = "BankAccounts";
    DefaultSearchField = "Nazwa";
    GridColumn isDefault("Domyślny", 80);
    isDefault.alignment = Qt::AlignCenter;
    LGrid->setColumns({{"Nazwa", 120}, {"@Konto", 290}, {"Waluta", 70, "Waluta"}, isDefault});

    addControl({}, makeAccountPage());
    m_pages =
        tabsOf({{makeTransfersPage(), "&Wydruk/Eksport/Import"}, {m_numbering = makeNumberingPage(), "Nu&meracja"}});
    addControl({}, m_pages);
}

// --- The entry

QWidget *TBankAccountsF::makeAccountPage()
{
    auto *page = new QWidget;
    auto *grid = bareLayout<QGridLayout>(page);
    const auto add = [&](const EntryField &field, int row, int column, int span = 1) {
        QWidget *control = entryFields().make(field);
        QLabel *label = labelFor(field.label, control);
        grid->addWidget(label, row, column);
        grid->addWidget(control, row, column + 1, 1, span);
        return QList<QWidget *>{label, control};
    };
    add({"&Nazwa rachunku", "Nazwa"}, 0, 0);
    add({"&Bank", "Bank"}, 1, 0, 3);

    auto *number = new QHBoxLayout;
    grid->addLayout(number, 2, 1, 1, 3);
    QWidget *prefix = entryFields().make({"", "Prefix", "Prefiks kraju"});
    QWidget *account = entryFields().make({"", "Konto", "Pełny numer konta bankowego"});
    QWidget *checkDigits = checkDigitsField(Source, "Lk");
    prefix->setFixedWidth(checkDigits->maximumWidth());
    new NumberGoesOn(*prefix, *account);
    grid->addWidget(labelFor("&Konto", account), 2, 0);
    for (QWidget *part : {prefix, account, static_cast<QWidget *>(new QLabel("Lk")), checkDigits})
        number->addWidget(part);

    add({"Wa&luta", "Waluta"}, 3, 0);
    m_foreign = add({"&SWIFT", "Swift", "Kod SWIFT wybranego banku"}, 3, 2) << prefix;
    add({"N&r klienta", "Nr klienta", "Nr klienta, np. do logowania do programu typu \"home banking\""}, 4, 0);
    add({"NI&P-B", "NIP2Status"}, 4, 2);
    grid->addWidget(entryFields().make({"&Domyślny", "Domyślny"}), 5, 1);
    grid->addWidget(entryFields().make({"Ak&tywny", "Aktywny"}), 5, 3);

    offerBanks(*entryFields().control("Bank"));
    auto *currency = static_cast<QzDBLookupComboBox *>(entryFields().control("Waluta"));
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

    auto *exportSystem = new QGroupBox("Wybierz system bankowy");
    auto *system = new NamesCombo(Source, "@System", BankSystemNames());
    system->MayClear = false;
    (new QVBoxLayout(exportSystem))->addWidget(system);
    m_ways = new QStackedWidget; // the entry keeps its size
    m_ways->addWidget(accountPrint().buttons ? makePrintBox() : new QWidget);
    m_ways->addWidget(exportSystem);
    layout->addWidget(m_ways);

    auto *imports = new QHBoxLayout;
    layout->addLayout(imports);
    auto *import = new NamesCombo(Source, "@SystemImp", ImportSystemNames());
    imports->addWidget(labelFor("&Import płatności z ", import));
    imports->addWidget(import, 1);
    return page;
}

QWidget *TBankAccountsF::makePrintBox()
{
    auto *box = new QGroupBox("Wydruki");
    auto *rows = new QVBoxLayout(box);
    rows->addWidget(entryFields().make({"Parametry określone w Menu-Ustawienia-Przelewy", "@CommonPrintOps"}));
    m_printButtons = accountPrint().buttons([this](int kind) {
        EditWithRetry(*Table);
        accountPrint().edit(kind, BankAccPrintSection(), this);
    });
    QSizePolicy policy = m_printButtons->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // the entry keeps its size
    m_printButtons->setSizePolicy(policy);
    rows->addWidget(m_printButtons);
    return box;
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
    layout->addWidget(entryFields().block({{"&Układ", "Uklad", pattern},
                                           {"P&ierwszy", "Pierwszy", "Numer pierwszego raportu w programie"},
                                           {"Pozwól na luki w numeracji", "PozwolNaLuki"},
                                           {"W roku", "Wroku", "Rok rozpoczęcia pracy w programie"},
                                           {"W miesiącu", "Wmiesiacu", "Miesiąc rozpoczęcia pracy w programie"}},
                                          2, "Numer raportu bankowego (wyciągu)"));
    auto *printing = new QHBoxLayout;
    m_reportLayout = new QzDBComboBox(Source, "Makieta");
    m_reportLayout->setObjectName("Makieta");
    m_reportLayout->MayClear = false;
    printing->addWidget(labelFor("Maki&eta", m_reportLayout));
    printing->addWidget(m_reportLayout, 1);
    layout->addLayout(printing);
    layout->addStretch();
    return page;
}

void TBankAccountsF::followRow()
{
    const QzTable &account = *Table;
    m_ways->setCurrentIndex(account["@Wydruk"].asString() == "1");
    if (!m_printButtons)
        return;
    m_printButtons->setVisible(!account["@CommonPrintOps"].asBoolean());
    entryFields().control("@CommonPrintOps")->setEnabled(account.state() != DatasetState::Insert);
}

/// Settings of its own go with the last word that it has none.
void TBankAccountsF::tableMessage(QzTable &table, TableMessage message)
{
    ActiveRowsForm::tableMessage(table, message);
    if (&table == Table && message == TableMessage::AfterPost && accountPrint().forget
        && table["@CommonPrintOps"].asBoolean())
        accountPrint().forget(BankAccPrintSection());
}

// --- The firm

void TBankAccountsF::followFirm()
{
    ActiveRowsForm::followFirm();
    const QzTable &firm = DM().FirmT;
    const bool foreign = firm["Transakcje zagraniczne"].asBoolean();
    for (QWidget *part : m_foreign)
        part->setVisible(foreign);
    setControlReadOnly(*entryFields().control("Waluta"), !foreign || !firm["Waluty"].asBoolean());
    m_pages->setTabVisible(m_pages->indexOf(m_numbering), firm["KasaWlaczona"].asBoolean());
    const QStringList layouts = layoutChoices(bankReport);
    m_reportLayout->SetItems(layouts);
    showWithLabel(*m_reportLayout, !layouts.isEmpty());
}

// --- Commands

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
