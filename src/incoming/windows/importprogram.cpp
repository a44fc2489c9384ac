#include "incoming/windows/importprogram.h"

#include "base/files.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "engine/catalogue.h"
#include "ui/files/dbftable.h"

/// Tells when there is nothing in it.
static QByteArray contentOf(const QString &file, const QString &complaint)
{
    QByteArray content = readFile(findPath(file));
    if (filledLines(content, CodePage::Mazovia).isEmpty()) {
        ErrorMsg(complaint + file);
        throw AbortError();
    }
    return content;
}

static Conversion convertPharmacyFile(const QString &file)
{
    DbfTable records(findPath(file), CodePage::Mazovia);
    records.open();
    return convertPharmacy(
        records, [](const QString &name) { return hasRows(R"(bin."FORMA" WHERE upper("Forma")=upper(?1))", {name}); });
}

static const QStringList &programNames()
{
    return Catalogue::instance().find("FIRM")->column("@ImportDok")->values;
}

int importProgramOfFirm()
{
    if (session().firm().number == 0)
        return -1;
    const int number = DM().CurrentFirmValue("@ImportDok").toInt();
    return number >= 0 && number < programNames().size() ? number : -1;
}

QString importCommandCaption()
{
    const int number = importProgramOfFirm();
    return "Import dokumentów" + (number < 0 ? QString() : " z programu " + programNames()[number]);
}

const ImportProgram &importProgram(int number)
{
    using Files = const QStringList &;
    using Settings = const SubiektChoices &;
    static const ImportProgram programs[]{
        {"frmImpFak", "FAK", {}, "", "", true},
        {"frmImpFak", "FAK", {}, "", "", true},
        {"frmImpSub",
         "SUB",
         {"Plik z danymi"},
         "ETAP I: Konwersja danych z Subiekta",
         "OK. Konwersja Z SUBIEKTA wykonana.",
         true,
         false,
         [](Files files, Settings settings) {
             const auto agree = [](const QString &question) { return userAgrees(question); };
             return convertSubiekt(readFile(findPath(files[0])), settings, agree);
         }},
        {"frmImpApt",
         "APT",
         {"Plik z danymi"},
         "ETAP I: Konwersja danych DBF z systemu Kamsoft",
         "Konwersja DBF wykonana.",
         false,
         false,
         [](Files files, Settings) { return convertPharmacyFile(files[0]); }},
        {"frmProfiPiek",
         "PFP",
         {"Plik z dokumentami", "Plik z pozycjami"},
         "ETAP I: Konwersja danych z systemu ProfiPIEK",
         "Konwersja danych wykonana.",
         false,
         true,
         [](Files files, Settings) {
             const QByteArray documents = contentOf(files[0], "Nie można pliku ");
             return convertProfiPiek(documents, contentOf(files[1], "Nie można odczytać pliku "));
         }},
        {"frmImpComarch",
         "CKL",
         {"Plik z dokumentami"},
         "ETAP I: Konwersja danych z systemu COMARCH Klasyka",
         "Konwersja danych wykonana.",
         false,
         true,
         [](Files files, Settings) { return convertComarch(contentOf(files[0], "Nie można pliku ")); }},
    };
    return programs[std::clamp(number, 0, int(std::size(programs)) - 1)];
}
