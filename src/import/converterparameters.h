#pragma once

#include <QStringList>
#include <functional>

/// What the converter is called with: by the menu for a whole earlier installation, or by the restoring of an archive
/// for one folder.
struct ConverterParameters {
    enum class Archive { None, Bin, Dane };

    QString databaseFolder;
    QString firmFolder;
    QString version; ///< of the caller
    QString program;
    QString environment; ///< of the source: "WINDOWS" or "DOS"
    QStringList plainCopies; ///< tables and files that are carried over as they are, by their names up to the first "."
    Archive archive = Archive::None;
    QString archiveSource; ///< the folder that was unpacked
    QString archiveTarget; ///< BIN of the open database, or a firm's folder in it
    QString copy; ///< the archive in which the present data stay; "": none
    std::function<void()> keepPresent; ///< makes it, once the user has agreed to all. Throws to leave them in place

    static ConverterParameters ofSession(const QString &environment);

    bool isArchive() const { return archive != Archive::None; }
    QString fault() const; ///< why the wizard can't begin with them; "" when it can
    QString caption() const; ///< "Konwerter (BIN)"
    QStringList arguments() const; ///< for the outside converter
};

/// Starts KONWERT.EXE of the database's BIN folder and doesn't wait for it. Throws when there is none; tells the user
/// when it can't be started.
void startOutsideConverter(const ConverterParameters &parameters);
