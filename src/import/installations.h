#pragma once

#include <QDateTime>
#include <QStringList>
#include <functional>

// Earlier installations: database folders of this program that the converter can take data from. They are only read.

struct Installation {
    QString folder;
    QString program; ///< "" when its program.ini doesn't tell
    QString version; ///< the same
    QDateTime changed; ///< when its users, firms or dictionaries were written last

    static Installation in(const QString &folder);
    bool isValid() const; ///< it has tables and program.ini in BIN; old ones may have lost that
};

/// Throws what the user is to be told of a folder that he typed, unless it is a valid installation.
void checkSourceFolder(const QString &folder);
bool hasTables(const QString &folder); ///< BIN or a firm's; also such as were files of their own

bool isFirmFolderName(const QString &name); ///< "DANE." with nothing or a number but 0, in any case
QStringList firmFolderNames(const QString &installation); ///< as the disk spells them

/// Where the version before this one probably lies: "Baza.20x" for "Baza.30x". Other names are answered as they are.
QString previousVersionFolder(const QString &folder, const QString &version);

/// Looks through a whole disk for installations of `program` that are not newer than `version`.
struct InstallationSearch {
    QString program;
    QString version;
    QString except; ///< the open database
    std::function<void(const Installation &)> found;
    std::function<bool(const QString &folder)> entering; ///< answers whether to go on

    /// The disk on which `start` lies, from there outwards. Follows no link, enters no other disk, and passes by what
    /// it may not read. False when it was broken off.
    bool run(const QString &start) const;
};
