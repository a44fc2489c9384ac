#include "core/copyfiles.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/polish.h"
#include "base/systemreason.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/session.h"
#include "engine/firmfolder.h"

static void stopWhenBroken()
{
    if (ProgressBreakRequested())
        throw Error("Kopiowanie przerwane przez użytkownika");
}

void CopiedBytes::add(qint64 more)
{
    bytes += more;
    progressSetPosition(int(bytes / 1024));
}

void copyFile(const QString &from, const QString &to, CopiedBytes *done)
{
    constexpr qint64 block = 1 << 20;
    const QString target = findPath(to);
    ForceFileFolder(target);
    QFile source(findPath(from));
    openOwnFile(source, QIODevice::ReadOnly);
    NewFile copy(target);
    while (!source.atEnd()) {
        stopWhenBroken();
        const QByteArray bytes = source.read(block);
        if (bytes.isEmpty())
            throw Error(ErrorKind::FileError,
                        "Błąd kopiowania pliku: " + from + " (" + systemReason(source.errorString()) + ")");
        copy.put(bytes);
        if (done)
            done->add(bytes.size());
    }
    copy.takePlace();
}

void CopyFilesByMask(const QString &mask, const QString &folder, CopiedBytes &done)
{
    for (const QFileInfo &file : filesMatching(mask))
        copyFile(file.filePath(), folder + '/' + file.fileName(), &done);
}

void MoveFilesByMask(const QString &mask, const QString &folder, CopiedBytes &done, const QStringList &unwanted)
{
    for (const QFileInfo &file : filesMatching(mask)) {
        stopWhenBroken();
        done.add(file.size()); // while it is there
        const bool isUnwanted = std::any_of(unwanted.begin(), unwanted.end(),
                                            [&](const QString &name) { return samePolishText(name, file.fileName()); });
        if (isUnwanted)
            DeleteFileOrRaise(file.filePath());
        else
            RenameFileReplacing(file.filePath(), folder + '/' + file.fileName());
    }
}

static void copyFolder(const QString &from, const QString &to, const QString &mask, const CopyOptions &options)
{
    for (const QFileInfo &file : filesMatching(from + '/' + mask)) {
        ProgressStep(file.fileName() + " z " + from + " do " + to);
        QString name = file.fileName();
        if (!options.newBaseName.isEmpty())
            name = options.newBaseName + (file.suffix().isEmpty() ? "" : '.' + file.suffix());
        if (options.existing == Existing::Replace || !pathExists(to + '/' + name))
            copyFile(file.filePath(), to + '/' + name);
    }
}

void CopyFolderFiles(const QString &from, const QString &to, const QString &mask, const CopyOptions &options)
{
    try {
        const Progress progress(0, CountFiles(from + '/' + mask), "Kopiowanie", "Kopiowanie");
        copyFolder(from, to, mask, options);
    } catch (const Error &error) {
        ErrorMsg("Nie wszystkie pliki skopiowane\r\n\r\n" + reasonOf(error));
        return;
    }
    InfoMsg("OK. Wszystkie pliki skopiowane");
}

bool copyFolderFilesQuietly(const QString &from, const QString &to, const QString &mask, const CopyOptions &options)
{
    try {
        copyFolder(from, to, mask, options);
        return true;
    } catch (const Error &) {
        return false;
    }
}

void CopyToAllFirmFolders(const QString &from, const QString &mask)
{
    for (const QString &folder : firmFoldersIn(session().databaseFolder))
        copyFolderFilesQuietly(from, folder, mask, {Existing::Keep, {}});
}
