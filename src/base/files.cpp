/*
 * Reads, replaces and moves files whose paths may be spelled differently from what is on the disk,
 * and makes and removes temporary folders. Paths go through findPath() first, which turns them
 * into existing names as far as it can. Reading inside the database's folder is handed to
 * readOwnFile(), and writing goes through a NewFile that takes the target's place at the end.
 * Failures are thrown with the path and the system's reason.
 */
#include "base/files.h"

#include "base/errors.h"
#include "base/fileplace.h"
#include "base/polish.h"
#include "base/systemreason.h"
#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <cerrno>

static Error fileError(const QString &what, const QString &path, const QString &reason)
{
    return Error(ErrorKind::FileError, what + path + " (" + reason + ")");
}

QString withSlashes(QString path)
{
    return path.replace(u'\\', u'/');
}

QString findPath(const QString &path)
{
    const QString wanted = withSlashes(path);
    // A path that exists as typed wins, which also saves searching the folders.
    if (QFileInfo::exists(wanted))
        return wanted;
    // Splitting drops the leading slash, so it is put back here.
    QString found = wanted.startsWith(u'/') ? "/" : "";
    const QStringList parts = wanted.split(u'/', Qt::SkipEmptyParts);
    for (qsizetype at = 0; at < parts.size(); ++at) {
        QString name = parts[at];
        if (!QFileInfo::exists(found + name)) {
            bool known = false;
            for (QDirIterator it(found.isEmpty() ? "." : found, QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
                 it.hasNext() && !known;) {
                it.next();
                known = samePolishText(it.fileName(), name);
                if (known)
                    name = it.fileName();
            }
            // From the first unknown part on, the typed spelling stays, so a new file can be made
            // there: "Dane/nowy/x.db" becomes "dane/nowy/x.db" if only "dane" exists.
            if (!known)
                return found + parts.mid(at).join(u'/');
        }
        found += name;
        if (at + 1 < parts.size())
            found += u'/';
    }
    return found;
}

bool pathExists(const QString &path)
{
    return QFileInfo::exists(findPath(path));
}

QByteArray readFile(const QString &path)
{
    QFile file(findPath(path));
    // Asked about the path that was found, not the one typed.
    if (knowsNoLinks(file.fileName()))
        return readOwnFile(path);
    if (!file.open(QIODevice::ReadOnly))
        throw fileError("Błąd otwarcia zbioru: ", path, systemReason(file.errorString()));
    const QByteArray contents = file.readAll();
    if (file.error() != QFile::NoError) // a part must not pass for the whole: settings are written back
        throw fileError("Błąd odczytu zbioru: ", path, systemReason(file.errorString()));
    return contents;
}

void replaceFile(const QString &path, QByteArrayView contents, FileAccess access)
{
    // Found first, so that a file spelled otherwise is replaced and not given a twin.
    const QString target = findPath(path);
    ForceFileFolder(target);
    NewFile file(target, access);
    file.put(contents);
    file.takePlace();
}

void RenameFileReplacing(const QString &from, const QString &to)
{
    const QString source = findPath(from);
    const QString target = findPath(to);
    ForceFileFolder(target);
    if (renameFile(source, target))
        return;
    // rename(2) can't cross file systems and says EXDEV. errno must be read before another call
    // changes it.
    if (errno != EXDEV)
        throw fileError("Błąd zmiany nazwy zbioru: ", from, systemReason());
    replaceFile(target, readOwnFile(source)); // on another disk
    // Comes after the copy: if that throws, the source is still there.
    removeFile(source);
}

void ForceFileFolder(const QString &file)
{
    ForceFolders(QFileInfo(withSlashes(file)).path());
}

static const char tempPrefix[] = "lidvar-";

QString CreateTempFolder()
{
    // Qt replaces the six X with random letters, the form that RemoveTempFolder() expects.
    QTemporaryDir folder(QDir::tempPath() + '/' + tempPrefix + "XXXXXX");
    if (!folder.isValid())
        throw Error(ErrorKind::Fatal, "Błąd utworzenia katalogu tymczasowego (" + folder.path() + ")");
    // Otherwise the folder would be deleted when this object goes out of scope.
    folder.setAutoRemove(false);
    return folder.path();
}

void RemoveTempFolder(const QString &folder)
{
    static const QRegularExpression ours(QString("^") + tempPrefix + "[A-Za-z]{6}$");
    const QFileInfo info(withSlashes(folder));
    // Deletion is recursive, so four things must hold: a real folder, no link, directly inside the
    // temporary folder, and named as CreateTempFolder() names them. Other paths are ignored
    // without an error.
    if (info.isDir() && !info.isSymLink() && QFileInfo(info.path()) == QFileInfo(QDir::tempPath())
        && ours.match(info.fileName()).hasMatch())
        QDir(info.filePath()).removeRecursively();
}
