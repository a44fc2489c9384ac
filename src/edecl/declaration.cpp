#include "edecl/declaration.h"

#include "base/errors.h"
#include "base/text.h"
#include <QFile>

const char *const truthStatement = "Oświadczam, że są mi znane przepisy Kodeksu karnego skarbowego o odpowiedzialności "
                                   "za podanie danych niezgodnych z rzeczywistością.";

QString Instruction::text(int box) const
{
    return QString(
               "%1 niewpłacenia w obowiązującym terminie kwoty z poz.%2 lub wpłacenia jej w %3 niniejsza deklaracja "
               "stanowi podstawę do wystawienia tytułu wykonawczego, zgodnie z przepisami ustawy z dnia 17 czerwca "
               "1966 r. o postępowaniu egzekucyjnym w administracji (Dz.U. z 2005 r. Nr 229, poz.1954, z %4")
        .arg(opening)
        .arg(box)
        .arg(amount, ending);
}

QString oneLine(QString text)
{
    text.replace("\r\n", " ").replace('\r', ' ').replace('\n', ' ');
    return text.replace("&amp;", "&");
}

XmlNode addAttachment(const XmlNode &attachment, const char *form, int variant, const char *schemaVersion)
{
    const XmlNode header = attachment["Naglowek"];
    const XmlNode code = header["KodFormularza"];
    code["kodSystemowy"] = QString("%1 (%2)").arg(form).arg(variant);
    if (schemaVersion)
        code["wersjaSchemy"] = schemaVersion;
    code = form;
    header["WariantFormularza"] = variant;
    return attachment["PozycjeSzczegolowe"];
}

void addCorrectionReason(const XmlNode &declaration, const QString &reason, const char *schemaVersion)
{
    addAttachment(declaration["Zalaczniki"]["Zalacznik_ORD-ZU"], "ORD-ZU", 2, schemaVersion)["P_13"] = oneLine(reason);
}

XmlElement authorizationData(const Taxpayer &person, Currency previousIncome)
{
    const QString nip = DigitsOnly(person.nip);
    const QString pesel = DigitsOnly(person.pesel);
    if (nip.isEmpty() && pesel.isEmpty())
        throw Error(ErrorKind::FieldRequired, "Brak numeru NIP podatnika");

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

void writeDeclaration(const QString &path, const std::function<XmlElement()> &build, bool versionLine)
{
    if (QFile::exists(path) && !QFile::remove(path))
        throw Error(ErrorKind::FileError, "Nie można usunąć poprzedniego pliku " + path);
    saveXml(path, build(), versionLine);
}
