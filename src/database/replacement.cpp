/*
 * Swaps parts of a database for new ones so that a break at any point ends in either the old data
 * or the new. New files are gathered in a work folder, a plan of the moves is saved, the old
 * entries move out and the new ones in, and a commit in the general tables writes the plan's mark.
 * `settleReplacement` later compares the two marks: equal means finish, different means move
 * everything back. A database on a server takes other paths, through `settleOnServer` and
 * `putOnServer`.
 */
#include "database/replacement.h"

#include "base/systemreason.h"
#include "core/exceptions.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/relations.h"
#include "core/secrets.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include "database/replacement_p.h"
#include "engine/copies.h"
#include "engine/files/foreignfolder.h"
#include "engine/firmfolder.h"
#include <QDir>
#include <QDirIterator>
#include <QJsonDocument>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QSet>
#include <fcntl.h>
#include <unistd.h>

namespace {

const QString workFolderName = "KONWERSJA.robocza"; // on the database's own disk, where moving is renaming

QString inDatabase(const QString &name)
{
    return database().root() + '/' + name;
}

const QString newFolderName = workFolderName + "/nowe";
const QString oldFolderName = workFolderName + "/stare";

QString workFolder()
{
    return inDatabase(workFolderName);
}

QString newData()
{
    return inDatabase(newFolderName);
}

QString planFile()
{
    return workFolder() + "/plan.json";
}

/// What changes places. It is on the disk before the first move, and until the last thing is done.
struct Plan {
    // Names are relative to the database's folder, either a firm's folder such as "DANE.3" or one
    // entry in such a folder or in BIN.
    QStringList leaving;
    QStringList coming;
    QStringList forgotten; ///< whose secrets are those of strangers then
    int mark = 0; ///< in the file of BIN from the deciding commit on

    void save() const
    {
        // Checked before writing too, so that a plan which `load` would refuse never gets to the
        // disk, where it would block every later settling.
        check();
        const QVariantMap all{{"leaving", leaving}, {"coming", coming}, {"forgotten", forgotten}, {"mark", mark}};
        replaceFile(planFile(), QJsonDocument::fromVariant(all).toJson());
    }
    static Plan load()
    {
        const QVariantMap all = QJsonDocument::fromJson(readOwnFile(planFile())).toVariant().toMap();
        if (!all.contains("mark")) // without it the old data would pass for a leftover
            throw Error(ErrorKind::FileError, "Błąd odczytu zbioru: " + planFile());
        const Plan plan{all["leaving"].toStringList(), all["coming"].toStringList(), all["forgotten"].toStringList(),
                        all["mark"].toInt()};
        plan.check();
        return plan;
    }

private:
    /// Whoever writes in the database's folder, or sends one, could have made the plan.
    void check() const
    {
        // Lets through "DANE.12" and "BIN/x.ini", but not "BIN" itself, "BIN/..", "BIN/a/b" or
        // "../x": a move can't lead out of the database's folder.
        static const QRegularExpression allowed(R"(\A(DANE\.[0-9]*|(BIN|DANE\.[0-9]*)/(?!\.\.?\z)[^/]+)\z)",
                                                QRegularExpression::CaseInsensitiveOption);
        for (const QString &name : leaving + coming)
            if (!allowed.match(name).hasMatch())
                throw Error(ErrorKind::FileError, "Niedozwolona nazwa \"" + name + "\" w zbiorze " + planFile());
    }
};

// A link counts even when what it points to is missing, because it still takes up the name.
bool isThere(const QString &path)
{
    return pathExists(path) || QFileInfo(path).isSymLink();
}

/// Waits until a file is on the disk. Not for the files of an open database.
void flush(const QString &path)
{
    // Opening for reading is enough for `fsync` and works for folders as well. A link as the last
    // part of the path is refused.
    const int file = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC);
    const bool done = file >= 0 && (::fsync(file) == 0 || errno == EINVAL); // some shares can't for folders
    if (file >= 0)
        ::close(file);
    if (!done)
        throw Error(ErrorKind::FileError, "Błąd zapisu zbioru: " + path);
}

/// `from` and `to` are folders below the database's; "" is itself.
void moveAll(const QStringList &names, const QString &from, const QString &to)
{
    // "DANE.3/x" is split into the folder "/DANE.3" and the entry "x"; "DANE.3" has no folder and
    // is moved itself. Both folders are flushed after each move, so the moves reach the disk in
    // the order of the list.
    for (const QString &name : names) {
        const QString folder = name.contains(u'/') ? '/' + name.section(u'/', 0, 0) : QString();
        const QString file = name.section(u'/', -1);
        const HeldFolder source(database().root(), from + folder);
        const HeldFolder target(database().root(), to + folder, HeldFolder::Make);
        if (std::rename(QFile::encodeName(source.entry(file)).constData(),
                        QFile::encodeName(target.entry(file)).constData())
            != 0)
            throw Error(ErrorKind::FileError, "Błąd zmiany nazwy zbioru: " + name + " (" + systemReason() + ")");
        source.flush();
        target.flush();
    }
}

/// However far the moves came, and however often this was broken off itself.
void takeBack(Plan plan)
{
    // Gathered before the list is shortened, so that folders are tidied up also when an earlier,
    // broken attempt has already moved their files back.
    QSet<QString> folders;
    for (const QString &name : plan.coming)
        if (name.contains(u'/'))
            folders << name.section(u'/', 0, 0);
    // What is still among the new data was never moved in, or is back already. The new entries go
    // out first, since the old ones may need the same names.
    plan.coming.removeIf([](const QString &name) { return isThere(newData() + '/' + name); });
    moveAll(plan.coming, {}, newFolderName);
    // Only what did get to the old folder is brought back; the rest never left its place.
    plan.leaving.removeIf([](const QString &name) { return !isThere(inDatabase(oldFolderName) + '/' + name); });
    moveAll(plan.leaving, oldFolderName, {});
    const HeldFolder root(database().root());
    for (const QString &folder : folders) { // that of a new firm has nothing but the lock by which this is alone
        const QStringList left =
            QDir(root.entry(folder)).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
        if (isThere(root.entry(folder)) && (left.isEmpty() || left == QStringList("lidvar.lock")))
            root.remove(folder);
    }
}

void deleteWorkFolder()
{
    try {
        HeldFolder(database().root()).remove(workFolderName);
    } catch (const Error &) { // what stays hinders nobody's work
    }
}

// Runs when the new data are already decided on, so a failure in one step is shown and the next
// one still runs. Nothing here may lead to taking the data back.
void complete(const Plan &plan)
{
    for (const QString &owners : plan.forgotten)
        showErrors([&] { forgetSecrets(owners); });
    showErrors([] { HeldFolder(database().root(), workFolderName).remove("stare"); }); // first: the counting needs room
    showErrors(countAllUses);
}

} // namespace

void countAllUses()
{
    // Made only when `RebuildUseCounters` calls `begin`, as the number of steps isn't known
    // before.
    std::optional<Progress> progress;
    const auto begin = [&](int steps) {
        progress.emplace(200, steps, "Konwersja danych", "Odbudowa powiązań relacyjnych", Progress::NoBreak);
    };
    RebuildUseCounters(
        begin, [&](const QString &, const QString &) { progress->step(); }, true);
}

void settleReplacement()
{
    if (isDatabaseOnServer())
        return settleOnServer();
    if (QFileInfo(workFolder()).isSymLink())
        deleteWorkFolder(); // the program made none
    if (pathExists(planFile())) {
        const AloneInDatabase alone(database());
        const Plan plan = Plan::load();
        // The mark gets into the tables by the deciding commit. If it is there, the new data hold;
        // if not, the moves are undone, however many were done.
        if (plan.mark == markOf(database()))
            complete(plan);
        else
            takeBack(plan);
        // The plan goes before the rest of the folder. If the deletion is broken off after that,
        // the next call finds no plan and simply deletes what is left.
        HeldFolder(database().root(), workFolderName).remove("plan.json");
    }
    deleteWorkFolder();
}

void settleReplacementIn(const QString &databaseFolder)
{
    if (!pathExists(databaseFolder + '/' + workFolderName))
        return;
    // The session points to this folder while the database is open. The guards end in reverse
    // order: the database is closed first, then the former folder is put back.
    const QScopedValueRollback ownSecrets(session().databaseFolder, databaseFolder);
    openDatabase(databaseFolder);
    const auto closed = qScopeGuard(closeDatabase);
    settleReplacement();
}

Replacement::Replacement()
{
    settleReplacement();
    if (isDatabaseOnServer()) {
        const QString &temp = session().tempFolder;
        m_local = std::make_unique<QTemporaryDir>((temp.isEmpty() ? QDir::tempPath() : temp) + "/konwersja-XXXXXX");
        ForceFolders(draft());
        return;
    }
    // `deleteWorkFolder` is silent when it fails, so this looks again: leftovers must not mix with
    // the new data.
    if (isThere(workFolder()))
        throw Error(ErrorKind::FileError, "Nie można skasować zbioru " + workFolder());
    ForceFolders(newData());
}

Replacement::~Replacement()
{
    // With a plan on the disk the folder has to stay, because it holds what `settleReplacement`
    // needs to finish or to go back.
    if (!m_local && !pathExists(planFile()))
        deleteWorkFolder();
}

void Replacement::addInstallationTables(const QStringList &strangers)
{
    m_installationTables = true;
    m_forgotten = strangers;
}

QString Replacement::draft() const
{
    return m_local ? m_local->path() + "/nowe" : newData();
}

HeldFolder Replacement::folder(const QString &name) const
{
    return m_local ? HeldFolder(m_local->path(), "nowe/" + name, HeldFolder::Make)
                   : HeldFolder(database().root(), newFolderName + '/' + name, HeldFolder::Make);
}

void Replacement::add(const QString &name)
{
    // An entry of the same name must leave before the new one can take its place. Adding a name
    // twice, even in other letter case, lists it once.
    remove(name);
    if (!m_coming.contains(name, Qt::CaseInsensitive))
        m_coming << name;
}

void Replacement::remove(const QString &name)
{
    if (m_local) {
        m_leaving << name;
        return;
    }
    // The plan gets the name as `findPath` finds it, not as the caller spelled it, since the move
    // needs the exact entry. What isn't there is not listed.
    const QString spelled = QDir(database().root()).relativeFilePath(findPath(inDatabase(name)));
    if (isThere(inDatabase(spelled)) && !m_leaving.contains(spelled))
        m_leaving << spelled;
}

// The order is what makes this recoverable: new files on the disk, then the plan, then the moves,
// and the mark last. The plan is left there on success as well, and the finishing work is done by
// the next `settleReplacement`.
void Replacement::putInPlace(const std::function<void()> &together)
{
    if (m_local)
        return putOnServer(together);
    Plan plan{m_leaving, m_coming, m_forgotten, markOf(database())};
    // Begins with the present mark, so at least one number is drawn, and goes on until it differs.
    // Otherwise the old tables would look as if the commit had been made.
    while (plan.mark == markOf(database()))
        plan.mark = QRandomGenerator::global()->bounded(1, INT_MAX);
    // New general tables carry the mark with them, so taking them over is the deciding step. The
    // block closes the file before it is flushed below.
    if (m_installationTables) {
        Database made(newData());
        setMark(made, plan.mark);
    }
    for (QDirIterator made(newData(), QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
         made.hasNext();)
        flush(made.next());
    // The firms' tables have to be let go before their files are moved.
    database().setFirmFolder({});
    for (const QString &firm : firmFolders())
        releaseFirmFolder(database(), firm);
    // The logs of the tables went with those who had them open.
    const auto forgetLogs = [](QStringList &names, const QString &folder) {
        names.removeIf([&](const QString &name) {
            return name.section(u'/', -1).startsWith("lidvar.db-") && !isThere(folder + '/' + name);
        });
    };
    forgetLogs(plan.leaving, database().root());
    forgetLogs(plan.coming, newData());

    plan.save();
    try {
        flush(workFolder());
        // The old entries go first, as a new one may have the same name.
        moveAll(plan.leaving, {}, oldFolderName);
        moveAll(plan.coming, newFolderName, {});
        if (m_installationTables)
            takeTablesFrom(database(), database().installationFolder(), tableFilesOf(newData() + "/BIN").first());
        else {
            // Without new general tables, the caller's changes and the mark are committed
            // together, so neither can be there without the other.
            Transaction decision(database(), database().installationFolder());
            if (together)
                together();
            setMark(database(), plan.mark);
            decision.commit();
        }
    } catch (const Error &) {
        // The mark shows that the commit was made, so the new data stand and the error isn't
        // passed on. Otherwise all is moved back before the caller hears of it.
        if (plan.mark == markOf(database())) // it failed after the commit
            return;
        settleReplacement();
        throw;
    }
}
