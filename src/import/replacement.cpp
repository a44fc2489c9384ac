#include "import/replacement.h"

#include "base/files.h"
#include "base/folders.h"
#include "core/exceptions.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/relations.h"
#include "core/secrets.h"
#include "core/session.h"
#include "engine/copies.h"
#include "engine/firmfolder.h"
#include "engine/foreignfolder.h"
#include <QDir>
#include <QDirIterator>
#include <QJsonDocument>
#include <QRandomGenerator>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <fcntl.h>
#include <unistd.h>

namespace {

const QString workFolderName = "KONWERSJA.robocza"; // on the database's own disk, where moving is renaming

QString inDatabase(const QString &name)
{
    return database().root() + '/' + name;
}

QString workFolder()
{
    return inDatabase(workFolderName);
}

QString newData()
{
    return workFolder() + "/nowe";
}

QString oldData()
{
    return workFolder() + "/stare";
}

QString planFile()
{
    return workFolder() + "/plan.json";
}

/// What changes places. It is on the disk before the first move, and until the last thing is done.
struct Plan {
    QStringList leaving;
    QStringList coming;
    bool installationTables = false;
    int mark = 0; ///< in the file of BIN from the deciding commit on

    void save() const
    {
        const QVariantMap all{{"leaving", leaving}, {"coming", coming}, {"tables", installationTables}, {"mark", mark}};
        replaceFile(planFile(), QJsonDocument::fromVariant(all).toJson());
    }
    static Plan load()
    {
        const QVariantMap all = QJsonDocument::fromJson(readFile(planFile())).toVariant().toMap();
        if (!all.contains("mark")) // without it the old data would pass for a leftover
            throw Error(ErrorKind::FileError, "Błąd odczytu zbioru: " + planFile());
        return {all["leaving"].toStringList(), all["coming"].toStringList(), all["tables"].toBool(),
                all["mark"].toInt()};
    }
};

int presentMark()
{
    return database().value("PRAGMA bin.application_id").toInt();
}

void setMark(Database &marked, int mark)
{
    marked.exec("PRAGMA bin.application_id=" + QString::number(mark));
}

bool isThere(const QString &path)
{
    return pathExists(path) || QFileInfo(path).isSymLink();
}

/// Waits until a file, or the list of a folder, is on the disk. Not for the files of an open database.
void flush(const QString &path)
{
    const int file = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    const bool done = file >= 0 && (::fsync(file) == 0 || errno == EINVAL); // some shares can't for folders
    if (file >= 0)
        ::close(file);
    if (!done)
        throw Error(ErrorKind::FileError, "Błąd zapisu zbioru: " + path);
}

void moveAll(const QStringList &names, const QString &from, const QString &to)
{
    QSet<QString> changed;
    for (const QString &name : names) {
        RenameFileReplacing(from + '/' + name, to + '/' + name);
        changed << QFileInfo(from + '/' + name).path() << QFileInfo(to + '/' + name).path();
    }
    for (const QString &folder : changed)
        flush(findPath(folder));
}

void removeFolder(const QString &folder)
{
    DeleteFolderTree(folder);
    QDir().rmdir(folder);
}

/// However far the moves came, and however often this was broken off itself.
void takeBack(Plan plan)
{
    plan.coming.removeIf([](const QString &name) { return isThere(newData() + '/' + name); });
    moveAll(plan.coming, database().root(), newData());
    plan.leaving.removeIf([](const QString &name) { return !isThere(oldData() + '/' + name); });
    moveAll(plan.leaving, oldData(), database().root());
}

void countUses()
{
    std::optional<Progress> progress;
    const auto begin = [&](int steps) {
        progress.emplace(200, steps, "Konwersja danych", "Odbudowa powiązań relacyjnych", Progress::NoBreak);
    };
    RebuildUseCounters(
        begin, [&](const QString &, const QString &) { progress->step(); }, true);
}

void complete(const Plan &plan)
{
    if (plan.installationTables)
        for (const char *owners : {"firm", "user"})
            showErrors([&] { forgetSecrets(owners); });
    showErrors([] { removeFolder(oldData()); }); // first: the counting needs some room
    showErrors(countUses);
}

} // namespace

void SettleReplacement()
{
    if (pathExists(planFile())) {
        const AloneInDatabase alone(database());
        const Plan plan = Plan::load();
        if (plan.mark == presentMark())
            complete(plan);
        else
            takeBack(plan);
        DeleteFileOrRaise(planFile());
    }
    if (const QFileInfo work(workFolder()); work.isDir() && !work.isSymLink())
        QDir(work.filePath()).removeRecursively(); // what stays hinders nobody's work
}

void SettleReplacementIn(const QString &databaseFolder)
{
    if (!pathExists(databaseFolder + '/' + workFolderName))
        return;
    const QScopedValueRollback ownSecrets(session().databaseFolder, databaseFolder);
    openDatabase(databaseFolder);
    const auto closed = qScopeGuard(closeDatabase);
    SettleReplacement();
}

Replacement::Replacement()
{
    SettleReplacement();
    if (isThere(workFolder()))
        throw Error(ErrorKind::FileError, "Nie można skasować zbioru " + workFolder());
    ForceFolders(newData());
}

Replacement::~Replacement()
{
    if (!pathExists(planFile()))
        QDir(workFolder()).removeRecursively();
}

QString Replacement::draft() const
{
    return newData();
}

void Replacement::add(const QString &name)
{
    remove(name);
    if (!m_coming.contains(name, Qt::CaseInsensitive))
        m_coming << name;
}

void Replacement::remove(const QString &name)
{
    const QString spelled = QDir(database().root()).relativeFilePath(findPath(inDatabase(name)));
    if (isThere(inDatabase(spelled)) && !m_leaving.contains(spelled))
        m_leaving << spelled;
}

void Replacement::putInPlace()
{
    Plan plan{m_leaving, m_coming, m_installationTables, presentMark()};
    while (plan.mark == presentMark())
        plan.mark = QRandomGenerator::global()->bounded(1, INT_MAX);
    if (m_installationTables) {
        Database made(newData());
        setMark(made, plan.mark);
    }
    for (QDirIterator made(newData(), QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
         made.hasNext();)
        flush(made.next());
    database().setFirmFolder({});
    for (const QString &firm : firmFolders())
        releaseFirmFolder(database(), firm);

    plan.save();
    try {
        flush(workFolder());
        moveAll(plan.leaving, database().root(), oldData());
        moveAll(plan.coming, newData(), database().root());
        if (m_installationTables)
            takeTablesFrom(database(), database().installationFolder(), tableFilesOf(newData() + "/BIN").first());
        else
            setMark(database(), plan.mark);
    } catch (const Error &) {
        if (plan.mark == presentMark()) // it failed after the commit
            return;
        SettleReplacement();
        throw;
    }
}
