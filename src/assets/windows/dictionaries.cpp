#include "assets/windows/dictionaries.h"

#include "banks/windows/banks.h"
#include "contractors/windows/kontrakt.h"
#include "core/typedrows.h"
#include "transfers/windows/textlibrary.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/lookupcombo.h"
#include "ui/windows/offerrows.h"
#include <QBoxLayout>
#include <QComboBox>
#include <QFormLayout>

TfrmGrupa::TfrmGrupa(QWidget *parent) : TLPRForm(parent)
{
    beDictionary(dataModule<TSrDM>().tblGrupy, "Grupa", "grupy-srodkow", "Nazwa");
    DefaultIndexName = "Nazwa grupy";
    LGrid->setColumns({{"Symbol", 100}, {"Nazwa", 260}});
    addFields({{"&Symbol", "Symbol"}, {"&Nazwa", "Nazwa"}});
}

TfrmLokalizacja::TfrmLokalizacja(QWidget *parent) : TLPRForm(parent)
{
    beDictionary(dataModule<TSrDM>().tblLokal, "Lokalizacja", "grupy-srodkow", "Nazwa");
    LGrid->setColumns({{"Symbol", 100}, {"Nazwa", 260}});
    addFields({{"&Symbol", "Symbol"}, {"&Nazwa", "Nazwa"}});
}

TfrmOsoby::TfrmOsoby(QWidget *parent) : TLPRForm(parent)
{
    beDictionary(dataModule<TSrDM>().tblOsoby, "Osoby", "grupy-srodkow", "Nazwisko i Imie");
    LGrid->setColumns({{"Nazwisko i Imie", 320}});
    addFields({{"&Nazwisko i imię", "Nazwisko i Imie"}});
}

TfrmMPK::TfrmMPK(QWidget *parent) : TLPRForm(parent)
{
    beDictionary(dataModule<TSrDM>().tblMPK, "MPK", "grupy-srodkow", "Nazwa");
    LGrid->setColumns({{"Nazwa", 260}, {"Kontrakt", 200}});
    addFields({{"&Nazwa", "Nazwa", "Miejsce powstawania kosztów"}, {"&Kontrakt", "Kontrakt"}});
    offerRows<TfrmKontrakt>(*entryFields().control("Kontrakt"));
}

// --- The classification

TfrmKST::TfrmKST(QWidget *parent)
    : TLPRForm(parent), m_group(new QComboBox), m_subgroup(new QComboBox),
      m_update(addLibraryButton(*this, "Pobierz aktualną listę KŚT z internetu", [](const LibrarySource &source) {
          updateKindLibrary(dataModule<TSrDM>().tblRKST, source);
      }))
{
    beDictionary(dataModule<TSrDM>().tblRKST, "KST", "kst", "Rodzaj");
    IndexLocked = true;
    ListWidth = 900;
    LGrid->setColumns({{"GPGR", 70}, {"Rodzaj", 560}, {"Stawka%", 80, "Stawka %"}});

    auto *row = new QWidget;
    auto *choice = bareLayout<QFormLayout>(row);
    choice->addRow("&Grupa", m_group);
    choice->addRow("&Podgrupa", m_subgroup);
    for (QComboBox *combo : {m_group, m_subgroup})
        combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    static_cast<QBoxLayout *>(ListPanel->layout())->insertWidget(0, row);
    connect(m_group, &QComboBox::activated, this, [this] {
        guarded([this] {
            fillSubgroups();
            narrow();
        });
    });
    connect(m_subgroup, &QComboBox::activated, this, [this] { guarded([this] { narrow(); }); });

    addControl({},
               entryFields().block({{"&Grupa", "@I_GRUPY"}, {"&Podgrupa", "@I_PODGRUPY"}, {"&Rodzaj", "@RODZAJ"}}, 3,
                                   "Symbol"));
    addFields({{"&Nazwa", "Rodzaj"},
               {"&Stawka %", "Stawka%"},
               {"Uwagi do stawki", "StawkaOpis", "", 2},
               {"PKWi&U", "PKWiUOpis", "", 2},
               {"Op&is", "Opis", "", 5}});
}

void TfrmKST::FormShow()
{
    if (m_group->count() == 0) {
        m_group->addItem("(wszystkie)", -1);
        for (const auto &[id, name] : rowsOf<int, QString>(R"(SELECT "@I","Grupa" FROM bin."GKST" ORDER BY "@I")"))
            m_group->addItem(QString::number(id) + " - " + name, id);
        fillSubgroups();
    }
    narrow();
    TLPRForm::FormShow();
}

void TfrmKST::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    addLibraryEntry(*this, *m_update);
}

void TfrmKST::fillSubgroups()
{
    m_subgroup->clear();
    m_subgroup->addItem("(wszystkie)", -1);
    const int group = m_group->currentData().toInt();
    for (const auto &[id, name] : rowsOf<int, QString>(
             R"(SELECT "@PODGRUPA","Podgrupa" FROM bin."PGKST" WHERE "@I_GRUPY"=?1 ORDER BY "@PODGRUPA")", {group}))
        m_subgroup->addItem(QString::number(group) + QString::number(id) + " - " + name, id);
    m_subgroup->setEnabled(m_subgroup->count() > 1);
}

void TfrmKST::narrow()
{
    QStringList parts;
    for (const auto &[combo, column] : {std::pair{m_group, "@I_GRUPY"}, std::pair{m_subgroup, "@I_PODGRUPY"}})
        if (const int digit = combo->currentData().toInt(); combo->currentIndex() > 0)
            parts << QString("[%1]=%2").arg(column).arg(digit);
    Table->PropertiesFilter = parts.join(" AND "); // ends with the window: assets look their kinds up here
    if (Table->active())
        RecomputeSums();
}

void offerLedgerEntries(QWidget &control, const std::function<AssetDocument()> &kind, bool forAssets)
{
    auto &entries = static_cast<QzDBLookupComboBox &>(control);
    entries.ListFields = QStringList{"Nr dowodu", "Data wpisu", "Kontrahent", "Kwota brutto"};
    entries.Kartoteka = false;
    entries.OnDropDown = [kind, forAssets] { dataModule<TSrDM>().ReopenLedgerEntryQuery(kind(), forAssets); };
}

void offerReasons(TLPRForm &window, const char *field)
{
    addDotsButton(*window.entryFields().control(field), "Wybór z biblioteki tekstów",
                  [&window, field = QString(field)] {
                      ChooseTextFromLibrary(*window.Table, field, {.category = 27, .title = "Przyczyny"});
                  });
}
