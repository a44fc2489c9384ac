#include "edecl/subject.h"

#include "base/accounts.h"
#include "base/errors.h"
#include "base/text.h"
#include <QRegularExpression>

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

QString requiredTaxOffice(const Taxpayer &taxpayer, bool named)
{
    require(taxpayer.taxOfficeCode,
            "Brak urzędu skarbowego podatnika lub brak kodu urzędu"
                + (named ? " - " + taxpayer.displayName() : QString(".")));
    return taxpayer.taxOfficeCode;
}

// ---- Who it is

/// The digits of a number. The gateway refuses whole declarations for one that can't be right.
static QString digitsOf(const QString &typed, const char *name, const char *pattern,
                        bool (*hasCheckDigit)(const QString &) = nullptr)
{
    const QString digits = DigitsOnly(typed);
    const auto isRight = [&] {
        return QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(digits).hasMatch()
            && (!hasCheckDigit || hasCheckDigit(digits));
    };
    if (!digits.isEmpty() && !isRight())
        throw Error(ErrorKind::InvalidValue, QString("Niepoprawny numer %1 podatnika: %2").arg(name, typed));
    return digits;
}

static QString nipDigits(const Taxpayer &taxpayer)
{
    return digitsOf(taxpayer.nip, "NIP", "[1-9](\\d[1-9]|[1-9]\\d)\\d{7}", isValidNip);
}

static QString peselDigits(const Taxpayer &person)
{
    return digitsOf(person.pesel, "PESEL", "\\d{11}", isValidPesel);
}

static void writeFirm(const XmlNode &firm, const Taxpayer &taxpayer, Identification how)
{
    const QString &name = how == Identification::Official ? taxpayer.officialName : taxpayer.fullName;
    const QString nip = nipDigits(taxpayer);
    require(nip, "Brak numeru NIP firmy " + taxpayer.shortName);
    require(name, "Brak nazwy firmy: NIP - " + taxpayer.nip);
    firm["NIP"] = nip;
    firm["PelnaNazwa"] = name;
    writeIfAny(firm, "REGON", digitsOf(taxpayer.regon, "REGON", "\\d{9}|\\d{14}"));
}

static void writePerson(const XmlNode &element, const Taxpayer &person)
{
    const QString nip = nipDigits(person);
    const QString born = person.born.toString("yyyy-MM-dd");
    require(nip, "Brak numeru NIP podatnika: " + person.displayName());
    require(person.firstName, "Brak imienia podatnika. " + person.surname + ", NIP:" + person.nip);
    require(person.surname, "Brak nazwiska podatnika. NIP:" + person.nip);
    require(born, "Brak daty urodzenia podatnika: " + person.displayName());
    element["NIP"] = nip;
    element["ImiePierwsze"] = person.firstName;
    element["Nazwisko"] = person.surname;
    element["DataUrodzenia"] = born;
    writeIfAny(element, "PESEL", peselDigits(person));
}

void writeTaxpayer(const XmlNode &subject, const Taxpayer &taxpayer, Identification how, AddressRule rule)
{
    subject["rola"] = "Podatnik";
    if (taxpayer.naturalPerson)
        writePerson(subject["OsobaFizyczna"], taxpayer);
    else
        writeFirm(subject["OsobaNiefizyczna"], taxpayer, how);
    if (subject.type().child("AdresZamieszkaniaSiedziby"))
        writeAddress(subject["AdresZamieszkaniaSiedziby"], taxpayer, rule);
}

void writePitTaxpayer(const XmlNode &subject, const Taxpayer &person, PersonNumber number, AddressRule rule)
{
    const QString nip = nipDigits(person);
    const bool byPesel = number == PersonNumber::NipOrPesel && nip.isEmpty();
    const QString pesel = byPesel || number == PersonNumber::NipAndPesel ? peselDigits(person) : QString();
    require(byPesel ? pesel : nip, "Brak numeru NIP podatnika");
    require(person.firstName, "Brak imienia podatnika");
    require(person.surname, "Brak nazwiska podatnika");
    require(person.born.toString("yyyy-MM-dd"), "Brak daty urodzenia podatnika");

    subject["rola"] = "Podatnik";
    if (subject.type().attributes.contains("poz"))
        subject["poz"] = "P_1A";
    const XmlNode element = subject["OsobaFizyczna"];
    element[byPesel ? "PESEL" : "NIP"] = byPesel ? pesel : nip;
    element["ImiePierwsze"] = person.firstName;
    element["Nazwisko"] = person.surname;
    element["DataUrodzenia"] = person.born.toString("yyyy-MM-dd");
    if (number == PersonNumber::NipAndPesel)
        writeIfAny(element, "PESEL", pesel);
    if (subject.type().child("AdresZamieszkania"))
        writeAddress(subject["AdresZamieszkania"], person, rule);
}

// ---- Where

/// The parts of a Polish address in the schema's order, and how a message calls a missing one: after "Brak …" and in a
/// list. Without words the part may be missing.
static const struct {
    const char *element;
    QString Taxpayer::*part;
    const char *missing, *listed;
} polishParts[] = {
    {"Wojewodztwo", &Taxpayer::voivodeship, "województwa", "województwo"},
    {"Powiat", &Taxpayer::county, "powiatu", "powiat"},
    {"Gmina", &Taxpayer::municipality, "gminy", "gmina"},
    {"Ulica", &Taxpayer::street, nullptr, nullptr},
    {"NrDomu", &Taxpayer::houseNo, "numeru domu", "nr domu"},
    {"NrLokalu", &Taxpayer::flatNo, nullptr, nullptr},
    {"Miejscowosc", &Taxpayer::town, "miejscowości", "miejscowość"},
    {"KodPocztowy", &Taxpayer::postCode, "kodu pocztowego", "kod pocztowy"},
    {"Poczta", &Taxpayer::postOffice, "poczty", "poczta"},
};

static QString complaint(const char *what, const Taxpayer &taxpayer, AddressRule rule)
{
    if (rule == AddressRule::Listed)
        return (taxpayer.naturalPerson ? "Podatnik " : "Firma ") + taxpayer.displayName() + " - brak " + what;
    const QString text = "Brak " + QString(what) + " podatnika";
    return rule == AddressRule::Checked ? text + '.' : text + " - " + taxpayer.displayName();
}

static void listMissingParts(const Taxpayer &taxpayer)
{
    QString missing;
    for (const auto &part : polishParts)
        if (part.listed && (taxpayer.*part.part).isEmpty())
            missing += " - " + QString(part.listed) + '\r';
    if (!missing.isEmpty())
        throw Error(ErrorKind::FieldRequired,
                    complaint("następujących pól: \r", taxpayer, AddressRule::Listed) + missing);
}

static void writePolish(const XmlNode &element, const Taxpayer &taxpayer, AddressRule rule)
{
    element["KodKraju"] = taxpayer.countryCode;
    for (const auto &part : polishParts) {
        const QString &value = taxpayer.*part.part;
        if (part.missing && rule != AddressRule::Plain)
            require(value, complaint(part.missing, taxpayer, rule));
        if (!value.isEmpty() || (part.missing && part.part != &Taxpayer::houseNo))
            element[part.element] = value;
    }
}

static void writeForeign(const XmlNode &element, const Taxpayer &taxpayer, AddressRule rule)
{
    require(taxpayer.town, complaint("miejscowości", taxpayer, rule));
    element["KodKraju"] = taxpayer.countryCode;
    writeIfAny(element, "KodPocztowy", taxpayer.postCode);
    element["Miejscowosc"] = taxpayer.town;
    writeIfAny(element, "Ulica", taxpayer.street);
    writeIfAny(element, "NrDomu", taxpayer.houseNo);
    writeIfAny(element, "NrLokalu", taxpayer.flatNo);
}

void writeAddress(const XmlNode &element, const Taxpayer &given, AddressRule rule)
{
    Taxpayer taxpayer = given;
    if (rule == AddressRule::Listed) {
        if (taxpayer.countryCode.isEmpty())
            taxpayer.countryCode = "PL";
        taxpayer.flatNo = taxpayer.flatNo.trimmed();
        if (taxpayer.countryCode == "PL")
            listMissingParts(taxpayer);
        else if (taxpayer.houseNo.trimmed().isEmpty())
            taxpayer.houseNo.clear();
    } else if (rule != AddressRule::Plain) {
        require(taxpayer.countryCode, complaint("kraju", taxpayer, rule));
    }
    element["rodzajAdresu"] = "RAD";
    const bool mayBeAbroad = rule == AddressRule::Abroad || rule == AddressRule::Listed;
    if (mayBeAbroad && taxpayer.countryCode != "PL")
        writeForeign(element["AdresZagr"], taxpayer, rule);
    else
        writePolish(element["AdresPol"], taxpayer, rule);
}
