#include "data/taxpayer.h"

#include "base/errors.h"
#include "base/voivodeship.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/tablehelpers.h"
#include "engine/table.h"

namespace {

Row firstOwner(int firm)
{
    const QVariant owner =
        database().value(R"(SELECT "@IOwner" FROM bin."PRZYCH" WHERE "@IFirma"=?1 ORDER BY "@I")", {firm});
    if (owner.isNull())
        throw Error(ErrorKind::FieldRequired, "Nieokreślony właściciel firmy.");
    if (const auto found = storedRow("OWNERS", owner.toInt()))
        return *found;
    throw Error("Nie można znaleźć właściciela firmy.");
}

QString taxOfficeOrWarning(const Row &row, bool inFull)
{
    const QString name = taxOfficeName(row, inFull);
    if (name.isEmpty())
        WarningMsg("Nieokreślony urząd skarbowy");
    return name;
}

QString taxOfficeCode(const QVariant &office)
{
    return database().value(R"(SELECT "Kod" FROM bin."URZSKARB" WHERE "@I"=?1)", {office}).toString();
}

} // namespace

QString taxOfficeName(const Row &row, bool inFull)
{
    if (inFull)
        return (row["USNazwa1"].asString() + ' ' + row["USNazwa2"].asString()).trimmed();
    const RowValue ofFirm = row["UrzadSkarbowy"];
    return ofFirm.isNull() ? row["Urząd Skarbowy"].asString() : ofFirm.asString();
}

Taxpayer currentTaxpayer()
{
    return firmTaxpayer(session().firm().number);
}

Taxpayer firmTaxpayer(int number)
{
    const Row firm = storedRow("FIRM", number).value();
    const bool naturalPerson = firm["RodzajPodatnika"].asInteger() == 0;
    Taxpayer taxpayer = taxpayerOf(firm, naturalPerson ? std::optional(firstOwner(number)) : std::nullopt);
    taxpayer.taxOffice = taxOfficeOrWarning(firm, firm["@USFullName"].asBoolean());
    taxpayer.taxOfficeCode = taxOfficeCode(firm["@IUrzad"].value());
    return taxpayer;
}

Taxpayer ownerTaxpayer(int owner)
{
    const auto row = storedRow("OWNERS", owner);
    if (!row)
        throw Error("Nie można znaleźć właściciela.");
    Taxpayer taxpayer = ownerAsTaxpayer(*row);
    taxpayer.taxOffice = OwnerTaxOfficeName(*row);
    taxpayer.taxOfficeCode = OwnerTaxOfficeCode(*row);
    return taxpayer;
}

QString OwnerTaxOfficeName(const Row &owner)
{
    return taxOfficeOrWarning(owner, GetFirmBoolean("@USFullName"));
}

QString OwnerTaxOfficeCode(const Row &owner)
{
    return taxOfficeCode(owner["@IUrządSkarbowy"].value());
}

QString OwnerVoivodeshipName(const Row &owner)
{
    return voivodeshipName(owner["Z Województwo"].value());
}
