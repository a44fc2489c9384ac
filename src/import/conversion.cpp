#include "import/conversion.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/inifile.h"
#include "base/polish.h"
#include "core/copyfiles.h"
#include "core/exceptions.h"
#include "core/firmsections.h"
#include "core/layoutpictures.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/secrets.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "data/prefilled.h"
#include "database/databasefolder.h"
#include "database/replacement.h"
#include "engine/files/repair.h"
#include "import/installations.h"
#include "import/konwert7f.h"
#include "import/oldledger.h"
#include "ledger/oldpayments.h"
#include <QDir>
#include <QRegularExpression>

namespace {

using Archive = ConverterParameters::Archive;

void confirm(const QString &question)
{
    if (!userAgrees(question))
        throw AbortError();
}

bool liesIn(const QString &path, const QString &folder)
{
    const QString outer = QFileInfo(folder).canonicalFilePath();
    return !outer.isEmpty() && (QFileInfo(findPath(path)).canonicalFilePath() + '/').startsWith(outer + '/');
}

/// Answers whether the source is of the target's kind and version.
bool checkInstallations(const Installation &source, const Installation &target, const QString &program)
{
    if (SamePath(source.folder, target.folder))
        throw Error("Wybrałeś takie same katalogi");
    checkSourceFolder(source.folder);
    for (const QString &firm : firmFolderNames(target.folder))
        if (liesIn(source.folder, target.folder + '/' + firm))
            throw Error("Dane źródłowe znajdują się w katalogu " + target.folder + '/' + firm
                        + ", który konwersja kasuje. Przenieś je w inne miejsce.");
    const bool sameKind = samePolishText(source.program, target.program);
    if (!sameKind && !source.program.isEmpty())
        confirm("Rodzaj wybranej bazy danych (" + PolishUpperCase(source.program) + ") różni się od rodzaju programu ("
                + PolishUpperCase(program) + ")\r\n\r\nKontynuować?");
    const QString from = source.version.left(4);
    const QString to = (target.version.isEmpty() ? ProgramVersion : target.version).left(4);
    if (from > to)
        throw Error("W katalogu źródłowym są dane w nowszej wersji niż w docelowym");
    if (from == to && sameKind)
        confirm("Dane z tej samej wersji programu. Przenieść dane bez konwersji?");
    return from == to && sameKind;
}

/// Locks vanish with the program that held them: one that is there is somebody's at work.
void Usun_blokady(ForeignFolder &folder)
{
    if (!folder.lock())
        throw Error("Nie można wykonać konwersji danych znajdujących się w katalogu " + folder.path()
                    + "\r\nUpewnij się, że zamknięte są wszystkie programy korzystające z danych z tego katalogu i "
                      "spróbuj ponownie.");
}

/// "DANE.2" of a folder that must be a firm's in the open database, whether it is there or not.
QString firmFolderName(const QString &target)
{
    const QFileInfo folder(QDir::cleanPath(withSlashes(target)));
    if (!isFirmFolderName(folder.fileName())
        || !(folder.path() == database().root() || SamePath(folder.path(), database().root())))
        throw Error("Zły katalog. Brak poprawnych danych");
    return folder.fileName().toUpper();
}

/// All that will go, also those that no firm of this database is kept in.
QStringList presentFirmFolders()
{
    if (!isDatabaseOnServer())
        return firmFolderNames(database().root());
    return mapped(firmFolders(), [](const QString &folder) { return QFileInfo(folder).fileName(); });
}

/// The default layouts of windows are those of this version.
bool isScreenLayout(const QString &file)
{
    static const QRegularExpression layout(R"(^(800[Bx](Q|600|602)|1024[Bx](Q|762|768))\.ini$)",
                                           QRegularExpression::CaseInsensitiveOption);
    return layout.match(file).hasMatch();
}

/// Settings and logs that are called by a user's number. The log of who converts goes on.
bool belongsToUser(const QString &file)
{
    static const QRegularExpression numbered(R"(^(userQ?\d+(_2)?\.ini|(log|diag)\d+\.txt)$)",
                                             QRegularExpression::CaseInsensitiveOption);
    return numbered.match(file).hasMatch()
        && !samePolishText(file, "log" + QString::number(CurrentUserNumber()) + ".txt");
}

void copyKeys(const IniFile &from, IniFile &to, QStringView section)
{
    for (const QString &key : from.keys(section))
        to.write(section, key, from.readString(section, key));
}

/// One conversion at work: fills a draft, folder by folder, and notes what is to change places.
class Work {
public:
    explicit Work(const DataConversion &conversion)
        : m_conversion(conversion), m_engine(m_replacement.draft(), plainNames())
    {
        m_engine.faults = conversion.faults;
        m_engine.onTable = [this](const QString &path) { show(path, ++m_done); };
    }

    void convertInstallation(bool sameVersion)
    {
        ForeignFolder bin(m_conversion.source + "/BIN");
        const QStringList firms = firmFolderNames(m_conversion.source);
        m_all = tablesIn("BIN") + tablesIn("DANE") * int(firms.size());
        m_engine.sourceFolders = firms;
        convertBin(bin, sameVersion); // its lock keeps programs out of the whole source
        copyPictures();
        if (!QFileInfo(findPath(bin.path() + "/program.ini")).isFile())
            m_engine.faults.add("BIN/program.ini", "brak zbioru. Ustawienia firm i programu trzeba podać na nowo");
        nameFirmsWithoutFolder(firms);
        for (const QString &name : presentFirmFolders())
            m_replacement.remove(name);
        for (const QString &spelled : firms) {
            const QString name = spelled.toUpper();
            ForeignFolder firm(m_conversion.source + '/' + name);
            if (!pathExists(inDraft(name)))
                convertFolder(firm, name, sameVersion);
            else // "dane.1" beside "DANE.1" is nobody's
                m_engine.faults.add(name,
                                    "są dwa takie katalogi. Przeniesiony zostanie "
                                        + QFileInfo(findPath(m_conversion.source + '/' + name)).fileName());
            m_replacement.add(name);
        }
        m_engine.completeOldInstallation(firms);
        Usun_blokady(bin);
    }

    void convertArchive()
    {
        const ConverterParameters &archive = m_conversion.parameters;
        QList<DataConversion::Folder> folders = m_conversion.folders;
        if (folders.isEmpty())
            folders = {{archive.archiveSource, archive.archiveTarget}};
        for (const auto &[source, target] : folders)
            m_all += tablesIn(isInstallation(target) ? "BIN" : "DANE");
        for (const auto &[source, target] : folders) { // one for BIN is called so, whatever the parameters say
            if (m_conversion.folders.isEmpty() && isInstallation(target) != (archive.archive == Archive::Bin))
                throw Error("Zły katalog. Brak poprawnych danych");
            convertFolderOfArchive(source, target);
        }
        for (const QString &folder : m_conversion.removed)
            m_replacement.remove(firmFolderName(folder));
    }

    void convertFolderOfArchive(const QString &from, const QString &target)
    {
        ForeignFolder source(from);
        if (!hasTables(source.path()))
            throw Error("Błąd. Wybrany katalog nie zawiera danych źródłowych");
        if (isInstallation(target))
            return convertBin(source, false);
        // The firm stays the same: so do the other files of its folder, and the count of the keys that were given.
        const QString name = firmFolderName(target);
        const QStringList files = convertFolder(source, name, false);
        for (const QString &file : tableFilesOf(name) + files)
            pathExists(inDraft(file)) ? m_replacement.add(file) : m_replacement.remove(file);
    }

    void putInPlace()
    {
        if (m_conversion.complete) {
            Database draft(m_replacement.draft());
            m_conversion.complete(draft);
        }
        askAboutFaults();
        if (m_engine.isWithoutPasswords() && !isDatabaseOnServer()) // there his login stays
            giveAdminPassword();
        noteBooks();
        if (m_conversion.parameters.keepPresent)
            m_conversion.parameters.keepPresent();
        m_replacement.putInPlace(m_conversion.together);
        if (!m_replacement.newUsers().isEmpty())
            InfoMsg("Serwer nie zna haseł tych użytkowników. Zalogują się, gdy ADMIN nada im nowe:\r\n"
                    + m_replacement.newUsers().join(", "));
        showErrors([this] { m_engine.Sprawdz_i_uzupelnij(); });
        if (m_conversion.oldBooks)
            for (const int firm : m_firms.keys())
                showErrors([&] { MissingRows().addAll(database().root() + "/DANE." + QString::number(firm)); });
        showErrors(settleReplacement);
    }

private:
    static bool isInstallation(const QString &target)
    {
        return target == database().installationFolder() || SamePath(target, database().installationFolder());
    }
    int tablesIn(const QString &name) const { return int(tablesOfFolder(inDraft(name)).size()); }
    void writeInBin(const QString &name, const QByteArray &contents) const
    {
        replaceFile(m_replacement.folder("BIN").entry(name), contents);
    }
    QString inDraft(const QString &name) const { return m_replacement.draft() + '/' + name; }
    QStringList plainNames() const
    {
        return mapped(m_conversion.parameters.plainCopies,
                      [](const QString &entry) { return entry.section(u'.', 0, 0); });
    }
    void show(const QString &path, int done) const
    {
        if (m_conversion.onTable)
            m_conversion.onTable(path, done, m_all);
    }

    /// Into the draft's folder `name`; answers their names there.
    QStringList copyFiles(const ForeignFolder &source, const QString &name, const QStringList &masks) const
    {
        QStringList copied;
        const HeldFolder target = m_replacement.folder(name);
        for (const QString &mask : masks) {
            for (const QFileInfo &file : filesMatching(source.path() + '/' + mask)) {
                // Of an archive only what it says of its firms: where letters go is decided here.
                const bool staysHere = isScreenLayout(file.fileName())
                    || (m_conversion.parameters.isArchive() && samePolishText(file.fileName(), u"administrator.ini"));
                if (name == "BIN" && staysHere)
                    continue;
                copied << name + '/' + file.fileName();
                copyFile(file.filePath(), target.entry(file.fileName()));
            }
        }
        return copied;
    }

    /// The tables of a folder, and the files of `masks`, whose names it answers.
    QStringList convertFolder(ForeignFolder &source, const QString &name, bool sameVersion, QStringList masks = {})
    {
        Usun_blokady(source);
        if (m_conversion.onFolder)
            m_conversion.onFolder(name);
        const int before = m_done;
        show(source.path(), before);
        m_engine.Konwertuj_katalog(source, name, sameVersion);
        m_done = before + tablesIn(name);
        if (name != "BIN")
            m_firms.insert(name.section(u'.', 1).toInt(), m_conversion.oldBooks || !source.hasTables());
        for (const QString &plain : plainNames())
            if (!samePolishText(plain, FileNameWithoutExt(tableFilesOf(name).first())))
                masks << plain + ".*";
        if (m_conversion.withSettings)
            masks << "*.ini";
        return copyFiles(source, name, masks);
    }

    void convertBin(ForeignFolder &source, bool sameVersion)
    {
        folderOfPictures(); // those that came last leave BIN now, not while what is replaced is archived
        const QStringList copied = convertFolder(source, "BIN", sameVersion,
                                                 {"*.mkl", "images.*", "bank.ini", "urzskarb.ini", "dodatkowe.ini"});
        makeProgramIni();
        const QStringList strangers = m_conversion.sameUsers ? unknownToDraft() : QStringList{"firm", "user"};
        m_replacement.addInstallationTables(strangers);
        for (const QString &file : copied + QStringList{"BIN/program.ini"})
            m_replacement.add(file);
        for (const char *file : {"BIN/bank.ini", "BIN/urzskarb.ini"}) // they tell of the dictionaries that go
            m_replacement.remove(file);
        static const QRegularExpression number(R"(\d+)");
        for (const QString &file : sharedFiles("*.*"))
            if (belongsToUser(file)
                && (strangers.contains("user") || strangers.contains("user " + number.match(file).captured())))
                m_replacement.remove("BIN/" + file);
    }

    /// Those of layouts lie beside BIN. They come as archives bring them, to whatever place pictures have here.
    void copyPictures()
    {
        for (const QFileInfo &picture : filesMatching(m_conversion.source + "/IMAGES/*")) {
            const QString name = sharedNameOf(picture);
            copyFile(picture.filePath(), m_replacement.folder("BIN").entry(name));
            m_replacement.add("BIN/" + name);
        }
    }

    /// Firms and users made since the data were sent away: the next ones get their numbers.
    QStringList unknownToDraft() const
    {
        QStringList unknown;
        Database draft(m_replacement.draft());
        for (const auto &[table, owner] : {std::pair{"USERS", "user "}, {"FIRM", "firm "}})
            for (const auto &[id] : rowsOf<int>(QString(R"(SELECT "@I" FROM bin."%1")").arg(table)))
                if (draft.value(QString(R"(SELECT 1 FROM bin."%1" WHERE "@I"=?1)").arg(table), QVariantList{id})
                        .isNull())
                    unknown << owner + QString::number(id);
        return unknown;
    }

    /// The source's with this database's "Ogólne", or this database's without what it says of the firms that go. An
    /// archive brings only what it says of its firms.
    void makeProgramIni() const
    {
        const QString file = inDraft("BIN/program.ini");
        const IniFile &present = programIni().read();
        const IniFile source = pathExists(file) ? IniFile::load(findPath(file)) : IniFile();
        IniFile ini = present;
        EraseFirmSections(ini);
        ini.eraseSection(TakenLists); // the dictionaries that come lack what was taken since
        if (pathExists(file) && m_conversion.parameters.isArchive())
            CopyFirmSections(source, ini);
        else if (pathExists(file))
            ini = source;
        copyKeys(source, ini, TakenLists);
        copyKeys(present, ini, u"Ogólne");
        ini.write(u"Ogólne", u"Nazwa programu", ProgramName);
        ini.write(u"Ogólne", u"Wersja", ProgramVersion);
        writeInBin("program.ini", ini.contents());
    }

    void nameFirmsWithoutFolder(const QStringList &folders)
    {
        Database draft(m_replacement.draft());
        for (const QVariantList &firm : draft.select(R"(SELECT "Nazwa","Katalog" FROM bin."FIRM" ORDER BY "@I")"))
            if (const QString folder = firm[1].toString(); !folders.contains(folder, Qt::CaseInsensitive))
                m_engine.faults.add("Firma " + firm[0].toString(),
                                    "w danych źródłowych nie ma jej katalogu " + folder + ", będzie pusta");
            else if (!hasTables(m_conversion.source + '/' + folder))
                m_engine.faults.add("Firma " + firm[0].toString(),
                                    "w jej katalogu " + folder + " nie ma żadnych danych, będzie pusta");
    }

    /// The list stays where the user finds it when he mends his books.
    void askAboutFaults()
    {
        if (m_engine.faults.isEmpty())
            return;
        const QString file = "BIN/konwersja.txt";
        constexpr int onScreen = 50; // of a table
        const QString question = "W danych, które mają zostać przeniesione, są błędy. Co da się odczytać, zostanie "
                                 "zachowane.\r\nCała lista zostanie zapisana w zbiorze "
            + file + ".\r\n\r\nKontynuować?";
        const auto &goesOn = m_conversion.user.goesOn;
        const QString list = m_engine.faults.text(onScreen);
        if (!(goesOn ? goesOn(question, list) : confirmed(question + "\r\n\r\n" + list)))
            throw AbortError();
        writeInBin("konwersja.txt", (m_engine.faults.text() + "\r\n").toUtf8());
        m_replacement.add(file);
    }

    void giveAdminPassword()
    {
        QString hash = database().value(R"(SELECT "Haslo" FROM bin."USERS" WHERE "@I"=1)").toString();
        if (hash.isEmpty() && m_conversion.user.newAdminPassword)
            hash = hashPassword(m_conversion.user.newAdminPassword());
        if (!hash.isEmpty())
            m_engine.giveAdminPassword(hash);
    }

    /// What cash desks and assets do once to the books of an earlier version: the books that come may need it again.
    static void forgetUpdates(IniFile &settings, int firm, bool isOld)
    {
        QStringList done{"WalutyWplat"};
        if (isOld)
            done << QStringList{"CheckKOW", "ChkKontrAdres", "CheckAmortBoZw", "CheckFirmOddzielnaAmo"};
        for (const QString &key : done)
            settings.deleteKey(Firm{firm, {}, {}}.section(), key);
    }

    /// What their ledgers have yet to do, now or when they are opened. Settings that came with them know what was done
    /// before; the present ones speak of other books.
    void noteBooks()
    {
        const QString file = inDraft("BIN/program.ini");
        const bool cameWithThem = pathExists(file);
        IniFile ini = cameWithThem ? IniFile::load(findPath(file)) : programIni().read();
        for (const auto &[firm, isOld] : m_firms.asKeyValueRange()) {
            if (!cameWithThem) {
                forgetOldPayments(ini, firm);
                forgetUpdates(ini, firm, isOld);
            }
            if (!isOld)
                continue;
            if (cameWithThem) {
                Database draft(m_replacement.draft());
                correctOldSaleDates(draft, m_replacement.draft() + "/DANE." + QString::number(firm), ini, firm);
            }
            noteOldPayments(ini, firm);
        }
        if (!ini.isChanged())
            return;
        writeInBin("program.ini", ini.contents());
        m_replacement.add("BIN/program.ini");
    }

    const DataConversion &m_conversion;
    Replacement m_replacement;
    TKonwert7F m_engine;
    QMap<int, bool> m_firms; ///< by number: whether their tables were files of their own
    int m_done = 0;
    int m_all = 0;
};

} // namespace

void DataConversion::run() const
{
    const AloneInDatabase alone(database());
    const bool sameVersion = !parameters.isArchive()
        && checkInstallations(Installation::in(source), Installation::in(database().root()), parameters.program);
    Work work(*this);
    if (parameters.isArchive())
        work.convertArchive();
    else
        work.convertInstallation(sameVersion);
    work.putInPlace();
}
