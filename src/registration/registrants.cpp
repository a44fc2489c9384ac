#include "registration/registrants.h"

#include "base/errors.h"
#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "core/tablehelpers.h"
#include "core/typedrows.h"
#include "engine/table.h"

namespace {

enum Taxpayer { Person, Partnership }; ///< "RodzajPodatnika"
enum Sent { VatR = 7, VatZ = 8 }; ///< "TYP" in the history of e-declarations

std::vector<Row> rowsOfFirm(const QString &table, int firm)
{
    Table rows(database(), table);
    rows.open();
    rows.setFilter(QString("[@IFirma]=%1").arg(firm));
    rows.setFiltered(true);
    std::vector<Row> found;
    for (rows.first(); !rows.eof(); rows.next())
        found.push_back(currentRow(rows));
    return found;
}

QString lastSent(int firm, Sent form)
{
    return database()
        .value(R"(SELECT "REF_ID" FROM bin."EDEKHIST" WHERE "TYP"=?1 AND "@IOwner"=?2 ORDER BY "@I" DESC LIMIT 1)",
               {int(form), firm})
        .toString();
}

std::vector<OwnedFirm> firmsOf(int owner, Taxpayer kind)
{
    constexpr int rental = 2, rentalLumpSum = 3; // "Ksiegowosc"
    std::vector<OwnedFirm> firms;
    for (const auto &[id, name] : rowsOf<int, QString>(
             R"(SELECT f."@I",f."Nazwa" FROM bin."PRZYCH" p JOIN bin."FIRM" f ON f."@I"=p."@IFirma"
                WHERE p."@IOwner"=?1 AND f."RodzajPodatnika"=?2 AND coalesce(f."Ksiegowosc",0) NOT IN (?3,?4)
                ORDER BY p."@I")",
             {owner, int(kind), rental, rentalLumpSum}))
        firms.push_back({id, name});
    return firms;
}

void addRowsOfFirm(Registrant &registrant, int firm)
{
    registrant.firm = storedRow("FIRM", firm).value();
    registrant.accounts = accountsToPrint(rowsOfFirm("BANKACC", firm));
    registrant.places = placesToPrint(rowsOfFirm("ADRMPD", firm));
}

} // namespace

bool hasOwner(int firm)
{
    return !database().value(R"(SELECT "@I" FROM bin."PRZYCH" WHERE "@IFirma"=?1 LIMIT 1)", {firm}).isNull();
}

Registrant registrantOf(int firm)
{
    Registrant registrant;
    addRowsOfFirm(registrant, firm);
    registrant.lastVatR = lastSent(firm, VatR);
    registrant.lastVatZ = lastSent(firm, VatZ);
    const QVariant owner =
        database().value(R"(SELECT "@IOwner" FROM bin."PRZYCH" WHERE "@IFirma"=?1 ORDER BY "@I" LIMIT 1)", {firm});
    if (!owner.isNull())
        registrant.owner = storedRow("OWNERS", owner.toInt());
    if (registrant.naturalPerson() && owner.isNull())
        throw Error(ErrorKind::FieldRequired, "Nieokreślony właściciel firmy.");
    if (registrant.naturalPerson() && !registrant.owner)
        throw Error("Nie można znaleźć właściciela firmy.\r(moduł wydruków)");
    return registrant;
}

std::vector<OwnedFirm> ownBusinessesOf(int owner)
{
    return firmsOf(owner, Person);
}

std::vector<OwnedFirm> partnershipsOf(int owner)
{
    return firmsOf(owner, Partnership);
}

Registrant ownerAsRegistrant(const Row &owner, int firm)
{
    Registrant registrant;
    if (firm)
        addRowsOfFirm(registrant, firm);
    registrant.owner = owner;
    registrant.ownFirm = firm != 0;
    return registrant;
}

std::optional<Row> secondPlaceOf(const Registrant &registrant, int partnership)
{
    const std::vector<Row> places = partnership ? rowsOfFirm("ADRMPD", partnership) : registrant.places;
    for (const Row &place : places)
        if (place["Domyslny"].asBoolean() == (partnership != 0))
            return place;
    return {};
}
