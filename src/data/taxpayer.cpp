#include "data/taxpayer.h"

#include "base/errors.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "engine/table.h"

namespace {

/// A row of an installation's table with its lookups; nothing when it is gone.
std::optional<Row> rowOf(const QString &table, int key)
{
    Table rows(database(), table);
    rows.open();
    return rows.findKey({key}) ? std::optional(CurrentRow(rows)) : std::nullopt;
}

Row firstOwner(int firm)
{
    const QVariant owner =
        database().value(R"(SELECT "@IOwner" FROM bin."PRZYCH" WHERE "@IFirma"=?1 ORDER BY "@I")", {firm});
    if (owner.isNull())
        throw Error(ErrorKind::FieldRequired, "Nieokreślony właściciel firmy.");
    if (const auto found = rowOf("OWNERS", owner.toInt()))
        return *found;
    throw Error("Nie można znaleźć właściciela firmy.");
}

} // namespace

Taxpayer CurrentTaxpayer()
{
    const int number = session().firm().number;
    const Row firm = rowOf("FIRM", number).value();
    const bool naturalPerson = firm["RodzajPodatnika"].asInteger() == 0;
    Taxpayer taxpayer = taxpayerOf(firm, naturalPerson ? std::optional(firstOwner(number)) : std::nullopt);
    taxpayer.taxOffice = firm["@USFullName"].asBoolean()
        ? (firm["USNazwa1"].asString() + ' ' + firm["USNazwa2"].asString()).trimmed()
        : firm["UrzadSkarbowy"].asString();
    taxpayer.taxOfficeCode =
        database().value(R"(SELECT "Kod" FROM bin."URZSKARB" WHERE "@I"=?1)", {firm["@IUrzad"].value()}).toString();
    if (taxpayer.taxOffice.isEmpty())
        WarningMsg("Nieokreślony urząd skarbowy");
    return taxpayer;
}
