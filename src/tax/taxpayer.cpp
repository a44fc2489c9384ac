#include "tax/taxpayer.h"

#include "base/errors.h"
#include "base/voivodeship.h"
#include <QRegularExpression>

/// The address columns of FIRM and of an owner's residence differ in their spelling.
static void setAddress(Taxpayer &taxpayer, const Row &row, const QStringList &columns)
{
    QString Taxpayer::*const parts[] = {
        &Taxpayer::countryCode, &Taxpayer::country, &Taxpayer::county, &Taxpayer::municipality, &Taxpayer::street,
        &Taxpayer::houseNo,     &Taxpayer::flatNo,  &Taxpayer::town,   &Taxpayer::postCode,     &Taxpayer::postOffice};
    for (size_t i = 0; i < std::size(parts); ++i)
        taxpayer.*parts[i] = row[columns[i]].asString();
}

Taxpayer ownerAsTaxpayer(const Row &owner)
{
    Taxpayer person;
    person.naturalPerson = true;
    person.nip = owner["NIP"].asString();
    person.surname = owner["Nazwisko"].asString();
    person.firstName = owner["Imię"].asString();
    person.born = owner["Data urodzenia"].asDate();
    person.pesel = owner["PESEL"].asString();
    person.mail = owner["K E-mail"].asString();
    if (person.mail.isEmpty())
        person.mail = owner["E-mail"].asString();
    setAddress(person, owner,
               {"ZKrajKod", "Z Kraj", "Z Powiat", "Z Gmina", "Z Ulica", "Z Nr Domu_7", "Z Nr lokalu_7", "Z Miejscowość",
                "Z Kod pocztowy", "Z Poczta"});
    person.voivodeship = voivodeshipName(owner["Z Województwo"].value());
    return person;
}

/// The heading of documents can go on with the address, which has numbers: then its first lines are the official name.
static QString nameInHeading(const QString &heading, const QString &officialName)
{
    const QStringList lines = heading.split(u'\n');
    for (int count = 1; count < lines.size(); ++count)
        if (lines.first(count).join(u' ').simplified() == officialName.simplified()
            && lines.sliced(count).join(u' ').contains(QRegularExpression("\\d")))
            return officialName;
    return heading;
}

Taxpayer taxpayerOf(const Row &firm, const std::optional<Row> &owner)
{
    const bool naturalPerson = firm["RodzajPodatnika"].asInteger() == 0;
    if (naturalPerson && !owner)
        throw Error(ErrorKind::FieldRequired, "Nieokreślony właściciel firmy.");
    Taxpayer taxpayer = naturalPerson ? ownerAsTaxpayer(*owner) : Taxpayer{};
    taxpayer.firmNip = firm["NIP"].asString();
    taxpayer.shortName = firm["Nazwa"].asString();
    taxpayer.officialName = firm["NazwaPelnaPIT"].asString();
    taxpayer.fullName = nameInHeading(firm["NazwaPelna"].asString(), taxpayer.officialName);
    taxpayer.regon = firm["Regon"].asString();
    if (const QString mail = firm["Email"].asString(); !mail.isEmpty())
        taxpayer.mail = mail;
    if (naturalPerson)
        return taxpayer;
    taxpayer.nip = taxpayer.firmNip;
    taxpayer.voivodeship = voivodeshipName(firm["Województwo"].value());
    setAddress(taxpayer, firm,
               {"KrajKod", "Kraj", "Powiat", "Gmina", "Ulica", "Nr domu_7", "Nr lokalu_7", "Miejscowosc",
                "Kod pocztowy", "Poczta"});
    return taxpayer;
}

void addTaxpayerBoxes(Row &boxes, const Taxpayer &taxpayer)
{
    boxes.set({{"office", taxpayer.taxOffice},
               {"surname", taxpayer.surname},
               {"firstName", taxpayer.firstName},
               {"born", taxpayer.born},
               {"PESEL", taxpayer.pesel},
               {"country", taxpayer.country},
               {"voivodeship", taxpayer.voivodeship},
               {"county", taxpayer.county},
               {"municipality", taxpayer.municipality},
               {"street", taxpayer.street},
               {"houseNo", taxpayer.houseNo},
               {"flatNo", taxpayer.flatNo},
               {"town", taxpayer.town},
               {"postCode", taxpayer.postCode},
               {"postOffice", taxpayer.postOffice}});
}
