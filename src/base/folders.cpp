#include "base/folders.h"

#include "base/errors.h"
#include "base/fileplace.h"
#include "base/files.h"
#include "base/formats.h"
#include "base/polish.h"
#include <QDir>
#include <QRegularExpression>
#include <QTemporaryFile>
#include <algorithm>
#include <filesystem>

QString FileNameWithoutExt(const QString &path)
{
    return QFileInfo(withSlashes(path)).completeBaseName();
}

QString ChangeExtToPdf(const QString &path)
{
    const QString file = withSlashes(path);
    return file.left(file.size() - QFileInfo(file).fileName().size()) + FileNameWithoutExt(file) + ".pdf";
}

QString safeFileName(const QString &text)
{
    static const QRegularExpression unusable(R"([/\\:*?"<>|\x{0}-\x{1f}\x{7f}]+)");
    static const QRegularExpression ends(R"(^[\s.]+|[\s.]+$)");
    constexpr int longest = 150; // bytes: room for a number and an extension
    // No expression finds anything in a text with half a letter.
    QString name = QString::fromUtf8(text.toUtf8()).replace(unusable, "-").simplified().remove(ends);
    while (name.toUtf8().size() > longest)
        name.chop(name.back().isLowSurrogate() ? 2 : 1);
    name.remove(ends);
    return name.isEmpty() ? "bez nazwy" : name;
}

bool SamePath(const QString &a, const QString &b)
{
    const QString canonical = QFileInfo(findPath(a)).canonicalFilePath();
    return !canonical.isEmpty() && canonical == QFileInfo(findPath(b)).canonicalFilePath();
}

qint64 FileSizeOf(const QString &path)
{
    const QFileInfo file(findPath(path));
    return file.exists() ? file.size() : 0;
}

QFileInfoList filesMatching(const QString &mask)
{
    const QFileInfo parts(withSlashes(mask));
    const QString pattern = parts.fileName() == "*.*" ? "*" : parts.fileName();
    return QDir(findPath(parts.path()))
        .entryInfoList({pattern}, QDir::Files | QDir::Hidden | QDir::NoSymLinks, QDir::Name);
}

static bool isListed(const QFileInfo &file, const QStringList &names)
{
    return std::any_of(names.begin(), names.end(),
                       [name = file.completeBaseName()](const QString &other) { return samePolishText(name, other); });
}

int CountFiles(const QString &mask)
{
    return int(filesMatching(mask).size());
}

qint64 SumFileSizes(const QString &mask, const QStringList &except)
{
    qint64 sum = 0;
    for (const QFileInfo &file : filesMatching(mask))
        if (!isListed(file, except))
            sum += file.size();
    return sum;
}

void DeleteFileOrRaise(const QString &path)
{
    if (!removeFile(findPath(path)))
        throw Error(ErrorKind::FileError, "Nie można skasować zbioru " + path);
}

void DeleteAllFilesIn(const QString &folder)
{
    DeleteFilesByMask(folder + "/*.*");
}

void DeleteFilesByMask(const QString &mask, const QString &keep, const QStringList &except)
{
    for (const QFileInfo &file : filesMatching(mask))
        if (!samePolishText(file.fileName(), keep) && !isListed(file, except))
            DeleteFileOrRaise(file.filePath());
}

void DeleteFolderTree(const QString &folder)
{
    if (folder.isEmpty())
        return;
    const QDir root(findPath(folder));
    const QString path = root.canonicalPath();
    if (path.isEmpty())
        return; // there is none
    if (root.isRoot() || path == "/")
        throw Error(ErrorKind::FileError, "Nie można usunąć katalogu głównego na dysku " + folder.toUpper());
    if (path.count(u'/') == 1 || path == QDir::home().canonicalPath())
        throw Error(ErrorKind::FileError, "Are you crazy?!");
    if (QFileInfo(root.path()).isSymLink()) {
        DeleteFileOrRaise(root.path());
        return;
    }
    const HeldFolder held(QFileInfo(root.path()).path(), root.dirName());
    for (const QString &name :
         QDir(held.entry({})).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot))
        held.remove(name);
}

qint64 freeBytes(const QString &folder)
{
    QString existing = findPath(folder);
    while (!QFileInfo::exists(existing) && QFileInfo(existing).path() != existing)
        existing = QFileInfo(existing).path();
    std::error_code failed; // QStorageInfo only knows what is mounted where it looks, which containers hide
    const auto disk = std::filesystem::space(existing.toStdString(), failed);
    return failed ? -1 : qint64(disk.available);
}

QString CheckDiskFree(const QString &folder, qint64 megabytes)
{
    const qint64 free = freeBytes(folder);
    if (free < 0)
        return "Nie można określić ilości wolnego miejsca w katalogu " + folder;
    const auto number = [](qint64 value) { return formatAmount(Currency::fromRaw(value * Currency::scale), 0); };
    if (free / 1048576 < megabytes)
        throw Error("Za mało miejsca na dysku " + folder + "\r\npowinno być przynajmniej " + number(megabytes)
                    + " MB a jest " + number(free / 1048576) + " MB");
    return {};
}

void checkRoomFor(const QString &file, qint64 size)
{
    constexpr qint64 left = 64; // megabytes: others work on that disk too
    CheckDiskFree(QFileInfo(file).path(), size / 1048576 + left);
}

void CheckFolderWritable(const QString &file)
{
    const QString folder = findPath(QFileInfo(withSlashes(file)).path());
    QTemporaryFile test(folder + "/.lidvar-XXXXXX");
    if (!test.open())
        throw Error(ErrorKind::FileError, "Nie posiadasz uprawnień do tworzenia plików w folderze " + folder);
    if (!test.remove())
        throw Error(ErrorKind::FileError, "Nie posiadasz uprawnień do usuwania plików w folderze " + folder);
}
