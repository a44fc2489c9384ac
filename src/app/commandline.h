#pragma once

#include <QStringList>

/// What the program was started with. A switch that ends in a colon takes the rest of its argument.
struct CommandLine {
    QString userName; ///< /U: logs this user on without a dialog
    QString password; ///< /H:
    QString databaseFolder; ///< /DB: in place of the one used last
    bool diagnostics = false; ///< /D writes the timing log
    bool serviceMode = false; ///< /SERVICE_MODE, asked about; with diagnostics
};

CommandLine parseCommandLine(const QStringList &arguments);
