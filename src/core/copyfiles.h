#pragma once

#include <QString>
#include <QStringList>

// Copies and moves of files that the database does not hold open. Every target is written beside its place and renamed,
// so what is there is always a whole file. The break button of a `Progress` around them stops them with the error
// "Kopiowanie przerwane przez użytkownika"; files that are done stay.

/// Counts what was copied under a `Progress` whose steps are kilobytes.
struct CopiedBytes {
    qint64 bytes = 0;
    void add(qint64 more); ///< moves the bar
};

void copyFile(const QString &from, const QString &to, CopiedBytes *done = nullptr);
void CopyFilesByMask(const QString &mask, const QString &folder, CopiedBytes &done);
/// Moves the files, but deletes those named in `unwanted`.
void MoveFilesByMask(const QString &mask, const QString &folder, CopiedBytes &done, const QStringList &unwanted = {});

enum class Existing { Replace, Keep };
struct CopyOptions {
    Existing existing = Existing::Replace;
    QString newBaseName; ///< every copy gets it, with its own extension; "" keeps the names
};
/// Copies a folder's files of a mask ("*.ini") under a progress dialog and tells how it went.
void CopyFolderFiles(const QString &from, const QString &to, const QString &mask, const CopyOptions &options = {});
/// The same without a word; false when not everything was copied.
bool copyFolderFilesQuietly(const QString &from, const QString &to, const QString &mask,
                            const CopyOptions &options = {});
/// Into every firm's folder DANE.<n> but DANE.0, keeping files that exist there.
void CopyToAllFirmFolders(const QString &from, const QString &mask);
