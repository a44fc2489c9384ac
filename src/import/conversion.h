#pragma once

#include "import/converterparameters.h"
#include <functional>

/// Puts the data of an earlier installation, or folders of an archive, in the place of the open database's own.
struct Conversion {
    struct Folder {
        QString source; ///< where it was unpacked
        QString target; ///< BIN of the open database, or a firm's folder in it
    };

    ConverterParameters parameters;
    QString source; ///< the installation's folder; an archive's is among the parameters
    bool withSettings = true; ///< the INI files come too
    QList<Folder> folders; ///< of an archive, where it is more than the one among the parameters

    /// Writes into the installation's tables what is to hold from the moment in which firms' folders are replaced.
    std::function<void()> together;

    std::function<void(const QString &name)> onFolder; ///< "BIN", "DANE.2"
    std::function<void(const QString &path, int done, int all)> onTable;

    /// Checks the source and asks about what is unusual; "Nie" ends it with `AbortError`. The program must have the
    /// database alone and no table open. The source is only read, and refused while a program works in it. After an
    /// error the database is as it was. Either way no firm may be current afterwards.
    void run() const;
};
