#include "users/windows/groups.h"

#include "core/sharedfiles.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "users/rdm.h"
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

// --- Groups

TfrmGrpRights::TfrmGrpRights(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmGrpRights");
    HelpTopic = "304";
    Table = &dataModule<TRDM>().RightsT;
    IniSection = "Grupy użytkowników";
    IniKind = 2;
    NeedsFirm = false;
    DefaultSearchField = "NAZWA";
    LGrid->setColumns({{"NAZWA", 260}});

    addControl("Na&zwa", new QzDBEdit(Source, "NAZWA"));
    addControl("", makeKind());
    makeTabs();
    auto *row = new QHBoxLayout;
    row->addWidget(commandButton("Zaa&wansowane", [this] { openTableRights(); }));
    row->addStretch();
    auto *line = new QWidget;
    row->setContentsMargins({});
    line->setLayout(row);
    addControl("", line);
}

QWidget *TfrmGrpRights::makeKind()
{
    auto *kind = new QGroupBox("Rodzaj praw");
    auto *layout = new QGridLayout(kind);
    layout->addWidget(new DBRadioGroup(Source, "PRZELEWY", "Dostęp do danych",
                                       {"Korygowanie", "Wprowadzanie", "Przeglądanie", "Brak praw"}, Qt::Horizontal),
                      0, 0, 1, 2);
    layout->addWidget(entryFields().make({"&Nadzór", "NAD"}), 1, 0);
    m_set = commandButton("&Ustaw prawa dostępu", [] { dataModule<TRDM>().SetAccessRights(); });
    m_set->setToolTip("Ustaw odpowiednie prawa na zakładkach poniżej");
    layout->addWidget(m_set, 1, 1, Qt::AlignRight);
    return kind;
}

void TfrmGrpRights::makeTabs()
{
    m_tabs = new QTabWidget;
    const auto addTab = [this](const char *title, const QList<QWidget *> &blocks) {
        auto *page = new QWidget;
        auto *layout = new QHBoxLayout(page);
        for (QWidget *block : blocks)
            layout->addWidget(block, 1, Qt::AlignTop);
        m_tabs->addTab(page, title);
    };
    addTab("Główne okna",
           {entryFields().block({{"Przelewy", "GO_PZ"},
                                 {"Kontrahenci", "GO_KO"},
                                 {"Firmy", "GO_FI"},
                                 {"Pojazdy", "GO_SAM"},
                                 {"Księga", "GO_KS"},
                                 {"Środki trwałe", "GO_ST"},
                                 {"Wyposażenie", "GO_WYP"},
                                 {"Dowody wewn.", "GO_DW"},
                                 {"Właściciele", "GO_OWN"},
                                 {"Kasa/bank", "GO_KAS"},
                                 {"Windykacja", "GO_WINDYK"}},
                                3)});
    addTab("Nadzór",
           {entryFields().block(
               {{"Parametry systemu", "NA_PS"},
                {"Archiwizacja", "NA_AR"},
                {"Eksport/import", "NA_EI"},
                {"Narzędzia", "NA_NA"},
                {"Grupy użytkowników", "NA_GU"},
                {"Zamykanie", "Zamykanie", "Możliwość określania dat zamknięcia i zamykania deklaracji VAT/PIT"},
                {"Otwieranie", "Otwieranie",
                 "Możliwość usuwania lub cofania daty zamknięcia oraz otwierania deklaracji VAT/PIT"}},
               2)});
    addTab("Inne",
           {entryFields().block({{"Windykacja", "KO_WINDYK"}, {"Rozrachunki", "KO_ROZRACH"}}, 1, "Kontrahenci"),
            entryFields().block({{"Windykacja", "KS_WINDYK"}}, 1, "Księga"),
            entryFields().block({{"Modyfik. zamkn.", "KAS_ModyfZamk",
                                  "Umożliwia modyfikacje zamkniętych raportów bez konieczności ich otwierania"}},
                                1, "Kasa/Bank")});
    addControl("", m_tabs);
}

void TfrmGrpRights::followRow()
{
    TLPRForm::followRow();
    m_set->setEnabled(Table->MayEdit);
}

void TfrmGrpRights::MainPageChange()
{
    m_tabs->setCurrentIndex(0);
    TLPRForm::MainPageChange();
}

void TfrmGrpRights::tableMessage(QzTable &table, TableMessage message)
{
    TLPRForm::tableMessage(table, message);
    if (message == TableMessage::BeforeInsert)
        m_tabs->setCurrentIndex(0);
}

void TfrmGrpRights::openTableRights()
{
    if (Table->isEditing()) // the rows of a new group are written with it
        PostWithFieldCheck(*Table);
    TfrmRights(this).ShowModalView();
}

// --- Rights on tables

TfrmRights::TfrmRights(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmRights");
    setWindowTitle("PRAWA DOSTĘPU");
    HelpTopic = "304";
    Table = &dataModule<TRDM>().TbRightsT;
    IniSection = "Prawa dostępu";
    IniKind = 2;
    NeedsFirm = false;
    CanInsert = CanDelete = false;
    DefaultSearchField = "TABLENAME";
    LGrid->setColumns({{"TABLENAME", 240},
                       {"F6", 80, "Poprawianie"},
                       {"F7", 90, "Wprowadzanie"},
                       {"F8", 70, "Usuwanie"},
                       {"F6A", 120, "Popraw. cudzych"},
                       {"F8A", 110, "Usuw. cudzych"},
                       {"FILTR", 200}});

    addFields({{"Tabela", "TABLENAME"},
               {"&Poprawianie rekordów", "F6"},
               {"&Wprowadzanie rekordów", "F7"},
               {"&Usuwanie rekordów", "F8"},
               {"Poprawianie &cudzych rekordów", "F6A"},
               {"Usuwanie cu&dzych rekordów", "F8A"}});
    entryFields().control("TABLENAME")->setEnabled(false);
    addControl("",
               new DBRadioGroup(Source, "F", "Przeglądanie", {"Pełne prawa", "Ograniczone filtrem", "Brak praw"},
                                Qt::Horizontal));
    m_filter = new QWidget;
    auto *row = bareLayout<QHBoxLayout>(m_filter);
    auto *filter = new QzDBEdit(Source, "FILTR");
    row->addWidget(labelFor("&Filtr przeglądania", filter));
    row->addWidget(filter, 1);
    addControl("", m_filter);
    auto *limits =
        new QLabel("Serwer pilnuje tylko tego, które firmy grupa widzi i czy może w nich cokolwiek zmieniać. "
                   "Pozostałych praw pilnuje program: kto ma hasło, może je obejść innymi narzędziami.");
    limits->setWordWrap(true);
    m_ofProgram = limits;
    addControl("", m_ofProgram);
}

void TfrmRights::followRow()
{
    entryFields().control("F6A")->setEnabled((*Table)["F6"].asBoolean());
    entryFields().control("F8A")->setEnabled((*Table)["F8"].asBoolean());
    m_filter->setVisible((*Table)["F"].asInteger() == 1);
    m_ofProgram->setVisible(isDatabaseOnServer());
}
