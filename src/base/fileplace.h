#pragma once

#include <QByteArray>
#include <QString>

/// Where a file lies: its folder, held open, and its name there, for the system's calls that end in "at". Whoever may
/// write in the database's folder, or sent it as a whole, can have put links there that lead to private files: below
/// that folder, and any that is held open, nothing is reached through one. The folder itself may be.
class FilePlace {
public:
    explicit FilePlace(const QString &file);
    ~FilePlace();
    FilePlace(const FilePlace &) = delete;
    FilePlace &operator=(const FilePlace &) = delete;

    int folder() const { return m_folder; } ///< -1 when it can't be reached; `errno` says why
    const char *name() const { return m_name.constData(); }

private:
    int m_folder;
    QByteArray m_name;
};

/// Opens a folder in the same way, its last step too.
int openFolder(const QString &path, int flags);

bool knowsNoLinks(const QString &path); ///< whether it lies there

// As unlink(2) and rename(2); false with `errno` when it can't be.
bool removeFile(const QString &path);
bool renameFile(const QString &from, const QString &to);

/// Who knows which database is open; "" for none.
void setDatabasePlace(QString (*folder)());
