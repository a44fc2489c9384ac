#pragma once

#include "import/conversion.h"
#include "maintenance/archiveinfo.h"
#include <functional>

/// An archive that the user chose.
struct ChosenArchive {
    enum class Kind {
        Archive, ///< one of ours
        SafetyCopy, ///< that the verification made
        OldPacks, ///< of earlier programs: those that lie together are parts of one
    };

    QString file;
    ArchiveInfo info;
    Kind kind = Kind::Archive;

    /// Throws what the user is to be told of a file that is none. `askFolder`: where its next volume is.
    static ChosenArchive read(const QString &file, const std::function<QString(const QString &name)> &askFolder);
    /// Whether these parts of it can be restored: for before anything is asked or closed. Throws what old packs lack,
    /// and "Nieprawidłowe hasło"; asks about packs of different days.
    void check(const QList<ArchiveInfo::Part> &parts, const QString &password) const;
};

/// Whether the archive was made by a program of another generation: below 0 by an older one.
int compareGenerations(const QString &archive, const QString &program);

/// Puts parts of an archive in the place of the open database's folders: all of them, or none. What a failure leaves is
/// taken back by the next opening of the database. The program must have the database alone and no table open; no firm
/// is current afterwards.
struct Restoring {
    struct Choice {
        ArchiveInfo::Part part;
        int firm = 0; ///< whose place it takes, or `newFirm`: the same firm can have another number here
    };

    static constexpr int newFirm = -1; ///< one that is added to the database, from an archive with the firms' cards

    ChosenArchive archive;
    QString password;
    QList<Choice> choices;
    bool decode = true; ///< a coded archive gets its texts back from the present data
    QString copy; ///< the archive that keeps what is replaced, see `archiveOfReplaced`; "": nothing does

    ConversionUser user;

    /// Asks before firms are lost that the archive doesn't know.
    void run() const;
};

/// The number of an archive's firm in the open database, when only its data come back; `Restoring::newFirm` when it is
/// to be added. Asks where that isn't certain; throws when there is none, `AbortError` when the user gives up.
int firmToRestore(const ArchiveInfo::Part &part, bool canBeAdded);
