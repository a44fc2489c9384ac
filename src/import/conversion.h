#pragma once

#include "import/converterparameters.h"
#include "import/faultlist.h"
#include <functional>

class Database;

/// Whom a conversion asks what no plain question can.
struct ConversionUser {
    /// Whether he goes on in spite of a list of faults, which can be longer than the screen.
    std::function<bool(const QString &question, const QString &faults)> goesOn;
    /// Asked when ADMIN would have none afterwards: he keeps the one that he has here. Throws to give up.
    std::function<QString()> newAdminPassword;
};

/// Puts the data of an earlier installation, or folders of an archive, in the place of the open database's own.
struct DataConversion {
    struct Folder {
        QString source; ///< where it was unpacked
        QString target; ///< BIN of the open database, or a firm's folder in it
    };

    ConverterParameters parameters;
    QString source; ///< the installation's folder; an archive's is among the parameters
    bool withSettings = true; ///< the INI files come too
    bool sameUsers = false; ///< general data come back to their own database: its users keep their settings and secrets
    QList<Folder> folders; ///< of an archive, where it is more than the one among the parameters
    QStringList removed; ///< firms' folders that go with the general data, without others in their place
    bool oldBooks = false; ///< the tables were files of their own before the caller converted them
    FaultList faults; ///< that the caller knows of

    /// Completes general data that come from an archive, before they take their place.
    std::function<void(Database &draft)> complete;
    /// Writes into the installation's tables what is to hold from the moment in which firms' folders are replaced.
    std::function<void()> together;

    ConversionUser user;
    std::function<void(const QString &name)> onFolder; ///< "BIN", "DANE.2"
    std::function<void(const QString &path, int done, int all)> onTable;

    /// Checks the source and asks about what is unusual, and once about all that is wrong with its data, before it
    /// changes anything; "Nie" ends it with `AbortError`. The program must have the database alone and no table open.
    /// The source is only read, and refused while a program works in it. After an error the database is as it was.
    /// Either way no firm may be current afterwards.
    void run() const;
};
