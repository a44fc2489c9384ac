#include "maintenance/restoring.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/formats.h"
#include "base/polish.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/session.h"
#include "data/databasefolder.h"
#include "engine/copies.h"
#include "engine/fileconnection.h"
#include "import/conversion.h"
#include "import/oldpack.h"
#include "import/oldtable.h"
#include "maintenance/coding.h"
#include "maintenance/volumes.h"
#include "maintenance/zipfile.h"
#include <QDir>
#include <QScopeGuard>

namespace {

const QString tablesFile = "lidvar.db";

QString workFolder()
{
    return session().tempFolder + "/ODTWARZANIE";
}

/// Of the closed format that earlier programs used.
void refuseSqx(const QString &file)
{
    QFile archive(file);
    if (archive.open(QIODevice::ReadOnly) && archive.read(12).mid(7) == "-sqx-")
        throw Error("To archiwum ma zamknięty format SQX, którego ten program nie odczytuje.\r\n\r\n"
                    "Odtwórz je w programie, w którym powstało, a potem przenieś dane poleceniem\r\n"
                    "Zbiory-Narzędzia-Konwersja danych z wcześniejszej wersji.");
}

/// The verification lays its copies into the folder that they hold.
ArchiveInfo::Part partOfSafetyCopy(const QString &file)
{
    if (const int firm = firmOfFolder(QFileInfo(file).path()))
        return {firm, {}};
    return QFileInfo(file).fileName().startsWith("VDANE", Qt::CaseInsensitive)
        ? ArchiveInfo::Part{session().firm().number, session().firm().name}
        : ArchiveInfo::Part();
}

const QStringList packNames{"Bin.rpk", "Dane*.rpk"};

QString packOf(const QString &file, const ArchiveInfo::Part &part)
{
    return findPath(QFileInfo(file).path() + (part.firm == 0 ? "/Bin" : "/Dane" + QString::number(part.firm)) + ".rpk");
}

/// A neighbour that is damaged is no part of it.
QList<ArchiveInfo::Part> partsBeside(const QString &file)
{
    QList<ArchiveInfo::Part> parts;
    for (const QFileInfo &pack : QFileInfo(file).dir().entryInfoList(packNames, QDir::Files, QDir::Name))
        try {
            const int firm = pack.baseName().mid(4).toInt();
            const OldPack part(pack.filePath());
            if (part.isGeneral() == (firm == 0))
                parts.append({firm, firm == 0 ? QString() : part.firm});
        } catch (const Error &) {
        }
    return parts;
}

ArchiveInfo readOldPacks(const QString &file)
{
    const OldPack chosen(file);
    const QList<ArchiveInfo::Part> parts = partsBeside(file);
    if (parts.isEmpty())
        throw Error("Archiwum wcześniejszego programu musi mieć swoją nazwę: Bin.rpk albo Dane z numerem firmy, na "
                    "przykład Dane1.rpk.");
    return {chosen.program,
            chosen.version.section(u' ', 0, 0),
            chosen.user,
            chosen.started.left(10),
            chosen.started.mid(11),
            false,
            parts,
            {chosen.description}};
}

void checkPackDates(const QString &file, const QList<Restoring::Choice> &choices)
{
    QSet<QString> days;
    for (const auto &[part, firm] : choices)
        days << OldPack(packOf(file, part)).started.left(10);
    if (days.size() > 1
        && ConfirmMsg("Data archiwizacji danych ogólnych (definicji) jest różna od daty archiwizacji danych firmy."
                      "\r\nZezwolić na odtwarzanie danych?")
            != Answer::Yes)
        throw AbortError();
}

void unpack(const QString &file, const QString &password, const QString &folder)
{
    ForceFolders(folder);
    for (ZipReader zip(file, password); zip.next();)
        zip.extractTo(folder + '/' + checkedFileName(zip.name()));
    if (!QFileInfo(folder + '/' + tablesFile).isFile())
        throw Error("Archiwum nie zawiera danych: " + QFileInfo(folder).fileName());
}

QStringList firmsOf(const QString &unpacked)
{
    QStringList keys;
    if (const QString file = oldTablesIn(unpacked).value("FIRM"); !file.isEmpty()) {
        OldTable firms(file);
        const qsizetype key = std::ranges::find(firms.columns(), "@I", &ColumnDef::name) - firms.columns().begin();
        firms.read([&](const QVariantList &row) { keys << row.value(key).toString(); });
        return keys;
    }
    FileConnection archived(unpacked + '/' + tablesFile, SQLITE_OPEN_READONLY);
    for (const QStringList &row : archived.texts(R"(SELECT "@I" FROM FIRM)"))
        keys << row.first();
    return keys;
}

void askAboutDamage(const QString &pack)
{
    if (!confirmed("Archiwum " + pack
                   + " zmieniło się od czasu, gdy powstało (niezgodna suma kontrolna).\r\nJego dane mogą być błędne, "
                     "także kwoty.\r\n\r\nKontynuować?"))
        throw AbortError();
}

/// Firms of the database that the archive's general data don't have would be out of reach.
void askAboutLostFirms(const QString &unpacked)
{
    const QStringList known = firmsOf(unpacked);
    QStringList lost;
    for (const QVariantList &row : database().select(R"(SELECT "@I","Nazwa" FROM bin."FIRM" ORDER BY "Nazwa")"))
        if (!known.contains(row[0].toString()))
            lost << PolishUpperCase(row[1].toString());
    constexpr int most = 10;
    if (!lost.isEmpty()
        && !confirmed("Archiwum nie zna firm, które są teraz w programie:\r\n" + lost.mid(0, most).join("\r\n")
                      + (lost.size() > most ? QString("\r\ni innych (razem %1)").arg(lost.size()) : QString())
                      + "\r\n\r\nPo odtworzeniu danych ogólnych nie będzie ich na liście. Kontynuować?"))
        throw AbortError();
}

} // namespace

ChosenArchive ChosenArchive::read(const QString &file, const std::function<QString(const QString &name)> &askFolder)
{
    if (file.isEmpty())
        throw Error("Nieokreślony plik archiwum");
    if (!QFileInfo(file).isFile())
        throw Error("Taki plik nie istnieje");
    refuseSqx(file);
    const auto isCalled = [&](const char *suffix) { return file.endsWith(QLatin1String(suffix), Qt::CaseInsensitive); };
    if (isCalled(".apk"))
        throw Error("Wybrane archiwum zawiera dane anonimowe (pozbawione danych osobowych). Archiwum takie jest "
                    "przeznaczone do serwisowania danych i nie może być odtwarzane bezpośrednio.");
    DeleteFolderTree(workFolder());
    if (isCalled(".rpk"))
        return {file, readOldPacks(file), Kind::OldPacks};
    ChosenArchive chosen{gatherVolumes(file, workFolder() + "/WOLUMINY", askFolder), {}, Kind::Archive};
    constexpr qint64 longestInfo = 1 << 20;
    bool found = false;
    for (ZipReader zip(chosen.file); !found && zip.next();) {
        found = zip.name() == "ainfo.bak";
        if (found)
            chosen.info = ArchiveInfo::read(zip.contents(longestInfo));
        if (zip.name() == tablesFile)
            chosen.kind = Kind::SafetyCopy;
    }
    if (!found && chosen.kind != Kind::SafetyCopy)
        throw Error("Archiwum nie zawiera pliku informacyjnego");
    if (!found) {
        const QDateTime made = QFileInfo(file).lastModified();
        chosen.info = {ProgramName,
                       ProgramVersion,
                       "weryfikacja bazy danych",
                       formatDate(made.date()),
                       made.toString("HH:mm:ss"),
                       false,
                       {partOfSafetyCopy(file)},
                       {}};
    }
    if (!samePolishText(chosen.info.program, ProgramName))
        throw Error("Archiwum z innego programu");
    return chosen;
}

int compareGenerations(const QString &archive, const QString &program)
{
    const auto generation = [](const QString &version) { return version.left(1) + version.mid(2, 1); };
    return QString::compare(generation(archive), generation(program));
}

int firmToRestore(const ArchiveInfo::Part &part)
{
    QString sameNumber;
    int sameName = 0;
    for (const QVariantList &row : database().select(R"(SELECT "@I","Nazwa" FROM bin."FIRM")")) {
        const int number = row[0].toInt();
        const QString name = row[1].toString();
        if (number == part.firm && (part.name.isEmpty() || samePolishText(name, part.name)))
            return number;
        if (number == part.firm)
            sameNumber = name;
        if (samePolishText(name, part.name))
            sameName = number;
    }
    if (sameName > 0) {
        if (ConfirmMsg(QString("Firma %1 ma w archiwum numer %2, a w tej bazie danych numer %3.\r\n"
                               "Odtworzyć jej dane pod numerem %3?")
                           .arg(PolishUpperCase(part.name))
                           .arg(part.firm)
                           .arg(sameName))
            == Answer::Yes)
            return sameName;
        throw AbortError();
    }
    if (sameNumber.isEmpty())
        throw Error("Firmy " + PolishUpperCase(part.name)
                    + " nie ma w tej bazie danych.\r\nOdtwórz także dane ogólne albo najpierw dodaj tę firmę.");
    if (!confirmed("Archiwum zawiera dane firmy " + PolishUpperCase(part.name) + ", a firma o numerze "
                   + QString::number(part.firm) + " to " + PolishUpperCase(sameNumber)
                   + ".\r\nOdtworzenie danych z tego archiwum spowoduje utratę jej danych.\r\n\r\nKontynuować?"))
        throw AbortError();
    return part.firm;
}

/// The folder's own archive, taken out of the whole one.
static void extractPart(const ChosenArchive &archive, const ArchiveInfo::Part &part, const QString &target)
{
    ZipReader zip(archive.file);
    while (zip.next())
        if (zip.name() == part.file())
            return zip.extractTo(target);
    throw Error("Archiwum nie zawiera danych: " + part.text());
}

void Restoring::checkPassword() const
{
    if (!archive.info.encrypted)
        return;
    const QString packed = workFolder() + "/haslo.bak";
    ForceFolders(workFolder());
    extractPart(archive, choices.first().part, packed);
    ZipReader zip(packed, password);
    if (zip.next())
        zip.read([](QByteArrayView) {});
}

void Restoring::run() const
{
    if (archive.kind == ChosenArchive::Kind::OldPacks)
        checkPackDates(archive.file, choices);
    const QString staging = workFolder() + "/DANE";
    DeleteFolderTree(staging);
    const auto cleared = qScopeGuard([&] { showErrors([&] { DeleteFolderTree(staging); }); });
    Conversion conversion{ConverterParameters::ofSession("WINDOWS")};
    conversion.parameters.archive = ConverterParameters::Archive::Dane;
    const Progress progress(1, 100, "Odtwarzanie", "Dekompresja archiwum", Progress::NoBreak);
    QList<Choice> ordered = choices;
    std::ranges::stable_sort(ordered, {}, [](const Choice &choice) { return choice.part.firm; }); // BIN first
    for (const auto &[part, firm] : ordered) {
        const QString unpacked = staging + '/' + part.folder();
        if (archive.kind == ChosenArchive::Kind::SafetyCopy) {
            unpack(archive.file, password, unpacked);
        } else if (archive.kind == ChosenArchive::Kind::OldPacks) {
            if (const QString pack = packOf(archive.file, part); !OldPack(pack).unpackInto(unpacked))
                askAboutDamage(pack);
        } else {
            const QString packed = staging + '/' + part.file();
            ForceFolders(staging);
            extractPart(archive, part, packed);
            unpack(packed, password, unpacked);
            QFile::remove(packed);
        }
        if (part.firm == 0)
            askAboutLostFirms(unpacked);
        const QString place = database().root() + '/' + ArchiveInfo::Part{part.firm == 0 ? 0 : firm, {}}.folder();
        if (archive.info.coded && decode) {
            copyTablesTo(database(), place, staging + "/obecne.db");
            DecodeTexts(unpacked + '/' + tablesFile, staging + "/obecne.db");
        }
        conversion.folders.append({unpacked, place});
    }
    ProgressStep("Odtwarzanie danych");
    conversion.onTable = [](const QString &, int done, int all) { ProgressSetPosition(done * 100 / std::max(all, 1)); };
    conversion.run();
}
