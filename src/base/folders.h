#pragma once

#include <QFileInfoList>
#include <QString>
#include <QStringList>

// Whole folders and groups of files. A mask is a folder and a pattern, "BIN/*.ini"; "*.*" means every file. Names match
// in any case; links don't count as files. Errors are thrown with the file's name.

QString FileNameWithoutExt(const QString &path); ///< without the folder and the part from the last "."
QString ChangeExtToPdf(const QString &path);
/// A name for a file or folder out of any text, "VAT-R/UE" or a contractor's code: one part of a path, never "..",
/// hidden or empty, and short enough for every disk.
QString safeFileName(const QString &text);
bool SamePath(const QString &a, const QString &b); ///< whether both name the same existing file or folder
qint64 FileSizeOf(const QString &path); ///< 0 when there is none

QFileInfoList filesMatching(const QString &mask);
int CountFiles(const QString &mask);
/// `except` lists names without their extension.
qint64 SumFileSizes(const QString &mask, const QStringList &except = {});

void DeleteFileOrRaise(const QString &path);
void DeleteAllFilesIn(const QString &folder);
void DeleteFilesByMask(const QString &mask, const QString &keep = {}, const QStringList &except = {});
/// Deletes everything in the folder; the folder itself stays. Links are deleted, never followed. Refuses the root and
/// the folders of the system and of the user.
void DeleteFolderTree(const QString &folder);

qint64 freeBytes(const QString &folder); ///< for this user on the folder's disk; -1 when it can't be told
/// Throws when there is less. Answers a warning when the free space can't be told, else "".
QString CheckDiskFree(const QString &folder, qint64 megabytes);
/// Throws when a new file of that size would leave no room on its disk: for sizes that somebody else's file tells.
void checkRoomFor(const QString &file, qint64 size);
/// Throws when this user can't make and remove files beside `file`: before something is written where he chose.
void CheckFolderWritable(const QString &file);
