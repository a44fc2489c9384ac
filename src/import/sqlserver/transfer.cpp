#include "import/sqlserver/transfer.h"

#include "assets/srdm.h"
#include "base/polish.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "engine/catalogue.h"
#include "import/sqlserver/refusedrow.h"
#include "ledger/dtmksiega.h"
#include "vehicles/records.h"
#include <QScopedValueRollback>
#include <QSet>

/// One kind of rows: a SELECT, and the table that gets them.
struct Transfer::Step {
    bool Kinds::*wanted;
    QzTable &(*target)();
    const char *caption; ///< of the progress
    const char *message;
    const char *counted;
    /// The column by which rows are known that are there already, and that of the other program.
    std::pair<const char *, const char *> identity;
    const char *id; ///< the other program's number: of several rows with one the first counts; "" where there is none
    const char *sql;
    QList<std::pair<const char *, const char *>> columns; ///< in the order in which they are typed
    void (*complete)(QzTable &row, const VendorRow &source) = nullptr;
};

/// Assets are called by their number, those without one by their name.
static void completeShortName(QzTable &row)
{
    if (row["Skrot"].asString().trimmed().isEmpty())
        row["Skrot"] = row["Nazwa"].asString().left(row["Skrot"].size());
}

const QList<Transfer::Step> &Transfer::steps()
{
    static const QList<Step> all{
        {.wanted = &Kinds::assets,
         .target = []() -> QzTable & { return dataModule<TSrDM>().tblST; },
         .caption = "Przenoszenie środków trwałych",
         .message = "Środki trwałe",
         .counted = "Liczba przeniesionych środków trwałych: ",
         .identity = {"Nr ewidencyjny", "st_NrInw"},
         .id = "st_Id",
         .sql = "SELECT A.[st_Id], A.[st_NrInw], A.[st_Nazwa], A.[st_Typ], A.[st_Charakterystyka], "
                "A.[st_DaneTechniczne], A.[st_NrAnalityka] , G.[sto_Data], G.[sto_Wartosc] FROM st_SrodekTrwaly A "
                "JOIN st_Operacja G ON G.[sto_IdSrodka]=A.[st_Id] WHERE G.[sto_TypOper]=1 ORDER BY A.[st_Id]",
         .columns = {{"Rodzaj", "st_Typ"},
                     {"Nazwa", "st_Nazwa"},
                     {"Skrot", "st_NrInw"},
                     {"Data przyjecia", "sto_Data"},
                     {"Wartosc poczatkowa", "sto_Wartosc"},
                     {"Charakterystyka", "st_Charakterystyka"},
                     {"Dane_fabryczne", "st_DaneTechniczne"},
                     {"Nr ewidencyjny", "st_NrInw"}},
         .complete = [](QzTable &row, const VendorRow &) { completeShortName(row); }},
        {.wanted = &Kinds::equipment,
         .target = []() -> QzTable & { return dataModule<TSrDM>().tblWYP; },
         .caption = "Przenoszenie wyposażenia",
         .message = "Wyposażenie",
         .counted = "Liczba przeniesionego wyposażenia: ",
         .identity = {"Nr ewidencyjny", "wps_NrInw"},
         .id = "wps_Id",
         .sql = "SELECT A.[wps_Id], A.[wps_NrInw], A.[wps_Nazwa], A.[wps_DataNabycia], A.[wps_DataLikwidacji], "
                "A.[wps_Przyczyna], A.[wps_Wartosc] FROM st_Wyposazenie A ORDER BY A.[wps_Id]",
         .columns = {{"Nazwa", "wps_Nazwa"},
                     {"Skrot", "wps_NrInw"},
                     {"Data przyjecia", "wps_DataNabycia"},
                     {"Wartosc przyjecia", "wps_Wartosc"},
                     {"Nr ewidencyjny", "wps_NrInw"}},
         .complete =
             [](QzTable &row, const VendorRow &source) {
                 completeShortName(row);
                 if (source.isEmpty("wps_DataLikwidacji"))
                     return;
                 row["Data likwidacji"].setValue(source.value("wps_DataLikwidacji"));
                 row["Przyczyny"].setValue(source.value("wps_Przyczyna"));
             }},
        {.wanted = &Kinds::events,
         .target = []() -> QzTable & { return dataModule<TdtmKsiega>().tblZdarzenie; },
         .caption = "Przenoszenie zdarzeń",
         .message = "Zdarzenia gospodarcze",
         .counted = "Liczba przeniesionych zdarzeń gospodarczych: ",
         .identity = {"Zdarzenie", "sop_Opis"},
         .id = "",
         .sql = "SELECT A.[sop_Opis] FROM sl_Opis A",
         .columns = {{"Zdarzenie", "sop_Opis"}}},
        {.wanted = &Kinds::vehicles,
         .target = []() -> QzTable & { return dataModule<VehicleRecords>().tblSam; },
         .caption = "Przenoszenie pojazdów",
         .message = "Pojazdy",
         .counted = "Liczba przeniesionych pojazdów: ",
         .identity = {"Nr rej", "poj_NrRej"},
         .id = "poj_Id",
         .sql = "SELECT A.[poj_Id], A.[poj_NrRej], A.[poj_Marka], A.[poj_Wlasciciel], A.[poj_Typ] FROM poj_Pojazd A "
                "ORDER BY A.[poj_Id]",
         .columns = {{"Nr rej", "poj_NrRej"},
                     {"Marka", "poj_Marka"},
                     {"Skrot nazwy", "poj_NrRej"},
                     {"Wlasciciel", "poj_Wlasciciel"}},
         .complete = [](QzTable &row, const VendorRow &source) { row["Pojemnosc"] = 1 - source.number("poj_Typ"); }},
    };
    return all;
}

void Transfer::count(const QString &text, int number)
{
    m_summary += "\r\n" + text + QString::number(number) + '.';
}

/// Texts that mean the same row, without regard to case.
static QSet<QString> knownTexts(const QzTable &table, const QString &column)
{
    QSet<QString> texts;
    for (const QVariantList &row : database().select("SELECT " + quotedName(column) + " FROM " + table.sqlName()))
        texts << PolishUpperCase(row[0].toString());
    return texts;
}

void Transfer::take(const Step &step)
{
    QzTable &target = step.target();
    target.EnsureOpen();
    const QList<VendorRow> rows = m_source(step.sql);
    const auto &[column, sameAs] = step.identity;
    const int width = target[column].size();
    QSet<QString> known = knownTexts(target, column);
    QSet<int> seen;
    int taken = 0;

    const FilteredMeanwhile unfiltered(target, {});
    const QScopedValueRollback unasked(target.BeforePostConfirmation, false);
    Progress progress(10, int(rows.size()), step.caption, step.message, Progress::NoBreak);
    Transaction together(database(), target.databaseName());
    const RefusedRowDropped dropped(target);
    for (const VendorRow &row : rows) {
        const QString text = row.text(sameAs);
        progress.step(text);
        const QString identity = PolishUpperCase(text.left(width));
        const bool hasId = *step.id != '\0';
        if (hasId && seen.contains(row.number(step.id)))
            continue;
        if (known.contains(identity) && !identity.isEmpty())
            continue;
        if (hasId)
            seen << row.number(step.id);
        else
            known << identity;
        target.append();
        for (const auto &[to, from] : step.columns)
            target[to].setValue(row.value(from));
        if (step.complete)
            step.complete(target, row);
        PostWithFieldCheck(target);
        ++taken;
    }
    together.commit();
    count(step.counted, taken);
}

void Transfer::run()
{
    const QScopedValueRollback quiet(dataModule<TSrDM>().ImportMode, true);
    const WarningsTogether warnings;
    takeContractors();
    for (const Step &step : steps())
        if (kinds.*step.wanted)
            take(step);
    // Last, as they outlive a firm that is taken back; but told first.
    const QString others = std::exchange(m_summary, {});
    takeOwners();
    m_summary += others;
}
