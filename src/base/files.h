#pragma once

#include <QByteArray>
#include <QString>

// Files and folders. Paths may be written with "\" or "/", and names are found in any case, since databases come from
// systems that make no difference. Errors are thrown with ErrorKind::FileError and name the file.

/// The path with "/" only.
QString withSlashes(QString path);

/// The path as the files on this disk are really spelled, part for part; what doesn't exist stays as given.
QString findPath(const QString &path);
bool pathExists(const QString &path);

QByteArray readFile(const QString &path);
/// Replaces the file whole or not at all: written beside it, flushed, renamed over it. Makes its folder when missing.
enum class FileAccess { AsBefore, OnlyOwner };
void replaceFile(const QString &path, QByteArrayView contents, FileAccess access = FileAccess::AsBefore);
/// Renames over an existing file in one step.
void RenameFileReplacing(const QString &from, const QString &to);

void ForceFolders(const QString &folder); ///< with its parents; one that exists stays as it is
void ForceFileFolder(const QString &file); ///< the folder of that file

/// A new folder with a name that nobody can guess, readable only by this user, for this run of the program.
QString CreateTempFolder();
/// Deletes such a folder with all it holds; any other folder stays. Reports nothing.
void RemoveTempFolder(const QString &folder);
