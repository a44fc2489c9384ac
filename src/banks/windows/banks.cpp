#include "banks/windows/banks.h"

#include "banks/banks.h"
#include "network/windows/onlineservice.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/lookupcombo.h"
#include "ui/files/exporttextdialog.h"
#include "ui/windows/registry.h"
#include "ui/windows/windowmenus.h"
#include <QFormLayout>
#include <QLabel>
#include <QMenu>
#include <QTabWidget>

QAction *addLibraryButton(TLForm &window, const QString &text, void (*update)(const LibrarySource &))
{
    const auto click = [&window, update] {
        const QString folder = "https://" + serviceHost() + "/Service/Biblioteki/";
        window.Table->finishEdit();
        window.Table->checkInsert(); // the rights
        update([&](const QString &file) { return DownloadFile(folder + file); });
        window.RecomputeSums(); // the buttons of a list that was empty
    };
    return window.addButton({.icon = "download", .hint = text, .click = click, .always = true, .onEntry = false});
}

void addLibraryEntry(TLForm &window, QAction &button)
{
    addFirstEntry(*window.GridPopupMenu, button.text(), [&button] {
        button.trigger();
    })->setEnabled(button.isEnabled() && !window.Table->isEditing());
}

// --- Banks

TBankF::TBankF(QWidget *parent)
    : TLForm(parent), m_update(addLibraryButton(*this, "Pobierz aktualną listę banków z internetu", updateBankLibrary))
{
    beDictionary(DM().BankT, "Bank", "402", "Nazwa");
    setObjectName("BankF");
    dataModule<TdtmBanks>(); // its rules
    LGrid->setColumns({{"Nazwa", 380}, {"Nr banku", 130}});
}

void TBankF::GridPopupMenuPopup()
{
    TLForm::GridPopupMenuPopup();
    addLibraryEntry(*this, *m_update);
    addMultiCashExport(*this, TExportTxtF::Banks);
}

void offerBanks(QWidget &lookup)
{
    auto &combo = dynamic_cast<QzDBLookupComboBox &>(lookup);
    combo.ListFields = {"Nazwa", "Nr banku"};
    combo.ListOrder = "Nazwa banku";
    combo.OnKartotekaClick = pickIn<TBankF>;
}

// --- Tax offices

TUrzSkarbF::TUrzSkarbF(QWidget *parent)
    : TLPRForm(parent),
      m_update(addLibraryButton(*this, "Pobierz aktualną listę urzędów z internetu", updateTaxOfficeLibrary)),
      m_pages(new QTabWidget)
{
    beDictionary(DM().UrzSkarbT, "UrzSkarb", "401", "Nazwa");
    setObjectName("UrzSkarbF");
    dataModule<TdtmBanks>(); // its rules
    IniKind = 2;
    LGrid->setColumns({{"Nazwa", 420}});

    addFields({{"&Nazwa", "Nazwa", "Nazwa pod jakim urząd będzie figurował w bibliotece np. W-w Stare Miasto"}});
    addControl({}, m_pages);
    m_pages->tabBar()->setFocusPolicy(Qt::NoFocus);
    m_pages->addTab(makeAddressPage(), "Adr&es");
    m_pages->addTab(makePhonesPage(), "&Telefony");
    m_pages->addTab(makeAccountsPage(), "&Rachunki bankowe");
    connect(m_pages, &QTabWidget::currentChanged, this,
            [this] { FocusControlOrFirst(Focus::Set, *m_pages->currentWidget()); });
    FirstEntryControl = entryFields().control("Nazwa 1");
}

QWidget *TUrzSkarbF::makeAddressPage()
{
    const char *printed = "Nazwa i adres drukowane na przelewach wystawianych dla tego urzędu";
    auto *page = new QWidget;
    auto *rows = new QFormLayout(page);
    rows->addRow("&Pełna nazwa i adres", entryFields().make({"", "Nazwa 1", printed}));
    rows->addRow("", entryFields().make({"", "Nazwa 2", printed}));
    rows->addRow("&Kod urzędu", entryFields().make({"", "Kod", "Kod urzędu, wykorzystywany w e-deklaracjach"}));
    entryFields().control("Nazwa 1")->setMinimumWidth(385);
    entryFields().control("Kod")->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    return page;
}

QWidget *TUrzSkarbF::makePhonesPage()
{
    auto *page = new QWidget;
    auto *rows = new QFormLayout(page);
    rows->addRow("&Kierunkowy", entryFields().make({"", "Kierunkowy"}));
    entryFields().control("Kierunkowy")->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    const char *lines = "Shift+Enter - nowy wiersz";
    rows->addRow(entryFields().block({{"&Centrala", "Centrala", lines, 4},
                                      {"&wew.", "Wew.", lines, 4},
                                      {"&Bezpośredni", "Bezpośredni", lines, 4},
                                      {"&Fax", "Fax", lines, 4}},
                                     2));
    return page;
}

QWidget *TUrzSkarbF::makeAccountsPage()
{
    auto *page = new QWidget;
    auto *rows = new QFormLayout(page);
    rows->addRow("Bank prowadzący rachunki", shownField(Source, "Bank"));
    auto *numbers = new QGroupBox("Numer rachunku");
    auto *grid = new QGridLayout(numbers);
    const EntryField accounts[]{
        {"&CIT", "CIT", "Rachunek do wpłat podatku dochodowego od osób prawnych"},
        {"&VAT", "VAT", "Rachunek do wpłat podatku od towarów i usług, podatku akcyzowego i podatku od gier"},
        {"&PIT", "PIT", "Rachunek do wpłat podatku dochodowego od osób fizycznych"},
        {"&INNE", "INNE", "Rachunek do wpłat pozostałych podatków i niepodatkowych należności budżetowych"}};
    for (int row = 0; const EntryField &account : accounts) {
        auto *label = new QLabel(account.label);
        label->setBuddy(entryFields().make(account));
        grid->addWidget(label, row, 0);
        grid->addWidget(label->buddy(), row, 1);
        grid->addWidget(new QLabel("Lk"), row, 2);
        grid->addWidget(checkDigitsField(Source, QString("Lk") + account.field), row++, 3);
    }
    rows->addRow(numbers);
    rows->addRow(
        new DBRadioGroup(Source, "Domyślny", "&Domyślny rachunek", (*Table)["Domyślny"].codedValues, Qt::Horizontal));
    return page;
}

void TUrzSkarbF::FormShow()
{
    m_pages->setCurrentIndex(0);
    TLPRForm::FormShow();
}

void TUrzSkarbF::BeforeInsert()
{
    m_pages->setCurrentIndex(0);
}

void TUrzSkarbF::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    addLibraryEntry(*this, *m_update);
    if (QMenu *exports = exportMenuOf(*GridPopupMenu))
        exports->menuAction()->setVisible(false);
}

void offerTaxOffices(QWidget &lookup)
{
    auto &combo = dynamic_cast<QzDBLookupComboBox &>(lookup);
    combo.OnDropDown = [] { DM().UrzSkarbT.setIndexName("Nazwa urzędu skarbowego"); };
    combo.OnKartotekaClick = pickIn<TUrzSkarbF>;
}
