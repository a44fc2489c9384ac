// Vehicles themselves, and the dictionaries around them.

#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/repair.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "vehicles/records.h"

// Ties the rules for a vehicle's row to the events of `tblSam`, and fills in names in the
// dictionary of routes. Before the table opens, `takeOverOldUsers` is offered to `onceInBooks`;
// once it is open, trips, invoices and costs are opened after it. Storing passes through
// `checkVehicle`, which may throw, and then `warnOfNewEngine`, which only warns. Deleting passes
// through `checkDeleteVehicle`, which refuses, or asks and gives up on a no.
void VehicleRecords::bindVehicles()
{
    tblSam.on.beforeOpen += repair(
        tblSam, [this] { onceInBooks(database().firmFolder(), "UzytSamInitialize", [this] { takeOverOldUsers(); }); });
    tblSam.on.afterOpen += [this] {
        for (QzTable *details : {&tblPrzej, &tblFaktSam, &tblKosztPrzeb})
            details->EnsureOpen();
    };
    tblSam["Marka"].onChange += [this](const Field &make) { proposeShortName(make); };
    tblSam["Nr rej"].onValidate += [](const Field &number) {
        if (number.isNull())
            throw Error("Pole NR REJESTRACYJNY musi być podane");
    };
    tblSam["Nr rej"].onChange += [this](const Field &number) { proposeShortName(number); };
    tblSam.on.newRecord += [this] {
        // Set before the return below, so a copied vehicle gets the working date as well, while it
        // keeps its other values.
        tblSam["Data Od"] = WorkingDate();
        if (tblSam.FillFromBuffer)
            return;
        tblSam["Pojemnosc"] = 0;
        // Exactly one of the two settlements is switched on, as `checkVehicle` refuses a row with
        // neither. A "RodzajPodatnika" of 2 with full accounting gives "Vat100Procent"; 1, or any
        // value without full accounting, gives "Prywatny".
        const bool costs = DM().CurrentFirmValue("RodzajPodatnika").toInt() < 2 || !DM().IsFullAccounting();
        tblSam["Prywatny"] = costs;
        tblSam["Vat100Procent"] = !costs;
    };
    tblSam.on.beforePost += [this] {
        checkVehicle();
        warnOfNewEngine();
    };
    tblSam.on.afterPost += [this] {
        for (QzTable *rows : {&tblPrzej, &tblKosztPrzeb})
            rows->showWritten();
    };
    tblSam.on.beforeDelete += [this] { checkDeleteVehicle(); };
}

/// Vehicles named their user by a text once, and all were private.
void VehicleRecords::takeOverOldUsers() const
{
    Database &db = database();
    Transaction together(db, db.firmFolder());
    // Only rows with neither settlement are touched; a choice already made stays.
    db.exec(R"(UPDATE firm."SAM" SET "Prywatny"=1,"Vat100Procent"=0
               WHERE coalesce("Prywatny",0)=0 AND coalesce("Vat100Procent",0)=0)");
    for (const auto &user : db.select(R"(SELECT DISTINCT "Uzytkownik" FROM firm."SAM" s WHERE "Uzytkownik"<>''
                                         AND NOT EXISTS (SELECT 1 FROM firm."UZYTSAM" u
                                                         WHERE u."Uzytkownik"=s."Uzytkownik") ORDER BY 1)"))
        db.exec(R"(INSERT INTO firm."UZYTSAM"("@I","Uzytkownik") VALUES(next_key('firm','UZYTSAM'),?1))", {user[0]});
    // Must follow the inserts, whose keys it looks up. `min` settles on one user where several
    // rows have the same text, and vehicles already linked keep their link.
    db.exec(R"(UPDATE firm."SAM" SET "@IUzytkownik"=(SELECT min(u."@I") FROM firm."UZYTSAM" u
                                                     WHERE u."Uzytkownik"=firm."SAM"."Uzytkownik")
               WHERE "Uzytkownik"<>'' AND coalesce("@IUzytkownik",0)=0)");
    together.commit();
}

/// "WX 12345 Skoda", once both are known.
void VehicleRecords::proposeShortName(const Field &typed)
{
    // Called from both fields, so whichever is filled in second makes the name. One that is
    // already there is never replaced, even when the number changes later.
    const QString number = tblSam["Nr rej"].asString(), make = tblSam["Marka"].asString();
    if (!typed.isNull() && tblSam["Skrot nazwy"].isNull() && !number.isEmpty() && !make.isEmpty())
        tblSam["Skrot nazwy"] = number + ' ' + make;
}

void VehicleRecords::checkVehicle() const
{
    // These only warn, and the row can still be stored; the two checks below throw.
    warnOfRowsOutside(tblPrzej, "przejazdów");
    warnOfRowsOutside(tblFaktSam, "faktur");
    if (!tblSam["Data Do"].isNull() && tblSam["Data Do"].asDate() < tblSam["Data Od"].asDate())
        throw Error("Data OD nie może być późniejsza od daty DO");
    if (!settlesCosts() && !provesVat())
        throw Error("Nieokreślone pole ROZLICZENIA");
}

/// The first and last day of a vehicle's rows.
static std::pair<QDate, QDate> daysOf(const QzTable &rows, const QVariant &vehicle)
{
    // `min` and `max` without grouping give one row even when the vehicle has none of its own, so
    // `[0]` exists and both dates are then null.
    const auto [first, last] = rowsOf<QDate, QDate>(
        R"(SELECT min("Data"),max("Data") FROM )" + rows.sqlName() + R"( WHERE "@ISamochodu"=?1)", {vehicle})[0];
    return {first, last};
}

void VehicleRecords::warnOfRowsOutside(const QzTable &rows, const QString &which) const
{
    const auto [first, last] = daysOf(rows, tblSam["@I"].value());
    if (first.isNull())
        return;
    // One warning is enough: if rows lie on both sides of the period, the first day is the one
    // named. With use from 10 March and a first trip on 5 March, it shows 5 March.
    const bool early = first < tblSam["Data Od"].asDate();
    if (early || last > endOfUse())
        WarningMsg("W ewidencji " + which + " znajdują się wpisy z datą nienależącą do okresu użytkowania samochodu ("
                   + formatDate(early ? first : last) + ")");
}

void VehicleRecords::checkDeleteVehicle() const
{
    const QVariant vehicle = tblSam["@I"].value();
    const auto refuseBooked = [&] {
        if (hasRows(R"(firm."KOSPRZEB" WHERE "@ISamochodu"=?1 AND "@IDowodu">0)", {vehicle}))
            throw Error("Nie możesz usunąć tego pojazdu, bo został już utworzony przynajmniej jeden dowód wewnętrzny "
                        "dotyczący kosztów przejazdów tym pojazdem.\r\rUsuń najpierw ten dowód.");
    };
    refuseBooked();
    // Only the earliest day of each record is checked, and a record without rows is passed over.
    for (const QzTable *rows : {&tblPrzej, &tblFaktSam})
        if (const QDate first = daysOf(*rows, vehicle).first; !first.isNull())
            CheckClosedPeriod(RowOperation::Delete, false, first);
    if (!confirmed("USUWASZ POJAZD wraz z ewidencjami przejazdów, faktur i kosztów. Kontynuować?"))
        throw AbortError();
    refuseBooked(); // by a colleague, since the question
}

void VehicleRecords::bindDictionaries()
{
    // The handlers outlive this method, but what they refer to is the fields of `tblTrasy`, not
    // anything local.
    Field &shortName = tblTrasy["Skrot"], &route = tblTrasy["Trasa"];
    shortName.onChange += [&route](const Field &typed) {
        if (route.isNull())
            route = typed;
    };
    // The two handlers don't go round in circles: the field filled in here calls the other one,
    // which finds the route already there.
    route.onChange += [&shortName](const Field &typed) {
        if (shortName.isNull())
            shortName = MemoFieldLine(typed, 1);
    };
}
