#include "database/databasefolder.h"

#include "base/files.h"
#include "base/inifile.h"
#include "base/polish.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/settings.h"
#include "engine/files/repair.h"
#include "engine/files/share.h"
#include "engine/foldertables.h"
#include "users/rights.h"
#include <QDir>
#include <QScopeGuard>

const QString ProgramName = "Lidvar";
const QString ProgramVersion = "3.08";

static const QString noProgram = "program nieznany";
static const QString noVersion = "wersja nieznana";

static bool isDatabase(const QString &folder)
{
    return !folder.isEmpty() && Database::isValid(folder);
}

static DatabaseKind toldKind(const QString &folder)
{
    const IniFile ini = IniFile::load(findPath(folder + "/BIN/program.ini"));
    return {ini.readString(u"Ogólne", u"Nazwa programu", noProgram), ini.readString(u"Ogólne", u"Wersja", noVersion)};
}

DatabaseKind databaseKindOf(const QString &folder)
{
    return isDatabase(folder) ? toldKind(folder) : DatabaseKind();
}

void WriteDatabaseKind()
{
    ProgIniWriteString(u"Ogólne", u"Nazwa programu", ProgramName);
    ProgIniWriteString(u"Ogólne", u"Wersja", ProgramVersion);
}

/// Versions 3.0x share one kind of database.
static bool sameGeneration(const QString &version)
{
    return version.left(1) == ProgramVersion.left(1) && version.mid(2, 1) == ProgramVersion.mid(2, 1);
}

/// One of the two things that program.ini tells of a database. What is told wrongly is refused; what is not told at all
/// passes quietly, or when the user says so.
static bool accept(bool fits, bool told, Report report, const QString &refusal, const QString &question)
{
    if (fits)
        return true;
    if (report == Report::Quietly)
        return !told;
    if (told)
        ErrorMsg(refusal);
    return !told && userAgrees(question + "\r\n\r\nKontynuować?");
}

bool ValidateDatabaseDir(const QString &folder, Report report)
{
    if (!isDatabase(folder)) {
        if (report == Report::ToUser)
            throw NoDatabase("BŁĄD W BAZIE DANYCH: \r\n\r\nNieprawidłowy katalog bazy danych (" + folder + ")");
        return false;
    }
    const auto [program, version] = databaseKindOf(folder);
    return accept(samePolishText(program, ProgramName), !program.contains("nieznany"), report,
                  "Rodzaj bazy danych (" + PolishUpperCase(program) + ") różni się od rodzaju programu ("
                      + PolishUpperCase(ProgramName) + ")",
                  "NIEZNANY rodzaj bazy danych")
        && accept(sameGeneration(version), !version.contains("nieznana"), report,
                  "Wersja bazy danych (" + version + ") różni się od wersji programu (" + ProgramVersion + ")",
                  "NIEZNANA wersja bazy danych");
}

void checkGeneralTables(const QString &folder)
{
    if (const auto [program, version] = toldKind(folder);
        samePolishText(program, ProgramName) && sameGeneration(version))
        checkTablesFile(folder + "/BIN");
}

/// Rows that the program finds by name. Modules rely on them from the first start.
static void fillDatabase(Database &database)
{
    Transaction transaction(database, database.installationFolder());
    const auto add = [&](const QString &table, const QString &columns, const QVariantList &values) {
        const int key = database.nextKey(database.installationFolder(), table);
        QStringList marks;
        for (qsizetype i = 0; i <= values.size(); ++i)
            marks << "?" + QString::number(i + 1);
        database.exec(QString(R"(INSERT INTO bin."%1" ("@I",%2) VALUES (%3))").arg(table, columns, marks.join(',')),
                      QVariantList{key} + values);
        return key;
    };
    const int administrators = administratorsGroup(database, database.nextKey(database.installationFolder(), "RIGHTS"));
    const UsesCountedByHand counted(database);
    add("USERS", R"("Nazwa","@IRights","Symbol","@InUse","@PassChange","@ForceEnd")",
        {"ADMIN", administrators, "1", false, false, false});
    database.exec(R"(UPDATE bin."RIGHTS" SET "@UC"=1 WHERE "@I"=?1)", {administrators});
    add("KRAJ", R"("Nazwa","Kod")", {"Polska", "PL"});
    const int zloty = add("WALUTY", R"("NAZWA_NUM")", {0});
    add("WALPOZ", R"("@I_WALUTY","KURS")", {zloty, 1.0});
    for (const char *form : {"Gotówka", "Przelew", "Kompensata", "Karta"})
        add("FORMA", R"("Forma","FormaZaplacono")", {form, form});
    transaction.commit();
}

bool isFolderFree(const QString &folder)
{
    QStringList names = QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    // A new disk has the first, and a start that was broken off, or goes on just now, leaves the other.
    names.removeIf([](const QString &name) { return name == "lost+found" || name.startsWith(".new"); });
    return names.isEmpty();
}

void createDatabase(const QString &folder)
{
    if (isServerPlace(folder)) {
        Database::create(folder);
        Database database(folder);
        fillDatabase(database);
        return;
    }
    if (!isFolderFree(folder))
        throw Error("Podany folder nie jest pusty");
    checkShare(folder);
    // Made under another name, so that a start that was broken off finds no half database. A folder that is there may
    // be a whole disk, and stays.
    const bool isThere = QFileInfo(folder).isDir();
    const QString draft = folder + (isThere ? "/.new" : ".new") + session().connectionId;
    ForceFolders(draft);
    const auto cleared = qScopeGuard([&] { QDir(draft).removeRecursively(); });
    if (!isThere && (QFileInfo(draft).canonicalFilePath() + '/').startsWith(QDir::home().canonicalPath() + '/'))
        QFile::setPermissions(draft, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    Database::create(draft);
    {
        Database database(draft);
        fillDatabase(database);
    }
    IniFile ini;
    ini.write(u"Ogólne", u"Nazwa programu", ProgramName);
    ini.write(u"Ogólne", u"Wersja", ProgramVersion);
    replaceFile(draft + "/BIN/program.ini", ini.contents());
    const QString made = isThere ? "/BIN" : "";
    if (!QDir().rename(draft + made, folder + made)) // as it is spelled: "lidvar" beside it may be something else
        throw Error(ErrorKind::FileError, "Nie można utworzyć katalogu " + folder);
}
