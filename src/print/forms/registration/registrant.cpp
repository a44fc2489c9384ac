/*
 * Gathers what the registration forms print into one Row, under names such as "firm.Regon",
 * "account1.number" or "subject.identity". registrationValues() starts from the user's answers and
 * adds the firm, the owner if there is one, the numbered accounts and places, the counts of
 * attachments and last the subject, which is the owner or the firm. accountsToPrint() and
 * placesToPrint() put the default entries first, and the numbering follows the order of the lists
 * in the registrant.
 */
#include "print/forms/registration/registrant.h"

#include "base/accounts.h"
#include "base/voivodeship.h"
#include "data/taxpayer.h"
#include "print/formpieces.h"
#include "tax/attachments.h"
#include <QRegularExpression>
#include <algorithm>

namespace {

// The values are the numbers stored in the column, so their order matters: accountsToPrint()
// leaves out accounts that are not default from NotPrinted upwards.
enum PrintedAccount { Active, Closed, NotPrinted }; ///< "NIP2Status"

// The columns that forms print as they are.
constexpr auto firmColumns =
    "NIP;Nazwa;NazwaPelna;NazwaPelnaPIT;Regon;Data rozp. "
    "działalności;RodzajPodatnika;RodzajDzialalnosci;EKD;Ksiegowosc;"
    "SzFormaPrawna;OrganRejestrowy;NazwaRejestru;DataRejestracji;NumerWRejestrze;Telefon;Fax;Email;"
    "B Dokumentacja;B NIP;B Nazwa;Imię os. reprez.;Nazwisko os. reprez.;NIPOsReprez;AdresKOsReprez";
// The literals join into one text that take() splits at semicolons. A piece ending with a complete
// name needs its semicolon, and one after the very last name would add a column with an empty
// name.
constexpr auto ownerColumns =
    "NIP;PESEL;Nazwisko;Imię;Drugie imię;Imię ojca;Imię matki;Nazwisko rodowe;Data urodzenia;Miejsce urodzenia;Plec;"
    "Obywatelstwo;Rodzaj dokumentu;Seria i nr;Z Data;Data;@ZOps;Telefon;Fax;E-mail;K Telefon;K E-mail;K Fax;Bank;PIT5L;"
    "PIT5K;PIT28K;Uproszczony";

void take(Row &values, const QString &source, const Row &row, const char *columns)
{
    for (const QString &column : QString(columns).split(u';'))
        values.set(source + '.' + column, row[column].value());
}

QString joined(const QString &separator, const QStringList &parts)
{
    // Parts that are empty or only spaces drop out together with their separator: a first name
    // without a surname gets no trailing space.
    return QStringList(parts).filter(QRegularExpression("\\S")).join(separator);
}

QString holder(const Row &row)
{
    return joined(" ", {row["Nazwa 1"].asString(), row["Nazwa 2"].asString()});
}

/// `prefix` begins the names of the columns: "Z ". Tables differ in how they spell the town.
void addAddress(Row &values, const QString &whose, const Row &row, const QString &prefix = {})
{
    // The second spelling is tried only when the first gives null; a town that is there but empty
    // is kept.
    const QVariant town = row[prefix + "Miejscowość"].value();
    const std::pair<const char *, QVariant> parts[] = {
        {"country", row[prefix + "Kraj"].value()},
        {"voivodeship", voivodeshipName(row[prefix + "Województwo"].value())},
        {"county", row[prefix + "Powiat"].value()},
        {"municipality", row[prefix + "Gmina"].value()},
        {"street", row[prefix + "Ulica"].value()},
        {"houseNo", row[prefix + "Nr domu_7"].value()},
        {"flatNo", row[prefix + "Nr lokalu_7"].value()},
        {"town", town.isNull() ? row[prefix + "Miejscowosc"].value() : town},
        {"postCode", row[prefix + "Kod pocztowy"].value()},
        {"postOffice", row[prefix + "Poczta"].value()},
    };
    for (const auto &[part, value] : parts)
        values.set(whose + '.' + part, value);
}

/// Who keeps which books, by the order of the check marks.
void addBooks(Row &values, const Row &firm)
{
    constexpr int ledger = 0, fullAccounting = 4;
    const QVariant kind = firm["Ksiegowosc"].value(), office = firm["B Dokumentacja"].value();
    // Full accounting gives 0, a ledger 1 and everything else 2. The ledger's code is 0, so the
    // test for null keeps a firm with no kind entered from passing as one with a ledger.
    values.set("books", kind == fullAccounting ? 0 : !kind.isNull() && kind == ledger ? 1 : 2);
    values.set("firm.fullAccounting", kind == fullAccounting);
    // Three outcomes: null when nobody has said where the books are, otherwise true for 1 and
    // false for any other number.
    values.set("booksInOffice", office.isNull() ? QVariant() : QVariant(office.toInt() == 1));
    values.set("firm.ZPCHR", firm["ZPCHR"].asBoolean());
    values.set("legalPerson", firm["RodzajPodatnika"].asInteger() == 2);
}

void addOwner(Row &values, const Row &owner, bool officeInFull)
{
    values.set("owner.office", taxOfficeName(owner, officeInFull));
    static const QStringList documents = {"dowód osobisty", "paszport", "inny"};
    const QVariant document = owner["Rodzaj dokumentu"].value();
    // The stored number is an index into the list, 1 being the passport. QStringList::value()
    // gives an empty text for an index outside it.
    values.set("owner.document", document.isNull() ? QString() : documents.value(document.toInt()));
    take(values, "owner", owner, ownerColumns);
    addAddress(values, "home", owner, "Z ");
    addAddress(values, "registered", owner);
    addAddress(values, "mail", owner, "K ");
    values.set("owner.fullName", joined(" ", {owner["Imię"].asString(), owner["Nazwisko"].asString()}));
    values.set("owner.holder", holder(owner));
    values.set("owner.number", wholeAccountNumber(owner["Konto"].asString()));
    // A country alone is what every new owner begins with.
    const QStringList address = {"Powiat",      "Gmina",        "Ulica",  "Nr domu_7", "Nr lokalu_7",
                                 "Miejscowość", "Kod pocztowy", "Poczta", "Telefon",   "Fax"};
    // One filled column is enough to make this false, even a telephone number alone.
    values.set("owner.unregistered", std::ranges::all_of(address, [&owner](const QString &part) {
                   return owner[part].asString().isEmpty();
               }));
}

/// Who pays the firm's taxes, by the names that forms want: each asks for others.
void addSubject(Row &values, const Registrant &registrant)
{
    const Row &firm = registrant.firm;
    const bool person = registrant.naturalPerson(), inFull = firm["@USFullName"].asBoolean();
    // value() throws when there is no owner, so a natural person must have one before this is
    // called; registrationValues() checks that. The reference avoids a copy and lives as long as
    // the registrant.
    const Row &subject = person ? registrant.owner.value() : firm;
    const auto text = [&subject](const char *column) { return subject[column].asString(); };
    const QString born = subject["Data urodzenia"].asDate().toString("dd-MM-yyyy");
    const QString surname = text("Nazwisko"), firstName = text("Imię"), fullName = text("NazwaPelna");
    // The same name can draw on different columns: "number" is the PESEL of a person but the REGON
    // of a firm. "office" is always the firm's, while "vatOffice" is that of the subject.
    const std::pair<const char *, QVariant> names[] = {
        {"person", person},
        {"kind", int(person)},
        {"NIP", text("NIP")},
        {"PESEL", text("PESEL")},
        {"anyNumber", text("NIP") + text("PESEL")},
        {"phone", text("Telefon")},
        {"fax", text("Fax")},
        {"mail", text(person ? "E-mail" : "Email")},
        {"office", taxOfficeName(firm, inFull)},
        {"vatOffice", taxOfficeName(subject, inFull)},
        {"begun", subject[person ? "Data urodzenia" : "Data rozp. działalności"].value()},
        {"number", text(person ? "PESEL" : "Regon")},
        {"name", person ? joined(", ", {surname, firstName}) : fullName},
        {"nameAndBirth", person ? joined(", ", {surname, firstName, born}) : fullName},
        {"identity",
         person ? joined(", ", {surname, firstName, born}) : joined(", ", {text("NazwaPelnaPIT"), text("Regon")})},
        {"allNames", person ? OwnerNameAndSecondName(surname, firstName, text("Drugie imię")) : fullName},
        {"shortName", person ? joined(", ", {text("Imię ojca"), text("Imię matki")}) : text("Nazwa")},
    };
    for (const auto &[name, value] : names)
        values.set(QString("subject.") + name, value);
    addAddress(values, "subject", subject, person ? "Z " : "");
}

} // namespace

std::vector<Row> accountsToPrint(const std::vector<Row> &accounts)
{
    std::vector<Row> printed;
    // Two passes put the default accounts first and keep the given order within each group. A
    // default account is printed whatever its status; the status only holds back the others.
    for (const bool isDefault : {true, false})
        for (const Row &account : accounts)
            if (account["Domyślny"].asBoolean() == isDefault
                && (isDefault || account["NIP2Status"].asInteger() < NotPrinted))
                printed.push_back(account);
    return printed;
}

std::vector<Row> placesToPrint(const std::vector<Row> &places)
{
    std::vector<Row> printed = places;
    // Nothing is left out here. A stable partition keeps the given order among the places that are
    // not default.
    std::ranges::stable_partition(printed, [](const Row &place) { return place["Domyslny"].asBoolean(); });
    return printed;
}

MainForm mainFormOf(const Registrant &registrant)
{
    // Accounts first, then places. The pair has to match what the main form's pages really print,
    // since list() numbers the attachments' entries from it.
    return registrant.naturalPerson() ? MainForm{3, 2} : MainForm{2, 1};
}

Row registrationValues(const Registrant &registrant, const Row &answers, QDate today)
{
    // The answers go in first, so a value set below replaces an answer of the same name.
    Row values = answers;
    values.set("filled", true);
    values.set("today", today);
    values.set("ownFirm", registrant.ownFirm);
    values.set("foreigner", 2); // his place among the kinds of taxpayers
    take(values, "firm", registrant.firm, firmColumns);
    addBooks(values, registrant.firm);
    const bool inFull = registrant.firm["@USFullName"].asBoolean();
    values.set("firm.office", taxOfficeName(registrant.firm, inFull));
    addAddress(values, "seat", registrant.firm);
    addAddress(values, "books", registrant.firm, "B ");
    if (registrant.owner)
        addOwner(values, *registrant.owner, inFull);
    values.set("sent.VAT-R", registrant.lastVatR);
    values.set("sent.VAT-Z", registrant.lastVatZ);

    for (int i = 0; i < int(registrant.accounts.size()); ++i) {
        const Row &account = registrant.accounts[size_t(i)];
        // Names count from 1 and the vector from 0: the first account is account1, as the page
        // functions expect.
        const QString name = "account" + QString::number(i + 1);
        take(values, name, account, "Bank");
        values.set(name + ".number", wholeAccountNumber(account["Konto"].asString()));
        const bool isTyped = !(account["Konto"].asString() + account["Bank"].asString()).isEmpty();
        values.set(name + ".there", isTyped); // every firm has a first one, which can be empty
        values.set(name + ".holder", holder(registrant.firm));
        values.set(name + ".closed", account["NIP2Status"].asInteger() == Closed);
        // Being the default is not enough: the text of the currency must also begin with PLN.
        values.set(name + ".forRefunds",
                   account["Domyślny"].asBoolean() && account["Waluta"].asString().startsWith("PLN"));
    }
    for (int i = 0; i < int(registrant.places.size()); ++i) {
        const QString name = "place" + QString::number(i + 1);
        take(values, name, registrant.places[size_t(i)], "Wazny_od;Aktywny;Adres_nietypowy");
        addAddress(values, name, registrant.places[size_t(i)]);
    }
    values.set("secondPlace", registrant.secondPlace.has_value());
    if (registrant.secondPlace) {
        addAddress(values, "second", *registrant.secondPlace);
        take(values, "second", *registrant.secondPlace, "Adres_nietypowy");
    }
    values.set("accountsFit", registrant.accounts.size() <= 5);
    const MainForm shown = mainFormOf(registrant);
    values.set("accounts", int(registrant.accounts.size()));
    values.set("places", int(registrant.places.size()));
    values.set("accountsShown", shown.accounts);
    values.set("placesShown", shown.places);
    // Uses the same counts and room as list(). Seven accounts on a main form that shows two leave
    // five for NIP-B.
    values.set("NIP-B", attachmentCount(int(registrant.accounts.size()), shown.accounts, accountsOnNipB));
    values.set("NIP-C", attachmentCount(int(registrant.places.size()), shown.places, placesOnNipC));
    // Without this test a natural person with no owner entered would make addSubject() throw.
    if (registrant.owner || !registrant.naturalPerson())
        addSubject(values, registrant);
    return values;
}

QString wholeAccountNumber(const QString &typed)
{
    const QString digits = BankAccountToDigits(typed);
    // One letter anywhere, even in a leading PL, counts as foreign, and the text is returned just
    // as it was typed.
    const bool foreign = std::ranges::any_of(typed, [](QChar sign) { return sign.isLetter(); });
    const QString check = NrbCheckDigits(typed, AccountText::Whole);
    // Only a number of 24 digits gets check digits put in front, which makes 26. One typed with 26
    // keeps its own, and IsValidNrb() then decides whether they fit; whatever fails is returned as
    // typed, empty text included.
    const QString whole = digits.size() == 24 ? check + digits : digits;
    if (foreign || whole.size() != 26 || !IsValidNrb(whole))
        return typed;
    // The length is known to be 26 here, so this gives two digits and then six groups of four,
    // starting at 2, 6 and so on up to 22.
    QString grouped = whole.first(2);
    for (int at = 2; at < whole.size(); at += 4)
        grouped += ' ' + whole.mid(at, 4);
    return grouped;
}
