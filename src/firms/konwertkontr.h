#pragma once

#include "base/filelog.h"
#include "firms/libraries.h"
#include <functional>
#include <optional>

/// Moves the dictionary rows that the current firm uses between its folder and the library, and turns its switches.
/// Documents name the same contractors, addresses, accounts, events and contracts afterwards.
///
/// The references lie in the firm's file and the switches in the installation's, and no transaction spans two files.
/// So no reference changes when the switches do:
///
/// 1. In the firm's file its dictionaries get the keys that their rows have, or will have, in the library.
/// 2. In the installation's file the library takes the rows, and its use counters and the switches change.
/// 3. The firm's file drops what is shared now.
///
/// Whenever it fails or is killed, the firm is whole: as before until the second step is done, converted from then on.
class TKonwertKontr {
public:
    explicit TKonwertKontr(const Libraries &wanted);

    enum Direction { Unchanged, ToLocal, ToGlobal };
    Direction direction(const Dictionary &kind) const;

    enum class Stage { Preparing, Converting };
    /// Told when work on a dictionary begins, inside a transaction.
    std::function<void(Stage, const Dictionary &)> onProgress;

    /// Needs the database alone. `updateLibrary`: rows that the library has already take the firm's data; else they
    /// stay as they are. What it throws is the last line of the log too.
    void Convert(bool updateLibrary);

    static QString logFile(); ///< Log.txt in the firm's folder
    bool hasLog() const { return m_log.has_value(); } ///< the conversion came as far as to write it
    int differences() const { return m_differences; } ///< rows of which the log tells

private:
    bool wasShared(const QString &table) const;
    void checkTables() const;
    void announce(Stage stage, const Dictionary &kind) const;
    QStringList copiedColumns(const Dictionary &kind) const;

    QString usedRows(const Dictionary &kind) const;
    void makeKeys(const Dictionary &kind) const;

    void prepareFirm() const;
    void fetch(const Dictionary &kind) const;
    void switchOver(bool updateLibrary);
    void deliver(const Dictionary &kind, bool updateLibrary);
    void logDifferences(const Dictionary &kind);
    void keepShortNamesUnique(bool updated);
    void tidyFirm() const;

    Libraries m_before;
    Libraries m_after;
    QList<Dictionary> m_kinds; ///< those that move
    std::optional<TFileLog> m_log;
    int m_differences = 0;
};
