#pragma once

#include <QFile>

/// Names in an archive are somebody's words: only plain ones may become files. Throws for others.
QString checkedFileName(const QString &name);

/// An archive of earlier programs, "Bin.rpk" or "Dane3.rpk": a header, then the files of one folder. It is not trusted:
/// damage throws `FileError`, and its names can't lead out of the folder.
class OldPack {
public:
    /// Throws also for a file that is no pack, or the second one of several disks.
    explicit OldPack(const QString &file);

    QString program;
    QString version; ///< "3.08 (…)"
    QString firm; ///< "Dane ogólne (3)" of the general data of three firms
    QString user;
    QString started; ///< "dd-mm-yyyy hh:nn:ss"
    QString description;
    QString password; ///< in letters that nobody can read any more, as many as it had

    bool isGeneral() const; ///< no firm's data
    enum class State { Sound, Changed, Cut }; ///< since it was made; `Cut`: there were more files
    [[nodiscard]] State unpackInto(const QString &folder);

private:
    [[noreturn]] void fail() const;
    QByteArray take(qint64 size);
    bool isChecksum(qint64 place);

    QFile m_file;
    qint64 m_files = 0; ///< where they begin
    qint64 m_end = 0; ///< where they end, as the header tells
};
