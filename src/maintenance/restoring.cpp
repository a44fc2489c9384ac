#include "maintenance/restoring.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/formats.h"
#include "base/mapped.h"
#include "base/polish.h"
#include "base/text.h"
#include "core/exceptions.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/requiredvalues.h"
#include "core/secrets.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "database/databasefolder.h"
#include "engine/catalogue.h"
#include "engine/copies.h"
#include "engine/files/fileconnection.h"
#include "engine/files/repair.h"
#include "engine/firmfolder.h"
#include "firms/currentfirm.h"
#include "firms/firmfiles.h"
#include "firms/vatofdocuments.h"
#include "import/oldpack.h"
#include "import/oldtable.h"
#include "maintenance/archivesigns.h"
#include "maintenance/archiving.h"
#include "maintenance/arrivingfirm.h"
#include "maintenance/coding.h"
#include "maintenance/keptrows.h"
#include "maintenance/oldpacks.h"
#include "maintenance/replaceddata.h"
#include "maintenance/replacedwork.h"
#include "maintenance/volumes.h"
#include "maintenance/zipfile.h"
#include <QRandomGenerator>
#include <QScopeGuard>

namespace {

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

void unpack(const QString &file, const QString &password, const QString &folder)
{
    ForceFolders(folder);
    for (ZipReader zip(file, password); zip.next();)
        zip.extractTo(folder + '/' + checkedFileName(zip.name()));
    if (!QFileInfo(folder + '/' + tablesFile).isFile())
        throw Error("Archiwum nie zawiera danych: " + QFileInfo(folder).fileName());
    FileConnection(folder + '/' + tablesFile).dropPrograms();
}

/// What tells a firm from another one, whatever its number is.
struct FirmIdentity {
    QString name;
    QString nip; ///< "" where another firm has it, too, as the second business of one owner does
    QDateTime made; ///< when its card was

    bool isSameAs(const FirmIdentity &other) const
    {
        return samePolishText(name, other.name) || (!nip.isEmpty() && nip == other.nip);
    }
    /// With the same number, its card tells it even under another name.
    bool isSameCardAs(const FirmIdentity &other) const
    {
        return isSameAs(other) || (made.isValid() && made == other.made);
    }
};

using Firms = QMap<int, FirmIdentity>; ///< by number

Firms withOwnNips(Firms firms)
{
    QHash<QString, int> uses;
    for (FirmIdentity &firm : firms) {
        firm.nip = StripSeparators(firm.nip);
        ++uses[firm.nip];
    }
    for (FirmIdentity &firm : firms)
        if (uses[firm.nip] > 1)
            firm.nip.clear();
    return firms;
}

Firms firmsOf(const QString &unpacked)
{
    Firms firms;
    if (const QString file = oldTablesIn(unpacked).value("FIRM"); !file.isEmpty()) {
        OldTable table(file);
        const auto place = [&](const char *column) {
            return std::ranges::find(table.columns(), column, &ColumnDef::name) - table.columns().begin();
        };
        const qsizetype key = place("@I"), name = place("Nazwa"), nip = place("NIP"), made = place("@F7DataCzas");
        table.read([&](const QVariantList &row) {
            firms.insert(row.value(key).toInt(),
                         {row.value(name).toString(), row.value(nip).toString(), row.value(made).toDateTime()});
        });
        return withOwnNips(firms);
    }
    FileConnection archived(unpacked + '/' + tablesFile, FileConnection::Read);
    for (const QStringList &row : archived.texts(R"(SELECT "@I","Nazwa","NIP","@F7DataCzas" FROM FIRM)"))
        firms.insert(row[0].toInt(), {row[1], row[2], QDateTime::fromString(row[3], Qt::ISODate)});
    return withOwnNips(firms);
}

Firms presentFirms()
{
    Firms firms;
    for (const auto &[number, name, nip, made] :
         rowsOf<int, QString, QString, QDateTime>(R"(SELECT "@I","Nazwa","NIP","@F7DataCzas" FROM bin."FIRM")"))
        firms.insert(number, {name, nip, made});
    return withOwnNips(firms);
}

/// Its number among `others`, where it can have another one; 0 when it isn't there.
int numberAmong(const Firms &others, int number, const FirmIdentity &firm)
{
    if (others.contains(number) && others[number].isSameCardAs(firm))
        return number;
    for (const auto &[other, identity] : others.asKeyValueRange())
        if (identity.isSameAs(firm))
            return other;
    return 0;
}

/// Books that stay would get the name, the tax number and the owners of the archive's firm of that number.
void refuseStrangersOnBooks(const Firms &archived, const QList<Restoring::Choice> &restored)
{
    for (const auto &[number, firm] : presentFirms().asKeyValueRange())
        if (archived.contains(number) && !archived[number].isSameAs(firm)
            && std::ranges::find(restored, number, &Restoring::Choice::firm) == restored.end())
            throw Error(
                QString("Firma o numerze %1 to w archiwum %2, a w tej bazie danych %3.\r\n"
                        "Po odtworzeniu danych ogólnych jej księgi nosiłyby nazwę innej firmy.\r\n\r\n"
                        "Odtwórz wybraną firmę bez danych ogólnych.")
                    .arg(QString::number(number), PolishUpperCase(archived[number].name), PolishUpperCase(firm.name)));
}

/// General data of another office have other contractors and currencies under the numbers that the books name.
void refuseUnknownFirms(const Firms &archived, const QList<ArchiveInfo::Part> &firms)
{
    for (const ArchiveInfo::Part &firm : firms)
        if (!archived.value(firm.firm).isSameAs({firm.name, {}, {}}))
            throw Error("Dane ogólne w Bin.rpk nie znają firmy " + PolishUpperCase(firm.name)
                        + ": pochodzą z innej bazy danych.\r\n\r\n"
                          "Obok archiwum firmy musi leżeć Bin.rpk, który powstał razem z nim.");
}

/// Those whose books stay, while their cards become the archive's.
QList<int> firmsThatStay(const Firms &archived, const QList<Restoring::Choice> &restored)
{
    QList<int> staying = presentFirms().keys();
    staying.removeIf([&](int firm) {
        return !archived.contains(firm)
            || std::ranges::find(restored, firm, &Restoring::Choice::firm) != restored.end();
    });
    return staying;
}

/// An archive for one client has none. Who works here keeps his own. Where ADMIN has one, nobody comes in without: he
/// gives the others theirs, and this answers who they are.
QStringList keepPasswords(const QString &unpacked)
{
    if (!pathExists(unpacked + '/' + tablesFile) || isDatabaseOnServer()) // which keeps them itself
        return {};
    FileConnection archived(unpacked + '/' + tablesFile);
    if (!archived.texts(R"(SELECT 1 FROM USERS WHERE "Haslo" IS NOT NULL)").isEmpty())
        return {};
    const bool guarded = !database().value(R"(SELECT "Haslo" FROM bin."USERS" WHERE "@I"=1)").isNull();
    QStringList strangers;
    for (const QStringList &user : archived.texts(R"(SELECT "@I","Nazwa" FROM USERS)")) {
        const int number = user[0].toInt(); // 1 is ADMIN, whatever he is called
        const QList<QVariantList> own = database().select(
            R"(SELECT "Haslo" FROM bin."USERS" WHERE "@I"=?1 AND (?1=1 OR "Nazwa"=?2))", {number, user[1]});
        QString password = own.value(0).value(0).toString();
        if (own.isEmpty() && guarded) {
            password = hashPassword(QString::number(QRandomGenerator::system()->generate64(), 36));
            strangers << PolishUpperCase(user[1]);
        }
        if (!password.isEmpty())
            archived.exec(QString(R"(UPDATE USERS SET "Haslo"='%2' WHERE "@I"=%1)")
                              .arg(QString::number(number), password.replace("'", "''")));
    }
    return strangers;
}

/// Firms of the database that the archive's general data don't have go, and so do books that have another number there
/// while the archive's own don't come.
void askAboutLostFirms(const Firms &archived, const QList<Restoring::Choice> &restored)
{
    QStringList lost;
    for (const auto &[number, firm] : presentFirms().asKeyValueRange()) {
        const int same = numberAmong(archived, number, firm);
        const bool isKept = same == number
            || (same != 0 && std::ranges::find(restored, same, &Restoring::Choice::firm) != restored.end());
        if (isKept || isUnusedFirstFirm(number, firm.name))
            continue;
        QString why;
        if (same != 0)
            why = QString(" (ma tam numer %1, a jej ksiąg nie wybrano)").arg(same);
        else if (archived.contains(number))
            why = " (jej miejsce zajmie " + PolishUpperCase(archived[number].name) + ')';
        lost << PolishUpperCase(firm.name) + why;
    }
    std::ranges::sort(lost, [](const QString &a, const QString &b) { return comparePolish(a, b) < 0; });
    if (!lost.isEmpty()
        && !confirmed("Archiwum nie zna firm, które są teraz w programie:\r\n" + firstLines(lost)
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
        found = zip.name() == ArchiveInfo::fileName;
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

int firmToRestore(const ArchiveInfo::Part &part, bool canBeAdded)
{
    QString sameNumber;
    int sameName = 0;
    for (const auto &[number, name] : rowsOf<int, QString>(R"(SELECT "@I","Nazwa" FROM bin."FIRM")")) {
        if (number == part.firm && (part.name.isEmpty() || samePolishText(name, part.name)))
            return number;
        if (number == part.firm)
            sameNumber = name;
        if (samePolishText(name, part.name))
            sameName = number;
    }
    if (sameName > 0) {
        if (userAgrees(QString("Firma %1 ma w archiwum numer %2, a w tej bazie danych numer %3.\r\n"
                               "Odtworzyć jej dane pod numerem %3?")
                           .arg(PolishUpperCase(part.name))
                           .arg(part.firm)
                           .arg(sameName)))
            return sameName;
        throw AbortError();
    }
    if (canBeAdded
        && userAgrees("Firmy " + PolishUpperCase(part.name)
                      + " nie ma w tej bazie danych.\r\n\r\nDodać ją z archiwum?"))
        return Restoring::newFirm;
    if (canBeAdded && sameNumber.isEmpty())
        throw AbortError();
    if (sameNumber.isEmpty())
        throw Error("Firmy " + PolishUpperCase(part.name) + " nie ma w tej bazie danych.\r\nNajpierw dodaj tę firmę.");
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
            return zip.copyTo(target);
    throw Error("Archiwum nie zawiera danych: " + part.text());
}

void ChosenArchive::check(const QList<ArchiveInfo::Part> &parts, const QString &password) const
{
    if (kind == Kind::OldPacks) {
        for (const ArchiveInfo::Part &part : parts)
            checkOldPassword(file, part, password);
        checkOldPacks(file, parts);
    } else if (info.encrypted) {
        const QString packed = workFolder() + "/haslo.bak";
        ForceFolders(workFolder());
        extractPart(*this, parts.first(), packed);
        ZipReader zip(packed, password);
        if (zip.next())
            zip.read([](QByteArrayView) {});
    }
}

/// The card that came with a firm's part, as a database of its own beside it. "" when there is none.
static QString takeCard(const QString &unpacked)
{
    const QString folder = unpacked + ".karta";
    if (!pathExists(unpacked + '/' + firmCardFile))
        return {};
    ForceFolders(folder + "/BIN");
    RenameFileReplacing(unpacked + '/' + firmCardFile, folder + "/BIN/" + tablesFile);
    FileConnection(folder + "/BIN/" + tablesFile).dropPrograms();
    if (pathExists(unpacked + '/' + firmSettingsFile))
        RenameFileReplacing(unpacked + '/' + firmSettingsFile, folder + '/' + firmSettingsFile);
    return folder;
}

static int freeNumberAfter(const QList<ArrivingFirms::Place> &taken)
{
    int number = 0;
    do
        number = freeFirmNumber(number + 1);
    while (firmFolderExists(database(), folderOfFirm(number))
           || std::ranges::find(taken, number, &ArrivingFirms::Place::number) != taken.end());
    return number;
}

static QString sectionOf(int firm)
{
    return "Firma_" + QString::number(firm);
}

/// What program.ini said of them where they come from.
static void takeSettings(const ArrivingFirms::Place &firm)
{
    const QString file = firm.card + '/' + firmSettingsFile;
    if (!firm.isNew || !pathExists(file))
        return;
    const IniFile archived = IniFile::load(file);
    const QString section = sectionOf(firm.archivedNumber);
    programIni().update([&](IniFile &settings) {
        for (const QString &key : archived.keys(section))
            settings.write(sectionOf(firm.number), key, archived.readString(section, key));
    });
}

namespace {

/// One restoring. Its steps stand in the order in which they are taken; until `convert` the database is as it was.
class RestoringRun {
public:
    RestoringRun(const Restoring &asked, const QString &staging)
        : m_asked(asked), m_staging(staging),
          m_ordered(asked.choices), m_conversion{ConverterParameters::ofSession("WINDOWS")}
    {
        std::ranges::stable_sort(m_ordered, {}, [](const Restoring::Choice &choice) { return choice.part.firm; });
        m_withGeneral = m_ordered.first().part.firm == 0; // BIN first
        m_conversion.parameters.archive = ConverterParameters::Archive::Dane;
        m_conversion.user = asked.user;
        m_conversion.sameUsers = asked.archive.info.coded && asked.decode;
    }

    void unpackAll()
    {
        if (m_asked.archive.kind == ChosenArchive::Kind::OldPacks)
            unpackOldPacks();
        for (const auto &[part, chosen] : m_ordered) {
            const QString unpacked = m_staging + '/' + part.folder();
            unpackPart(part, unpacked);
            if (part.firm == 0)
                takeGeneral(unpacked);
            else
                noteOtherFirm(part);
            place(part, chosen, unpacked);
        }
        if (m_withGeneral)
            for (const int firm : m_present.keys())
                if (!m_archived.contains(firm) && !m_leaving.contains(firm)) {
                    m_leaving << firm;
                    m_conversion.removed << folderOfFirm(firm);
                }
    }

    void askAboutWork() const
    {
        QStringList work; // what was done here since then
        if (m_withGeneral)
            for (const QString &done : lostWork(m_staging + "/BIN/" + tablesFile, database().installationFolder()))
                work << "- " + done;
        for (const int firm : m_leaving)
            if (m_present.contains(firm)) {
                const int same = m_withGeneral ? numberAmong(m_archived, firm, m_present[firm]) : 0;
                for (const QString &done : lostWork(m_books.value(same ? same : firm), folderOfFirm(firm)))
                    work << "- " + PolishUpperCase(m_present[firm].name) + ": " + done;
            }
        if (!work.isEmpty()
            && !confirmed("Od czasu archiwum wpisano tutaj lub zmieniono:\r\n" + firstLines(work)
                          + "\r\n\r\nPo odtworzeniu tego nie będzie. Pozostanie w archiwum zastąpionych danych. "
                            "Kontynuować?"))
            throw AbortError();
    }

    void convert()
    {
        qint64 size = 0;
        for (const DataConversion::Folder &folder : m_conversion.folders)
            size += SumFileSizes(folder.source + "/*.*");
        checkRoomFor(isDatabaseOnServer() ? m_staging : database().installationFolder() + '/' + tablesFile, size);
        if (m_withGeneral)
            m_conversion.complete = [this](Database &draft) { completeGeneral(draft); };
        ProgressStep("Odtwarzanie danych");
        m_conversion.onTable = [](const QString &, int done, int all) {
            progressSetPosition(done * 100 / std::max(all, 1));
        };
        m_conversion.together = [this] { m_arriving.store(); };
        if (!m_asked.copy.isEmpty())
            m_conversion.parameters.keepPresent = [this] {
                keepReplaced(m_asked.copy, m_leaving, m_asked.archive.file);
            };
        m_conversion.run();
    }

    void tell() const
    {
        for (const DataConversion::Folder &folder : m_conversion.folders)
            showErrors([&] { putSignsInThePast(folder.target); });
        for (const ArrivingFirms::Place &firm : m_arriving.places())
            showErrors([&] {
                takeSettings(firm);
                if (!firm.isNew)
                    warnOfDocumentsWithOtherVat(firm.number, firm.vatPeriods,
                                                "Firma " + PolishUpperCase(m_present.value(firm.number).name)
                                                    + " ma tutaj inne okresy VAT niż tam, gdzie wpisano jej dokumenty");
            });
        if (!m_strangers.isEmpty())
            InfoMsg("Archiwum nie zawiera haseł. Ci użytkownicy zalogują się, gdy ADMIN nada im nowe:\r\n"
                    + m_strangers.join(", "));
        if (const QStringList &firms = m_arriving.withOwnLibraries(); !firms.isEmpty())
            InfoMsg("Kontrahenci, zdarzenia i kontrakty z archiwum są teraz własnymi bibliotekami firmy:\r\n"
                    + firms.join("\r\n") + "\r\n\r\nBiblioteki globalne można włączyć w karcie firmy.");
    }

private:
    /// Of a firm's books or the general data that go: what was done here since both had the same, or ever. `archived`:
    /// those in their place, "" without any. A copy of the verification lies in the folder that it is of.
    QStringList lostWork(const QString &archived, const QString &folder) const
    {
        const bool isItsCopy =
            m_asked.archive.kind == ChosenArchive::Kind::SafetyCopy && QFileInfo(m_asked.archive.file).dir() == folder;
        const QDateTime since = isItsCopy ? m_asked.archive.info.made()
            : pathExists(archived)        ? lastSharedArchive(archived, folder)
                                          : QDateTime();
        if (!since.isValid())
            return workSince(QDate(1900, 1, 1).startOfDay(), folder);
        return keepWhatWasSent(archived, folder) + workSince(since, folder);
    }

    void unpackOldPacks()
    {
        const QList<ArchiveInfo::Part> parts = mapped(m_ordered, &Restoring::Choice::part);
        m_conversion.oldBooks = !m_withGeneral;
        for (const ArchiveInfo::Part &part : m_withGeneral ? parts : QList{ArchiveInfo::Part()} + parts)
            unpackOldPack(m_asked.archive.file, part, m_staging + '/' + part.folder(), m_conversion.faults);
        if (m_conversion.oldBooks) {
            refuseUnknownFirms(firmsOf(m_staging + "/BIN"), parts);
            convertOldBooks(m_staging, parts, m_conversion.faults);
        }
    }

    void unpackPart(const ArchiveInfo::Part &part, const QString &unpacked) const
    {
        if (m_asked.archive.kind == ChosenArchive::Kind::SafetyCopy) {
            unpack(m_asked.archive.file, m_asked.password, unpacked);
        } else if (m_asked.archive.kind == ChosenArchive::Kind::Archive) {
            const QString packed = m_staging + '/' + part.file();
            ForceFolders(m_staging);
            extractPart(m_asked.archive, part, packed);
            unpack(packed, m_asked.password, unpacked);
            QFile::remove(packed);
        }
    }

    void takeGeneral(const QString &unpacked)
    {
        m_archived = firmsOf(unpacked);
        refuseStrangersOnBooks(m_archived, m_asked.choices);
        askAboutLostFirms(m_archived, m_asked.choices);
        m_strangers = keepPasswords(unpacked);
    }

    void noteOtherFirm(const ArchiveInfo::Part &part)
    {
        if (m_withGeneral && !m_archived.contains(part.firm))
            m_conversion.faults.add(part.folder(),
                                    "dane ogólne z archiwum nie znają firmy " + PolishUpperCase(part.name)
                                        + ", nie będzie jej na liście firm");
        else if (const QString name = m_archived.value(part.firm).name;
                 !name.isEmpty() && !samePolishText(name, part.name))
            m_conversion.faults.add(part.folder(),
                                    "to dane firmy " + PolishUpperCase(part.name) + ", a firma o numerze "
                                        + QString::number(part.firm) + " to " + PolishUpperCase(name)
                                        + ". Jeżeli to inne firmy, jej dokumenty wskażą cudzych kontrahentów");
    }

    /// Says which folder of the database it takes, and makes it fit there.
    void place(const ArchiveInfo::Part &part, int chosen, const QString &unpacked)
    {
        int firm = chosen;
        const QString card = takeCard(unpacked);
        if (!card.isEmpty() && !m_withGeneral) {
            firm = chosen == Restoring::newFirm ? freeNumberAfter(m_arriving.places()) : chosen;
            m_arriving.add(card, firm, unpacked + '/' + tablesFile);
        }
        if (firm == Restoring::newFirm)
            throw Error("Archiwum nie zawiera karty firmy " + PolishUpperCase(part.name));
        const QString target = database().root() + '/' + ArchiveInfo::Part{part.firm == 0 ? 0 : firm, {}}.folder();
        if (m_asked.archive.info.coded && m_asked.decode) {
            copyTablesTo(database(), target, m_staging + "/obecne.db");
            decodeTexts(unpacked + '/' + tablesFile, m_staging + "/obecne.db");
            if (const QString settings = unpacked + "/program.ini"; pathExists(settings))
                replaceFile(settings, decodedSettings(IniFile::load(settings).contents(), programIni().read()));
        }
        if (part.firm != 0)
            m_books.insert(firm, unpacked + '/' + tablesFile);
        m_conversion.folders.append({unpacked, target});
        if (chosen != Restoring::newFirm)
            m_leaving << chosen;
    }

    void completeGeneral(Database &draft) const
    {
        keepWhatBooksName(draft, firmsThatStay(m_archived, m_asked.choices));
        try {
            keepLaterRates(draft);
        } catch (const Error &error) {
            if (error.kind != ErrorKind::Corrupt) // the archive is the cure for damaged ones
                throw;
        }
        const QDateTime made = m_asked.archive.info.made(); // the cards are from before it
        for (const auto &[part, firm] : m_asked.choices)
            draft.exec(R"(UPDATE bin."FIRM" SET "LastArchiveDate"=?1,"LastArchiveTime"=?2 WHERE "@I"=?3)",
                       {made.date(), made.time(), part.firm});
    }

    const Restoring &m_asked;
    const QString m_staging;
    QList<Restoring::Choice> m_ordered;
    bool m_withGeneral = false;
    DataConversion m_conversion;
    ArrivingFirms m_arriving;
    const Firms m_present = presentFirms();
    Firms m_archived; ///< of the general data that come along
    QStringList m_strangers; ///< users whom only the archive knows
    QMap<int, QString> m_books; ///< the archive's, by the numbers that they get here
    QList<int> m_leaving; ///< whose data go, with the archive's in their place or without; 0 are the general data
};

} // namespace

void Restoring::run() const
{
    const QString staging = workFolder() + "/DANE";
    DeleteFolderTree(staging);
    const auto cleared = qScopeGuard([&] { showErrors([&] { DeleteFolderTree(staging); }); });
    const Progress progress(1, 100, "Odtwarzanie", "Dekompresja archiwum", Progress::NoBreak);
    RestoringRun restoring(*this, staging);
    restoring.unpackAll();
    restoring.askAboutWork();
    restoring.convert();
    restoring.tell();
}
