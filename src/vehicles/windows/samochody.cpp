#include "vehicles/windows/samochody.h"

#include "core/session.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "vehicles/windows/dictionaries.h"
#include "vehicles/windows/kosztyprzeb.h"
#include <QKeyEvent>
#include <QMenu>

template <class Window> static std::unique_ptr<VehicleRecordWindow> made()
{
    return std::make_unique<Window>();
}

TfrmSamochody::TfrmSamochody(QWidget *parent)
    : TLPRForm(parent), m_records{{{"Przejazdy", "Ewidencja przejazdów", "routeplanning", Qt::Key_P, false,
                                    made<TfrmPrzejazdy>},
                                   {"Faktury", "Faktury związane z użytkowaniem pojazdu", "view-financial-list",
                                    Qt::Key_F, true, made<TfrmFaktSam>},
                                   {"Koszty", "Zestawienie kosztów", "view-financial-category-expense", Qt::Key_K, true,
                                    made<TfrmKosztyPrzeb>}}}
{
    setObjectName("frmSamochody");
    setWindowTitle("POJAZDY");
    HelpTopic = "901";
    Table = &dataModule<VehicleRecords>().tblSam;
    IniSection = "Samochody";
    DocumentWindowCode = "POJ";
    StatementsOffered = true;
    ListWidth = 780;
    LGrid->setColumns({{"Nr rej", 90}, {"Marka", 140}, {"Skrot nazwy", 170}, {"Data Od", 90}, {"Data Do", 90}});
    for (Records &records : m_records)
        records.button = AddButton({.icon = records.icon,
                                    .hint = QString(records.hint) + " (Ctrl+Shift+" + QChar(records.key) + ')',
                                    .click = [this, &records] { toggle(records); }});

    AddFields({{"Nr r&ej.:", "Nr rej", "Numer rejestracyjny"}, {"&Marka:", "Marka"}});
    AddEntry("Po&jemność:",
             beside(Fields().make({"", "Pojemnosc"}), Fields().make({"", "PojemnoscTxt", "Dokładna pojemność w cm3"})));
    AddFields({{"&Skrót nazwy:", "Skrot nazwy"}, {"&Właściciel:", "Wlasciciel"}, {"&Użytkownik:", "UzytBibl"}});
    AddEntry({}, Fields().block({{"&Od:", "Data Od"}, {"&Do:", "Data Do"}}, 2, "Okres użytkowania"));
    AddEntry({},
             Fields().block({{"&Koszty", "Prywatny",
                              "Zaznacz, jeśli ewidencja ma służyć do obliczenia kosztów przejazdów pojazdem "
                              "prywatnym do celów służbowych."},
                             {"&Vat", "Vat100Procent",
                              "Zaznacz, jeśli ewidencja ma służyć do udowodnienia prawa do odliczania 100% VAT."}},
                            2, "Rozliczenia"));
    offerVehicleUsers(*Fields().control("UzytBibl"));
}

// --- The windows of its records

void TfrmSamochody::toggle(Records &records)
{
    if (records.isOpen() && m_lastLeft == &records)
        records.window->close();
    else
        open(records);
}

void TfrmSamochody::open(Records &records)
{
    if (records.ofCosts && !(*Table)["Prywatny"].asBoolean())
        throw Error("Ewidencja faktur i kosztów dostępna jest tylko dla pojazdów, dla których prowadzone są "
                    "rozliczenia kosztów.");
    if (!records.window) {
        records.window = records.make();
        records.window->vehicleKeys = [this](const QKeyEvent &key) { return recordKey(key); };
        records.window->onLeft = [this, &records] { m_lastLeft = &records; };
        records.window->onClosed = [&records] { records.button->setChecked(false); };
    }
    records.window->show();
    records.window->raise();
    records.window->activateWindow();
    records.button->setCheckable(true); // held down while it is open
    records.button->setChecked(records.isOpen());
}

/// False when one refused: a row that can't be stored keeps it open.
bool TfrmSamochody::closeRecords()
{
    return std::ranges::all_of(m_records,
                               [](const Records &records) { return !records.isOpen() || records.window->close(); });
}

bool TfrmSamochody::FormCloseQuery()
{
    return closeRecords() && TLPRForm::FormCloseQuery();
}

void TfrmSamochody::FollowRow()
{
    TLPRForm::FollowRow();
    for (const Records &records : m_records)
        if (records.isOpen())
            records.window->FollowVehicle();
}

void TfrmSamochody::FormDeactivate()
{
    TLPRForm::FormDeactivate();
    m_lastLeft = nullptr;
}

// --- Commands

/// The keys of the vehicles and their records, in all of their windows.
bool TfrmSamochody::recordKey(const QKeyEvent &key)
{
    if (!isVisible() || !Table->active() || Table->isEmpty() || !key.modifiers().testFlag(Qt::ControlModifier))
        return false;
    if (key.key() == Qt::Key_G) {
        raise();
        activateWindow();
        return true;
    }
    if (!key.modifiers().testFlag(Qt::ShiftModifier))
        return false;
    const bool all = key.key() == Qt::Key_W;
    bool done = all;
    for (Records &records : m_records)
        if ((all || key.key() == records.key) && (!records.ofCosts || (*Table)["Prywatny"].asBoolean())) {
            open(records);
            done = true;
        }
    return done;
}

bool TfrmSamochody::FormKeyDown(QKeyEvent &key)
{
    return recordKey(key) || TLPRForm::FormKeyDown(key);
}

void TfrmSamochody::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    GridPopupMenu->addSeparator();
    for (Records &records : m_records)
        addEntry(*GridPopupMenu, QString(records.caption) + "\tCtrl+Shift+" + QChar(records.key), [this, &records] {
            open(records);
        })->setEnabled(!Table->isEmpty() && !Table->isEditing());
}

/// The records of a vehicle that is still being typed have no place to be.
void TfrmSamochody::tableMessage(QzTable &table, TableMessage message)
{
    TLPRForm::tableMessage(table, message);
    if (&table != Table || !isVisible())
        return;
    if (message == TableMessage::BeforeInsert) {
        m_closed.clear();
        for (Records &records : m_records)
            if (records.isOpen())
                m_closed.push_back(&records);
        if (!closeRecords())
            table.Veto();
    } else if (message == TableMessage::AfterCancel || message == TableMessage::AfterPost) {
        for (Records *records : std::exchange(m_closed, {}))
            if (!table.isEmpty() && (!records->ofCosts || table["Prywatny"].asBoolean()))
                open(*records);
    } else if (message == TableMessage::AfterDelete && table.isEmpty())
        closeRecords();
}
