// Trips of a vehicle: their length from the odometer, their value from the legal rate, and their numbers.

#include "base/dates.h"
#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "data/mileage.h"
#include "data/parameters.h"
#include "vehicles/records.h"

// Works out a trip's fields from one another while it is typed, checks the row before it is stored
// and renumbers its months afterwards. `bindTrips` hangs this on the fields of `tblPrzej`, so that
// one assignment sets off others: the date brings the rate, rate and length the value, reading
// before and length the reading after, and two readings the length. The `completing` guard keeps
// the last two from chasing each other. `checkTrip` has the final word, and works out the value
// once more.
static const char otherLength[] = "Długość trasy nie zgadza się z różnicą stanów licznika";

void VehicleRecords::bindTrips()
{
    tblPrzej.on.newRecord += [this] { newTrip(); };
    // The rate comes first and doesn't depend on the readings; the reading before may then move to
    // where the vehicle stood on that day.
    tblPrzej["Data"].onChange += [this](Field &) {
        rateTyped();
        firstReadingFollows();
    };
    for (const char *factor : {"Stawka", "Dlugosc"})
        tblPrzej[factor].onChange += [this](Field &) { valueFollows(); };
    tblPrzej["Dlugosc"].onChange += [this](Field &) { readingFollows(); };
    tblPrzej["StanPo"].onChange += [this](Field &) { readingTyped(); };
    // A length that is already there stays as it is: the readings are only compared with it, and a
    // difference is noted at the field without refusing the row.
    tblPrzej["StanPrzed"].onChange += [this](const Field &before) {
        if (tblPrzej["Dlugosc"].asFloat() == 0) // the reading after the trip was typed first
            readingTyped();
        const bool doubtful = provesVat() && tblPrzej["StanPo"].asFloat() > 0 && contradictsReadings();
        showFieldNote(before, doubtful ? otherLength : "");
    };
    tblPrzej.on.beforePost += [this] { checkTrip(); };
    // A row whose date moved can belong to two months, and both need their numbers in sequence
    // again.
    tblPrzej.inside.changed += [this] {
        for (const QDate month : m_months)
            numberTrips(tblPrzej.ownerId(), month);
    };
}

double VehicleRecords::LastOdometerReading(QDate until) const
{
    // The highest reading, not that of the latest date; the day `until` counts too. With no
    // matching row `max` gives NULL, which becomes -1, so that it differs from a reading of 0.
    const QVariant last = database().value(R"(SELECT max("StanPo") FROM firm."PRZEJ"
                                              WHERE "@ISamochodu"=?1 AND "StanPrzed" IS NOT NULL AND "Data"<=?2)",
                                           {tblSam["@I"].value(), until});
    return last.isNull() ? -1 : last.toDouble();
}

void VehicleRecords::newTrip()
{
    if (const double reading = provesVat() ? LastOdometerReading() : 0; reading > 0) { // also of a copied trip
        // Cleared before the reading before is set: that assignment calls `readingTyped` while the
        // length is 0, and a copied reading after would then give a length from two unrelated
        // trips.
        tblPrzej["StanPo"].clear();
        tblPrzej["StanPrzed"] = reading;
        // A copied trip of 30 km after a reading of 1200 ends at 1230.
        if (tblPrzej["Dlugosc"].asFloat() > 0)
            readingFollows();
    }
    if (!tblPrzej.FillFromBuffer)
        setFieldOrNull(tblPrzej["@IUzytkownik"], tblSam["@IUzytkownik"].asInteger());
}

// --- What is typed

void VehicleRecords::rateTyped()
{
    const QDate day = tblPrzej["Data"].asDate();
    if (!day.isNull())
        tblPrzej["Stawka"] = rateAt(day, tblSam["Pojemnosc"].asInteger()).toDouble();
}

/// A forgotten trip begins where the last one before it ended.
void VehicleRecords::firstReadingFollows()
{
    // With 1500 as the highest reading of all and 1200 up to the typed day, a new trip that was
    // offered 1500 begins at 1200. One where 1400 was typed by hand keeps it, as it differs from
    // `last`.
    const double last = LastOdometerReading(), then = LastOdometerReading(tblPrzej["Data"].asDate());
    if (provesVat() && tblPrzej.state() == DatasetState::Insert && then > 0 && then != last
        && tblPrzej["StanPrzed"].asFloat() == last) {
        tblPrzej["StanPrzed"] = then;
        // Needed because a change of the reading before only ever works out a length, never the
        // reading after.
        readingFollows();
    }
}

/// The parameters of that day tell the rate; where there are none yet, the law does.
Currency VehicleRecords::rateAt(QDate day, int engine)
{
    TdtmParam &parameters = dataModule<TdtmParam>();
    // A row without "Do" is still in force, so it covers any day from its "Od" on.
    const bool known =
        !database()
             .value(R"(SELECT 1 FROM bin."PARAM" WHERE "Od"<=?1 AND ("Do" IS NULL OR "Do">=?1) LIMIT 1)", {day})
             .isNull();
    const Currency chosen = known ? parameters.ParamAtDate(rateColumn(engine), day, true) : 0;
    const Currency legal = legalRate(engine, day);
    // A parameter of zero counts as no choice and gives way to the legal rate. When that is zero
    // too, the parameters are asked again, even for a day that none of them covers.
    return !chosen.isZero() ? chosen : !legal.isZero() ? legal : parameters.ParamAtDate(rateColumn(engine), day);
}

/// Trips keep the rates that they were entered with.
void VehicleRecords::warnOfNewEngine() const
{
    const Field &engine = tblSam["Pojemnosc"];
    if (tblSam.state() == DatasetState::Edit && engine.value() != engine.oldValue()
        && hasRows(R"(firm."PRZEJ" WHERE "@ISamochodu"=?1)", {tblSam["@I"].value()}))
        WarningMsg("Stawkę za kilometr w przejazdach otwartych miesięcy trzeba naliczyć od nowa.");
}

void VehicleRecords::valueFollows()
{
    const Currency value = tripValue(tblPrzej["Dlugosc"].asCurrency(), tblPrzej["Stawka"].asCurrency());
    setFieldIfChanged(tblPrzej["Wartosc"], value);
}

void VehicleRecords::readingFollows()
{
    if (!provesVat() || tblPrzej["StanPrzed"].isNull())
        return;
    // Held until the method returns: the new reading after calls `readingTyped`, which sees the
    // guard and leaves the typed length alone.
    const auto completing = tblPrzej.completing();
    tblPrzej["StanPo"] = tblPrzej["StanPrzed"].asFloat() + tblPrzej["Dlugosc"].asFloat();
}

/// One reading alone tells no length: it would be all that the car has ever driven.
void VehicleRecords::readingTyped()
{
    // The length set here calls `readingFollows`, which may write the reading after once more, but
    // under its guard, so the round ends there.
    if (!tblPrzej.isCompleting() && !tblPrzej["StanPrzed"].isNull() && !tblPrzej["StanPo"].isNull())
        tblPrzej["Dlugosc"] = kilometresBetween(tblPrzej["StanPrzed"].asFloat(), tblPrzej["StanPo"].asFloat());
}

bool VehicleRecords::contradictsReadings() const
{
    // The `::` is needed, since this method hides the free function of the same name.
    return ::contradictsReadings(tblPrzej["Dlugosc"].asFloat(), tblPrzej["StanPrzed"].asFloat(),
                                 tblPrzej["StanPo"].asFloat());
}

// --- What is stored

void VehicleRecords::checkTrip()
{
    const QDate date = tblPrzej["Data"].asDate();
    const double length = tblPrzej["Dlugosc"].asFloat();
    const double before = tblPrzej["StanPrzed"].asFloat(), after = tblPrzej["StanPo"].asFloat();
    // What refuses the row outright comes before the questions, so that nobody confirms a trip
    // which then can't be stored.
    CheckVehicleClosedPeriod(RowOperation::Post, date);
    checkUsePeriod(date);
    if (length < 0)
        throw Error("Długość trasy nie może być ujemna");
    if (provesVat() && after < before)
        throw Error("Stan licznika 'przed' nie może być większy od stanu licznika 'po'");
    // A missing rate matters only for a vehicle that settles costs.
    askWithout(tblPrzej,
               {{"Trasa", !tblPrzej["Trasa"].isNull()},
                {"Długość", length != 0},
                {"Stawka", !settlesCosts() || !tblPrzej["Stawka"].asCurrency().isZero()}});
    if (provesVat() && (before > 0 || after > 0) && contradictsReadings())
        goOnOnlyIfConfirmed(QString(otherLength) + "\rKontynuować?");
    valueFollows();
}

/// Since April 2014 the trips of a month are numbered, as they were entered.
void VehicleRecords::numberTrips(int vehicle, QDate month) const
{
    if (month < QDate(2014, 4, 1))
        return;
    int number = 0;
    // The order is that of the keys, not of the dates. When the second of three trips is deleted,
    // 1 and 3 are left: the first row already matches, and only the other is written, as 2.
    for (const auto &[id, stored] : rowsOf<int, int>(R"(SELECT "@I","NrLp" FROM firm."PRZEJ"
                              WHERE "@ISamochodu"=?1 AND "Data" BETWEEN ?2 AND ?3 ORDER BY "@I")",
                                                     {vehicle, month, EndOfMonthDate(month)}))
        if (++number != stored)
            database().exec(R"(UPDATE firm."PRZEJ" SET "NrLp"=?2 WHERE "@I"=?1)", {id, number});
}
