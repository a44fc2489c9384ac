#include "data/windows/groups.h"

#include "data/rdm.h"
#include "ui/dbcontrols.h"
#include "ui/guarded.h"
#include <QFormLayout>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

namespace {

struct Right {
    const char *field;
    const char *text;
    const char *hint = "";
};

DBCheckBox *checkBox(DataSource &source, const Right &right)
{
    auto *box = new DBCheckBox(source, right.field, right.text);
    box->setObjectName(right.field);
    box->setToolTip(right.hint);
    return box;
}

/// The check boxes in as many columns.
QWidget *page(DataSource &source, const QList<Right> &rights, int columns)
{
    auto *page = new QWidget;
    auto *layout = new QGridLayout(page);
    const int rows = (int(rights.size()) + columns - 1) / columns;
    for (int i = 0; i < rights.size(); ++i)
        layout->addWidget(checkBox(source, rights[i]), i % rows, i / rows);
    layout->setRowStretch(rows, 1);
    return page;
}

} // namespace

// --- Groups

TfrmGrpRights::TfrmGrpRights(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmGrpRights");
    setWindowTitle("GRUPY UŻYTKOWNIKÓW");
    HelpTopic = "304";
    Table = &dataModule<TRDM>().RightsT;
    IniSection = "Grupy użytkowników";
    IniKind = 2;
    NeedsFirm = false;
    DefaultSearchField = "NAZWA";
    LGrid->setColumns({{"NAZWA", 260}});

    AddEntry("Na&zwa:", new QzDBEdit(Source, "NAZWA"));
    AddEntry("", makeKind());
    makeTabs();
    auto *row = new QHBoxLayout;
    row->addWidget(commandButton("Zaa&wansowane", [this] { openTableRights(); }));
    row->addStretch();
    auto *line = new QWidget;
    row->setContentsMargins({});
    line->setLayout(row);
    AddEntry("", line);
}

QWidget *TfrmGrpRights::makeKind()
{
    auto *kind = new QGroupBox("Rodzaj praw");
    auto *layout = new QGridLayout(kind);
    layout->addWidget(new DBRadioGroup(Source, "PRZELEWY", "Dostęp do danych",
                                       {"Korygowanie", "Wprowadzanie", "Przeglądanie", "Brak praw"}, Qt::Horizontal),
                      0, 0, 1, 2);
    layout->addWidget(checkBox(Source, {"NAD", "&Nadzór"}), 1, 0);
    auto *set = commandButton("&Ustaw prawa dostępu", [] { dataModule<TRDM>().SetAccessRights(); });
    set->setToolTip("Ustaw odpowiednie prawa na zakładkach poniżej");
    layout->addWidget(set, 1, 1, Qt::AlignRight);
    return kind;
}

void TfrmGrpRights::makeTabs()
{
    m_tabs = new QTabWidget;
    m_tabs->addTab(page(Source,
                        {{"GO_PZ", "Przelewy"},
                         {"GO_KO", "Kontrahenci"},
                         {"GO_FI", "Firmy"},
                         {"GO_SAM", "Pojazdy"},
                         {"GO_KS", "Księga"},
                         {"GO_ST", "Środki trwałe"},
                         {"GO_WYP", "Wyposażenie"},
                         {"GO_DW", "Dowody wewn."},
                         {"GO_OWN", "Właściciele"},
                         {"GO_KAS", "Kasa/bank"},
                         {"GO_WINDYK", "Windykacja"}},
                        3),
                   "Główne okna");
    m_tabs->addTab(
        page(Source,
             {{"NA_PS", "Parametry systemu"},
              {"NA_AR", "Archiwizacja"},
              {"NA_EI", "Eksport/import"},
              {"NA_NA", "Narzędzia"},
              {"NA_GU", "Grupy użytkowników"},
              {"Zamykanie", "Zamykanie", "Możliwość określania dat zamknięcia i zamykania deklaracji VAT/PIT"},
              {"Otwieranie", "Otwieranie",
               "Możliwość usuwania lub cofania daty zamknięcia oraz otwierania deklaracji VAT/PIT"}},
             2),
        "Nadzór");
    auto *others = new QWidget;
    auto *layout = new QHBoxLayout(others);
    const auto addGroup = [&](const char *title, const QList<Right> &rights) {
        auto *group = new QGroupBox(title);
        auto *boxes = new QVBoxLayout(group);
        for (const Right &right : rights)
            boxes->addWidget(checkBox(Source, right));
        boxes->addStretch();
        layout->addWidget(group);
    };
    addGroup("Kontrahenci", {{"KO_WINDYK", "Windykacja"}, {"KO_ROZRACH", "Rozrachunki"}});
    addGroup("Księga", {{"KS_WINDYK", "Windykacja"}});
    addGroup("Kasa/Bank",
             {{"KAS_ModyfZamk", "Modyfik. zamkn.",
               "Umożliwia modyfikacje zamkniętych raportów bez konieczności ich otwierania"}});
    m_tabs->addTab(others, "Inne");
    AddEntry("", m_tabs);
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

    auto *name = new QzDBEdit(Source, "TABLENAME");
    name->setEnabled(false);
    AddEntry("Tabela:", name);
    for (const Right &right :
         {Right{"F6", "&Poprawianie rekordów"}, {"F7", "&Wprowadzanie rekordów"}, {"F8", "&Usuwanie rekordów"}})
        AddEntry("", checkBox(Source, right));
    m_others[0] = checkBox(Source, {"F6A", "Poprawianie &cudzych rekordów"});
    m_others[1] = checkBox(Source, {"F8A", "Usuwanie cu&dzych rekordów"});
    for (QWidget *box : m_others)
        AddEntry("", box);
    AddEntry("",
             new DBRadioGroup(Source, "F", "Przeglądanie", {"Pełne prawa", "Ograniczone filtrem", "Brak praw"},
                              Qt::Horizontal));
    m_filter = new QWidget;
    auto *row = new QHBoxLayout(m_filter);
    row->setContentsMargins({});
    auto *filter = new QzDBEdit(Source, "FILTR");
    auto *label = new QLabel("&Filtr przeglądania");
    label->setBuddy(filter);
    row->addWidget(label);
    row->addWidget(filter, 1);
    AddEntry("", m_filter);
}

void TfrmRights::FollowRow()
{
    m_others[0]->setEnabled((*Table)["F6"].asBoolean());
    m_others[1]->setEnabled((*Table)["F8"].asBoolean());
    m_filter->setVisible((*Table)["F"].asInteger() == 1);
}
