#pragma once

#include <QByteArray>
#include <QFile>
#include <QString>

// Files and folders. Paths may be written with "\" or "/", and names are found in any case, since databases come from
// systems that make no difference. Errors are thrown with ErrorKind::FileError and name the file.

/// Who may use a new file: whoever may write in a folder that a group shares, else as the system is set; or this user.
enum class FileAccess { LikeFolder, OnlyOwner };

/// The path with "/" only.
QString withSlashes(QString path);

/// The path as the files on this disk are really spelled, part for part; what doesn't exist stays as given.
QString findPath(const QString &path);
bool pathExists(const QString &path);

QByteArray readFile(const QString &path);
/// Replaces the file whole or not at all, as a `NewFile` does. Makes its folder when missing.
void replaceFile(const QString &path, QByteArrayView contents, FileAccess access = FileAccess::LikeFolder);
/// Renames over an existing file in one step.
void RenameFileReplacing(const QString &from, const QString &to);

/// With its parents; one that exists stays as it is. In a folder that a group shares the new one is shared as well.
void ForceFolders(const QString &folder);
void ForceFileFolder(const QString &file); ///< the folder of that file

/// A new folder with a name that nobody can guess, readable only by this user, for this run of the program.
QString CreateTempFolder();
/// Deletes such a folder with all it holds; any other folder stays. Reports nothing.
void RemoveTempFolder(const QString &folder);

// The program's own files lie where others may write, and in folders that somebody sent. Whoever put a link there could
// have the program write, show or delete any file of its user. So it opens its own files only in these ways, which
// refuse links. The paths are those of existing spelling, as `findPath` answers them.

/// As open(2), errors included. Answers only plain files.
int openOwnFile(const QString &path, int flags);
void openOwnFile(QFile &file, QIODevice::OpenMode mode); ///< throws
QByteArray readOwnFile(const QString &path);

/// A file on its way: it is written beside its place and takes it whole or not at all. A link in that place is
/// replaced, not followed.
class NewFile : public QFile {
public:
    explicit NewFile(const QString &path,
                     FileAccess access = FileAccess::LikeFolder); ///< open; throws when it can't be
    ~NewFile() override; ///< nothing is left of one that did not take its place
    void put(QByteArrayView bytes); ///< throws when not all could be written: `DiskFull` or `FileError`
    void takePlace(); ///< on the disk when this returns

private:
    QString m_place;
    QString m_draft; ///< what it is called until then
};

/// A folder below `root`, held open, so that nobody can put a link in its way any more. One that is there is refused.
class HeldFolder {
public:
    enum Missing { Refuse, Make };
    explicit HeldFolder(const QString &root);
    HeldFolder(const QString &root, const QString &below, Missing missing = Refuse);
    static HeldFolder around(const QString &file); ///< the folder in which it lies; it may be held already
    ~HeldFolder();
    HeldFolder(const HeldFolder &) = delete;
    HeldFolder &operator=(const HeldFolder &) = delete;

    QString entry(const QString &name) const; ///< a path to it, for as long as this lives
    void remove(const QString &name) const; ///< a file, a link or a whole folder; throws when something stays
    void flush() const; ///< its list is on the disk when this returns

private:
    int m_folder;
};
