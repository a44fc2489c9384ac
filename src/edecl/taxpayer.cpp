#include "edecl/taxpayer.h"

#include "base/errors.h"

QString digitsOnly(const QString &text)
{
    QString digits;
    for (const QChar c : text)
        if (c >= u'0' && c <= u'9')
            digits += c;
    return digits;
}

static void require(const QString &value, const QString &complaint)
{
    if (value.isEmpty())
        throw Error(ErrorKind::FieldRequired, complaint);
}

static void writeIfAny(const XmlNode &parent, const char *name, const QString &value)
{
    if (!value.isEmpty())
        parent[name] = value;
}

const Person &Taxpayer::person() const
{
    if (!owner)
        throw Error(ErrorKind::FieldRequired, "Nieokreślony właściciel firmy.");
    return *owner;
}

QString Taxpayer::displayName() const
{
    return naturalPerson ? person().fullName() : name;
}

QString taxOfficeCode(const Taxpayer &taxpayer, const QString &complaintAbout)
{
    require(taxpayer.taxOffice,
            "Brak urzędu skarbowego podatnika lub brak kodu urzędu"
                + (complaintAbout.isEmpty() ? QString(".") : " - " + complaintAbout));
    return taxpayer.taxOffice;
}

// ---- Who it is

static void writeFirm(const XmlNode &firm, const Taxpayer &taxpayer, Identification how)
{
    const QString nip = digitsOnly(taxpayer.nip);
    if (how == Identification::Official) {
        firm["NIP"] = nip;
        firm["PelnaNazwa"] = taxpayer.shortFullName;
        firm["REGON"] = taxpayer.regon;
        return;
    }
    if (how == Identification::Strict) {
        require(nip, "Brak numeru NIP firmy " + taxpayer.name);
        require(taxpayer.fullName, "Brak nazwy firmy: NIP - " + taxpayer.nip);
    }
    firm["NIP"] = nip.leftJustified(10, ' ', true);
    firm["PelnaNazwa"] = taxpayer.fullName;
    firm["REGON"] = taxpayer.regon;
}

static void writePerson(const XmlNode &element, const Person &person, Identification how)
{
    const QString nip = digitsOnly(person.nip);
    const QString born = person.born.toString("yyyy-MM-dd");
    const bool strict = how == Identification::Strict;
    if (strict || how == Identification::Official)
        require(nip, "Brak numeru NIP podatnika: " + person.fullName());
    if (strict) {
        require(person.firstName, "Brak imienia podatnika. " + person.surname + ", NIP:" + person.nip);
        require(person.surname, "Brak nazwiska podatnika. NIP:" + person.nip);
    }
    require(born, "Brak daty urodzenia podatnika" + (strict ? ": " + person.fullName() : QString()));
    if (how != Identification::Lenient || !nip.isEmpty())
        element["NIP"] = nip;
    element["ImiePierwsze"] = person.firstName;
    element["Nazwisko"] = person.surname;
    element["DataUrodzenia"] = born;
    writeIfAny(element, "PESEL", how == Identification::Official ? digitsOnly(person.pesel) : person.pesel);
}

void writeTaxpayer(const XmlNode &subject, const Taxpayer &taxpayer, Identification how, AddressRule rule)
{
    subject["rola"] = "Podatnik";
    if (taxpayer.naturalPerson)
        writePerson(subject["OsobaFizyczna"], taxpayer.person(), how);
    else
        writeFirm(subject["OsobaNiefizyczna"], taxpayer, how);
    const Address &address = taxpayer.naturalPerson ? taxpayer.person().address : taxpayer.address;
    const QString about = rule == AddressRule::Listed
        ? (taxpayer.naturalPerson ? "Podatnik " : "Firma ") + taxpayer.displayName()
        : taxpayer.displayName();
    writeAddress(subject["AdresZamieszkaniaSiedziby"], address, rule, about);
}

// ---- Where

/// The parts of a Polish address in the schema's order, and how a message calls a missing one: after "Brak …" and in a
/// list. Without words the part may be missing.
static const struct {
    const char *element;
    QString Address::*part;
    const char *missing, *listed;
} polishParts[] = {
    {"Wojewodztwo", &Address::voivodeship, "województwa", "województwo"},
    {"Powiat", &Address::county, "powiatu", "powiat"},
    {"Gmina", &Address::commune, "gminy", "gmina"},
    {"Ulica", &Address::street, nullptr, nullptr},
    {"NrDomu", &Address::house, "numeru domu", "nr domu"},
    {"NrLokalu", &Address::flat, nullptr, nullptr},
    {"Miejscowosc", &Address::town, "miejscowości", "miejscowość"},
    {"KodPocztowy", &Address::postalCode, "kodu pocztowego", "kod pocztowy"},
    {"Poczta", &Address::postOffice, "poczty", "poczta"},
};

static QString complaint(const char *what, AddressRule rule, const QString &name)
{
    const QString text = "Brak " + QString(what) + " podatnika";
    return rule == AddressRule::Checked ? text + '.' : text + " - " + name;
}

static void listMissingParts(const Address &address, const QString &name)
{
    QString missing;
    for (const auto &part : polishParts)
        if (part.listed && (address.*part.part).isEmpty())
            missing += " - " + QString(part.listed) + '\r';
    if (!missing.isEmpty())
        throw Error(ErrorKind::FieldRequired, name + " - brak następujących pól: \r" + missing);
}

static void writePolish(const XmlNode &element, const Address &address, AddressRule rule, const QString &name)
{
    element["KodKraju"] = address.country;
    for (const auto &part : polishParts) {
        const QString &value = address.*part.part;
        if (part.missing && rule != AddressRule::Plain)
            require(value, complaint(part.missing, rule, name));
        if (!value.isEmpty() || (part.missing && part.part != &Address::house))
            element[part.element] = value;
    }
}

static void writeForeign(const XmlNode &element, const Address &address, AddressRule rule, const QString &name)
{
    require(address.town,
            rule == AddressRule::Listed ? name + " - brak miejscowości" : complaint("miejscowości", rule, name));
    element["KodKraju"] = address.country;
    writeIfAny(element, "KodPocztowy", address.postalCode);
    element["Miejscowosc"] = address.town;
    writeIfAny(element, "Ulica", address.street);
    writeIfAny(element, "NrDomu", address.house);
    writeIfAny(element, "NrLokalu", address.flat);
}

void writeAddress(const XmlNode &element, const Address &given, AddressRule rule, const QString &name)
{
    Address address = given;
    if (rule == AddressRule::Listed) {
        if (address.country.isEmpty())
            address.country = "PL";
        address.flat = address.flat.trimmed();
        if (address.country == "PL")
            listMissingParts(address, name);
        else if (address.house.trimmed().isEmpty())
            address.house.clear();
    } else if (rule != AddressRule::Plain) {
        require(address.country, complaint("kraju", rule, name));
    }
    element["rodzajAdresu"] = "RAD";
    const bool abroad = address.country != "PL" && (rule == AddressRule::Abroad || rule == AddressRule::Listed);
    if (abroad)
        writeForeign(element["AdresZagr"], address, rule, name);
    else
        writePolish(element["AdresPol"], address, rule, name);
}

// ---- From the tables

static QString voivodeshipName(const RowValue &code)
{
    static const QStringList names{"dolnośląskie",   "kujawsko-pomorskie",  "lubelskie",     "lubuskie",
                                   "łódzkie",        "małopolskie",         "mazowieckie",   "opolskie",
                                   "podkarpackie",   "podlaskie",           "pomorskie",     "śląskie",
                                   "świętokrzyskie", "warmińsko-mazurskie", "wielkopolskie", "zachodnio-pomorskie"};
    return code.isNull() ? QString() : names.value(code.asInteger());
}

Person personOf(const Row &owner)
{
    const auto text = [&](const char *column) { return owner[column].asString(); };
    // The residence has no voivodeship of its own while it follows a registered address that has none.
    const bool noVoivodeship = owner["Województwo"].isNull() && owner["@KOps"].asInteger() == 2;
    const Address home{text("ZKrajKod"),       noVoivodeship ? QString() : voivodeshipName(owner["Z Województwo"]),
                       text("Z Powiat"),       text("Z Gmina"),
                       text("Z Ulica"),        text("Z Nr Domu_7"),
                       text("Z Nr lokalu_7"),  text("Z Miejscowość"),
                       text("Z Kod pocztowy"), text("Z Poczta")};
    return {text("NIP"), text("PESEL"), text("Imię"), text("Nazwisko"), owner["Data urodzenia"].asDate(), home};
}

Taxpayer taxpayerOf(const Row &firm, const QString &taxOffice, const std::optional<Row> &owner)
{
    const auto text = [&](const char *column) { return firm[column].asString(); };
    Taxpayer taxpayer;
    taxpayer.name = text("Nazwa");
    taxpayer.fullName = text("NazwaPelna");
    taxpayer.shortFullName = text("NazwaPelnaPIT");
    taxpayer.nip = text("NIP");
    taxpayer.regon = text("Regon");
    taxpayer.address = {text("KrajKod"),      voivodeshipName(firm["Województwo"]),
                        text("Powiat"),       text("Gmina"),
                        text("Ulica"),        text("Nr domu_7"),
                        text("Nr lokalu_7"),  text("Miejscowosc"),
                        text("Kod pocztowy"), text("Poczta")};
    taxpayer.taxOffice = taxOffice;
    taxpayer.naturalPerson = firm["RodzajPodatnika"].asInteger() == 0;
    if (owner)
        taxpayer.owner = personOf(*owner);
    return taxpayer;
}
