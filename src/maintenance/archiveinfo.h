#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QList>
#include <QStringList>

/// What an archive tells of itself, in its file ainfo.bak. It can be read without the password.
struct ArchiveInfo {
    struct Part {
        int firm = 0; ///< 0: the general data
        QString name; ///< of the firm

        QString text() const; ///< "Dane ogólne", "Dane firmy (3) [BUK]"
        QString file() const; ///< "bin.bak", "dane3.bak"
        QString folder() const; ///< "BIN", "DANE.3"
        bool operator==(const Part &) const = default;
    };

    QString program;
    QString version;
    QString user;
    QString date;
    QString time;
    bool encrypted = false; ///< or, of an earlier program, merely closed by a password
    QList<Part> parts;
    QStringList description;
    bool coded = false; ///< see coding.h
    bool hasCards = false; ///< firms can be added from it to a database that doesn't know them
    QStringList signs; ///< of its parts, by which the books know it again, see archivesigns.h; "": of none

    static const QString fileName; ///< the first one in an archive
    QDateTime made() const;
    QByteArray written() const;
    static ArchiveInfo read(const QByteArray &file); ///< what is unknown is passed by
};

// An archive's name carries its date: "Lidvar[2024-12-11].spx".

QString archiveDateTag(QDate date);
/// The tag of another date in the name of the file, "" when there is none.
QString otherDateTag(const QString &file, const QList<QDate> &dates);
/// The name with the tag of the first date, unless it has that of one of them; another date's tag goes.
QString withDateTag(const QString &file, const QList<QDate> &dates);
QString withArchiveSuffix(const QString &file); ///< ".spx" where the name of the file has no suffix
