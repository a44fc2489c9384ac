/*
 * Guards the records of a vehicle and keeps its monthly costs in step with them. The constructor
 * hangs handlers on the tables of trips, invoices and costs. A write or deletion is first tested
 * against the closed period and notes the months it touches; once the row has changed, those
 * months are summed anew from their rows and the year is settled from the first that differs. A
 * cost typed by the user goes another way: it changes its own month and the one after.
 */
#include "vehicles/records.h"

#include "base/formats.h"
#include "base/yearmonth.h"
#include "core/detailrows.h"
#include "core/fieldhelpers.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "data/dm.h"
#include "internal/ksdm.h"

VehicleRecords::VehicleRecords() : DataModule("dtmPojazdy")
{
    for (QzTable *rows : {&tblPrzej, &tblFaktSam, &tblKosztPrzeb})
        tblSam.ownDetails(*rows, "@ISamochodu");
    bindVehicles();
    bindDictionaries();
    for (QzTable *rows : {&tblPrzej, &tblFaktSam})
        bindRecords(*rows);
    bindTrips();
    bindInvoices();
    bindCosts();
}

/// Numbers and costs follow from all rows together.
static void showWhatFollowed(std::initializer_list<QzTable *> tables)
{
    for (QzTable *table : tables)
        table->showWritten();
}

// --- The closed period

QDate VehicleRecords::VehicleClosedDate(int year) const
{
    // Without a booked month the query gives NULL, which reads as 0 and leaves the booked date
    // null.
    const int month = database()
                          .value(R"(SELECT max("Miesiac") FROM firm."KOSPRZEB"
                                    WHERE "@ISamochodu"=?1 AND "Rok"=?2 AND "@IDowodu">0)",
                                 {tblSam["@I"].value(), year})
                          .toInt();
    const QDate booked = month > 0 ? TRokMiesiac{year, month}.LastDayDate() : QDate();
    // The later date wins: with March booked and the books closed to the end of January, it is the
    // 31st of March. If there is neither, the answer is null, which callers take as nothing
    // closed.
    return booked.isNull() ? GeneralCloseDate() : std::max(booked, GeneralCloseDate());
}

void VehicleRecords::CheckVehicleClosedPeriod(RowOperation operation, QDate date) const
{
    const QDate closed = VehicleClosedDate(date.year());
    if (closed.isNull() || date > closed)
        return;
    // Indexed by the value of RowOperation, so the order must follow that enum.
    static const char *const verbs[]{"usunąć", "zatwierdzić", "poprawić", "wkleić"};
    // The general closing date is asked first, for then the vehicle's documents aren't the reason
    // to name.
    const QString reason = date <= GeneralCloseDate() ? "."
        : DM().IsFullAccounting() ? " ze względu na zaksięgowane dowody PK z kosztami użytkowania pojazdu."
                                  : " ze względu na zaksięgowane dowody wewnętrzne z kosztami użytkowania pojazdu.";
    throw Error(QString("Nie możesz ") + verbs[int(operation)] + " tej pozycji.\rOkres do daty " + formatDate(closed)
                + " (włącznie) jest zamknięty" + reason);
}

QDate VehicleRecords::endOfUse() const
{
    if (!tblSam["Data Do"].isNull())
        return tblSam["Data Do"].asDate();
    const QDate begin = WorkingPeriodBegin().isNull() ? WorkingDate() : WorkingPeriodBegin();
    return QDate(begin.year() + 10, 12, 31); // a later one is mistyped
}

void VehicleRecords::checkUsePeriod(QDate date) const
{
    const QDate from = tblSam["Data Od"].asDate(), to = tblSam["Data Do"].asDate();
    // The error shows "..." for a missing end, not the limit that stands in for it.
    if (!DateInRange(date, from, endOfUse()))
        throw Error("Data wpisu nie należy do okresu użytkowania samochodu (od " + formatDate(from) + " do "
                    + (to.isNull() ? "..." : formatDate(to)) + ")");
}

// --- Invoices

void VehicleRecords::bindInvoices()
{
    tblFaktSam["Kwota"].onChange += [](Field &amount) {
        if (amount.asCurrency() != amount.asCurrency().rounded())
            amount = amount.asCurrency().rounded();
    };
    tblFaktSam.on.beforePost += [this] { checkInvoice(); };
}

void VehicleRecords::checkInvoice() const
{
    const QDate date = tblFaktSam["Data"].asDate();
    CheckVehicleClosedPeriod(RowOperation::Post, date);
    checkUsePeriod(date);
    // Comes after the two tests that throw, so nobody is asked about gaps in a row that will be
    // refused.
    askWithout(tblFaktSam,
               {{"Nr dowodu", !tblFaktSam["Dowod"].isNull()}, {"Kwota", !tblFaktSam["Kwota"].asCurrency().isZero()}});
}

// --- Costs by months

/// What trips and invoices have in common: closed months, and the costs that follow from them.
void VehicleRecords::bindRecords(QzTable &rows)
{
    // Dates are brought to the first of their month, so that a month occurs once in the set.
    const auto month = [](const QVariant &date) { return StartOfMonthDate(date.toDate()); };
    rows["Data"].onChange += [&rows](const Field &) {
        if (!rows.Silent())
            rows.NotifyWindow(VehicleMessage::DateTyped);
    };
    rows.on.beforeInsert += [this, &rows] { // its window lists the working period, and takes no other date
        if (rows.Window && WorkingPeriodEnd() > GeneralCloseDate())
            CheckVehicleClosedPeriod(RowOperation::Post, WorkingPeriodEnd());
    };
    rows.on.beforeEdit += [this, &rows] { CheckVehicleClosedPeriod(RowOperation::Edit, rows["Data"].asDate()); };
    rows.on.beforeDelete += [this, &rows] { CheckVehicleClosedPeriod(RowOperation::Delete, rows["Data"].asDate()); };
    rows.inside.beforeWrite += [this, &rows, month] {
        m_months.clear();
        // A date moved from March to April changes the sums of both months, so both are tested and
        // settled.
        for (const QVariant &date : {rows["Data"].value(), rows["Data"].oldValue()})
            if (!date.isNull()) {
                CheckVehicleClosedPeriod(RowOperation::Post, date.toDate()); // a colleague may have booked it meanwhile
                m_months << month(date);
            }
    };
    rows.inside.beforeDelete += [this, &rows, month] { m_months = {month(rows["Data"].value())}; };
    rows.inside.changed += [this, &rows] { settle(rows.ownerId(), m_months); };
    rows.on.afterPost += rows.on.afterDelete += [this, &rows] { showWhatFollowed({&rows, &tblKosztPrzeb}); };
}

namespace {

constexpr int months = 12;

using YearRows = std::array<Row, months>; ///< by month

// Rows of one month come sorted by "@I", so if there are two, the later one is kept. A month
// without a row stays an empty Row.
YearRows storedYear(const QVariant &vehicle, int year)
{
    YearRows rows;
    for (const Row &row :
         storedRows("KOSPRZEB", R"("@ISamochodu"=?1 AND "Rok"=?2 ORDER BY "Miesiac","@I")", {vehicle, year}))
        if (const int month = row["Miesiac"].asInteger(); month >= 1 && month <= months)
            rows[std::size_t(month - 1)] = row;
    return rows;
}

/// The same, after those that are missing were made.
YearRows wholeYear(int vehicle, int year)
{
    // The new "@I" is put in the row at hand, since these rows are later handed to storeMonth for
    // an update.
    YearRows rows = storedYear(vehicle, year);
    for (int month = 1; month <= months; ++month)
        if (Row &row = rows[std::size_t(month - 1)]; row["@I"].isNull())
            row.set("@I", insertRow("KOSPRZEB", {{"@ISamochodu", vehicle}, {"Rok", year}, {"Miesiac", month}}));
    return rows;
}

struct CostColumn {
    const char *column;
    Currency VehicleMonth::*amount;
};
// Reading and writing share this list, so an amount goes back to the column it came from.
constexpr CostColumn costColumns[]{{"Rachunki", &VehicleMonth::invoices}, {"RachunkiN", &VehicleMonth::invoicesSum},
                                   {"Przejazdy", &VehicleMonth::trips},   {"PrzejazdyN", &VehicleMonth::tripsSum},
                                   {"Koszty", &VehicleMonth::cost},       {"KosztyN", &VehicleMonth::costSum}};

VehicleYear amountsOf(const YearRows &rows)
{
    VehicleYear year;
    for (std::size_t month = 0; month < rows.size(); ++month)
        for (const auto &[column, amount] : costColumns)
            year[month].*amount = rows[month][column].asCurrency();
    return year;
}

/// Amounts of 0 are stored empty.
void storeMonth(const Row &row, const VehicleMonth &month)
{
    ColumnValues values;
    for (const auto &[column, amount] : costColumns)
        values.emplaceBack(column, (month.*amount).isZero() ? QVariant() : QVariant::fromValue(month.*amount));
    updateChanged("KOSPRZEB", row, values);
}

/// The sum of a vehicle's rows of one month.
Currency sumOfMonth(const QString &column, const QString &table, int vehicle, QDate first)
{
    // The names are pasted into the SQL and so come quoted from the caller. The date must be the
    // first of a month; no rows sum to NULL, which becomes 0.
    return Currency::fromDouble(database()
                                    .value("SELECT sum(" + column + ") FROM firm." + table
                                               + R"( WHERE "@ISamochodu"=?1 AND "Data" BETWEEN ?2 AND ?3)",
                                           {vehicle, first, EndOfMonthDate(first)})
                                    .toDouble());
}

} // namespace

VehicleYear VehicleRecords::yearOfCosts(int year) const
{
    // Just reads: months without a row count as 0 and aren't created, unlike in wholeYear.
    return amountsOf(storedYear(tblSam["@I"].value(), year));
}

/// The two sums of these months are added up anew from their rows, and what follows from them.
void VehicleRecords::settle(int vehicle, const QSet<QDate> &changed) const
{
    // Sums begin anew each January, so an invoice moved from December to January has two years
    // settled, each by itself.
    QMap<int, QList<QDate>> years;
    for (const QDate month : changed)
        years[month.year()] << month;
    for (auto [year, firstDays] : years.asKeyValueRange()) {
        const auto rows = wholeYear(vehicle, year);
        VehicleYear amounts = amountsOf(rows);
        // 13 stands for no change. If April and June both differ, it ends at 4, and one pass from
        // there covers June as well.
        int from = months + 1;
        for (const QDate first : firstDays) {
            VehicleMonth &month = amounts[std::size_t(first.month() - 1)];
            const VehicleMonth before = month;
            month.invoices = sumOfMonth(R"("Kwota")", R"("FAKTSAM")", vehicle, first);
            month.trips = sumOfMonth(R"("Wartosc")", R"("PRZEJ")", vehicle, first);
            if (month != before)
                from = std::min(from, first.month());
        }
        // An edit that leaves both sums alone, such as one of a remark, stops here; settling would
        // replace costs that the user chose.
        if (from > months)
            continue;
        settleFrom(amounts, from);
        for (std::size_t month = std::size_t(from - 1); month < amounts.size(); ++month)
            storeMonth(rows[month], amounts[month]);
    }
}

void VehicleRecords::bindCosts()
{
    tblKosztPrzeb.setIndexName("Samochod Rok Miesiac");
    tblKosztPrzeb["Miesiac"].onGetText = [](const Field &month, bool) { return MonthName(month.asInteger()); };
    tblKosztPrzeb.on.calcFields += [this] {
        const TRokMiesiac month{tblKosztPrzeb["Rok"].asInteger(), tblKosztPrzeb["Miesiac"].asInteger()};
        // Leaves a row without a proper year or month alone, as no last day can be told for it.
        if (month.rok <= 0 || month.miesiac < 1 || month.miesiac > months)
            return;
        tblKosztPrzeb["Okres"] = MonthName(month.miesiac) + ' ' + QString::number(month.rok);
        tblKosztPrzeb["@Data"] = month.LastDayDate().startOfDay();
    };
    tblKosztPrzeb.on.beforeEdit += tblKosztPrzeb.inside.beforeWrite +=
        [this] { CheckVehicleClosedPeriod(RowOperation::Edit, tblKosztPrzeb["@Data"].asDateTime().date()); };
    tblKosztPrzeb.inside.beforeWrite += [this] { costTyped(); };
    QzTable &documents = dataModule<TKsDM>().tblDowWew; // a month goes free with its document
    documents.on.afterPost += documents.on.afterDelete += [this] { showWhatFollowed({&tblKosztPrzeb}); };
}

/// The user chose another cost for the month: the next one makes up for it.
void VehicleRecords::costTyped()
{
    const Field &cost = tblKosztPrzeb["Koszty"];
    // Goes on for a typed cost alone: not for new rows, nor when just another column was edited.
    if (tblKosztPrzeb.state() != DatasetState::Edit || cost.value() == cost.oldValue())
        return;
    const auto month = std::size_t(tblKosztPrzeb["Miesiac"].asInteger() - 1);
    const auto rows = wholeYear(tblKosztPrzeb["@ISamochodu"].asInteger(), tblKosztPrzeb["Rok"].asInteger());
    VehicleYear year = amountsOf(rows);
    // The index counts from 0 and changeCost from 1: for March they are 2 and 3, and the row at 3
    // is April.
    changeCost(year, int(month + 1), cost.asCurrency().rounded());
    // This row is being written by the table itself, so it gets its values through the fields; the
    // next month goes straight to the database.
    setFieldOrNull(tblKosztPrzeb["Koszty"], year[month].cost);
    setFieldOrNull(tblKosztPrzeb["KosztyN"], year[month].costSum);
    if (month + 1 < rows.size())
        storeMonth(rows[month + 1], year[month + 1]);
}
