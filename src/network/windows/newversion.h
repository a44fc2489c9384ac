#pragma once

#include <QDateTime>
#include <QString>

/// What the service tells of a program, in a line of its ver.txt: "3.08.12 z dnia 10-05-2024 godz.08:00:00 (data …".
struct ProgramRelease {
    QString text; ///< for the user: up to the date
    QString version;
    QDateTime date;

    static ProgramRelease fromLine(const QString &line);
    static ProgramRelease newestOf(const QByteArray &file);
    /// Another version, or the same one built later.
    bool isNewerThan(const QString &otherVersion, const QDateTime &otherDate) const;
};

// Both only tell that a newer program exists: updates come by the system's packages.

void CheckForUpdates(); ///< once a day, unless the user doesn't want to know
void showNewestVersion(); ///< the user asks; throws when the service is not set up
