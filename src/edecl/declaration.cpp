#include "edecl/declaration.h"

#include "base/errors.h"
#include "base/text.h"
#include "edecl/namespaces.h"
#include <QFile>
#include <QHash>

const char *const truthStatement = "Oświadczam, że są mi znane przepisy Kodeksu karnego skarbowego o odpowiedzialności "
                                   "za podanie danych niezgodnych z rzeczywistością.";

const char *const noReasonYet = "Tu wpisz uzasadnienie...";

QString Instruction::text(int box) const
{
    return QString(
               "%1 niewpłacenia w obowiązującym terminie kwoty z poz.%2 lub wpłacenia jej w %3 niniejsza deklaracja "
               "stanowi podstawę do wystawienia tytułu wykonawczego, zgodnie z przepisami ustawy z dnia 17 czerwca "
               "1966 r. o postępowaniu egzekucyjnym w administracji (Dz.U. %4, z %5")
        .arg(opening)
        .arg(box)
        .arg(amount, journal, ending);
}

void refuseVariant(const QString &form, int variant, bool authorizationData)
{
    const QString name = QString("%1 (%2)").arg(form).arg(variant);
    throw Error("Nie można zapisać e-deklaracji " + name + (authorizationData ? " z danymi autoryzującymi" : "")
                + ": nie są znane kody jej schematu.\r"
                + (authorizationData ? "Można ją podpisać elektronicznie albo wydrukować i złożyć na papierze."
                                     : "Formularz " + name + " można wydrukować i złożyć na papierze."));
}

QString oneLine(QString text)
{
    text.replace("\r\n", " ").replace('\r', ' ').replace('\n', ' ');
    return text.replace("&amp;", "&");
}

static void writeFormCode(const XmlNode &header, const FormCode &code)
{
    const XmlNode form = header["KodFormularza"];
    form["kodSystemowy"] = code.systemName ? code.systemName : QString("%1 (%2)").arg(code.form).arg(code.variant);
    if (form.type().attributes.contains("kodPodatku")) {
        form["kodPodatku"] = code.tax;
        form["rodzajZobowiazania"] = "Z";
    }
    if (code.schemaVersion && *code.schemaVersion)
        form["wersjaSchemy"] = code.schemaVersion;
    form = code.form;
    header["WariantFormularza"] = code.variant;
}

/// A text that the schema may want as a number.
static void writeValue(const XmlNode &node, const QString &value)
{
    bool isNumber = node.type().value != ElementType::Value::Text;
    const qint64 number = isNumber ? value.toLongLong(&isNumber) : 0;
    if (isNumber)
        node = number;
    else
        node = value;
}

void writeHeader(const XmlNode &header, const FormCode &code, const Declaration &declaration, std::optional<int> month)
{
    writeFormCode(header, code);
    const ElementType &type = header.type();
    const bool quarter = type.child("Kwartal") && !(month && type.child("Miesiac"));
    const struct {
        const char *element, *box;
        int value;
    } parts[] = {
        {"CelZlozenia", "purpose", declaration.options.purpose()},
        {"Rok", "Rok", declaration.year()},
        {quarter ? "Kwartal" : "Miesiac", "Miesiac",
         quarter ? declaration.quarter() : month.value_or(declaration.month() + 1)},
    };
    for (const ElementType &child : type.children)
        for (const auto &part : parts)
            if (child.name == part.element) {
                const XmlNode node = header[child.name];
                if (child.attributes.contains("poz"))
                    node["poz"] = "P_" + QString::number(formVariant(code.form, code.variant).boxes->number(part.box));
                writeValue(node, QString::number(part.value));
            }
}

void writePositions(const XmlNode &positions, const FormBoxes &boxes, const QString &first, const QString &end,
                    const std::function<QString(const QString &box)> &valueOf)
{
    for (const QString &box : boxes.names()) {
        const int number = boxes.number(box);
        if (number < boxes.number(first) || (!end.isEmpty() && number >= boxes.number(end)))
            continue;
        if (const QString value = valueOf(box); !value.isEmpty())
            writeValue(positions["P_" + QString::number(number)], value);
    }
}

XmlNode addAttachment(const XmlNode &attachment, const FormCode &code)
{
    writeFormCode(attachment["Naglowek"], code);
    return attachment["PozycjeSzczegolowe"];
}

void addCorrectionReason(const XmlNode &declaration, const QString &reason, const char *schemaVersion)
{
    if (reason.trimmed().isEmpty() || reason.trimmed() == noReasonYet)
        throw Error(ErrorKind::FieldRequired, "Brak uzasadnienia przyczyn korekty (ORD-ZU).");
    addAttachment(declaration["Zalaczniki"]["Zalacznik_ORD-ZU"], {"ORD-ZU", 2, schemaVersion})["P_13"] =
        oneLine(reason);
}

XmlElement authorizationData(const Taxpayer &person, Currency previousIncome)
{
    const QString nip = DigitsOnly(person.nip);
    const QString pesel = DigitsOnly(person.pesel);
    if (nip.isEmpty() && pesel.isEmpty())
        throw Error(ErrorKind::FieldRequired, "Brak numeru NIP podatnika");
    if (previousIncome.sign() < 0)
        throw Error(ErrorKind::InvalidValue, "Przychód za poprzedni rok nie może być ujemny.");

    XmlElement data("DaneAutoryzujace");
    data.add(nip.isEmpty() ? "PESEL" : "NIP", nip.isEmpty() ? pesel : nip);
    data.add("ImiePierwsze", person.firstName);
    data.add("Nazwisko", person.surname);
    data.add("DataUrodzenia", person.born.toString("yyyy-MM-dd"));
    data.add("Kwota", previousIncome.rounded().toString());
    data.qualify("podp");
    data.setAttribute("xmlns:podp", "http://e-deklaracje.mf.gov.pl/Repozytorium/Definicje/Podpis/");
    data.blanksBefore = 2;
    data.space(4, 2);
    return data;
}

XmlElement finishedDocument(const XmlNode &root, const Declaration &declaration, const char *formNamespace,
                            bool takesPersonsData, bool ownPerson)
{
    XmlElement document = root.element();
    if (formNamespace)
        addNamespaces(document, formNamespace, ownPerson);
    if (takesPersonsData && declaration.options.authorizationData)
        document.children.push_back(authorizationData(declaration.taxpayer, declaration.options.previousIncome));
    return document;
}

/// Throws for a text that is longer than the gateway takes.
static void checkLengths(const XmlElement &element)
{
    static const QHash<QString, int> longest{{"PelnaNazwa", 240}, {"ImiePierwsze", 30}, {"Nazwisko", 81},
                                             {"Wojewodztwo", 36}, {"Powiat", 36},       {"Gmina", 36},
                                             {"Ulica", 65},       {"NrDomu", 9},        {"NrLokalu", 10},
                                             {"Miejscowosc", 56}, {"Poczta", 56},       {"KodPocztowy", 8}};
    constexpr int freeText = 3500;
    const int most = longest.value(element.name.section(u':', -1), freeText);
    if (element.text.size() > most)
        throw Error(
            ErrorKind::InvalidValue,
            QString("Tekst jest za długi dla e-deklaracji (najwyżej %1 znaków):\r%2").arg(most).arg(element.text));
    for (const XmlElement &child : element.children)
        checkLengths(child);
}

void writeDeclaration(const QString &path, const std::function<XmlElement()> &build, bool versionLine)
{
    if (QFile::exists(path) && !QFile::remove(path))
        throw Error(ErrorKind::FileError, "Nie można usunąć poprzedniego pliku " + path);
    const XmlElement document = build();
    checkLengths(document);
    saveXml(path, document, versionLine);
}
