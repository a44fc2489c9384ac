#pragma once

#include "engine/foreignfolder.h"
#include "import/missingrows.h"
#include <functional>

class Table;

/// The converter's engine: makes the tables of a folder in a draft from those of an earlier installation, also from the
/// time when each was a file of its own. A table that is built as declared comes over as it is. Any other is carried
/// row by row, by the names of its columns and through the rules of its time, with its keys; a row that collides with
/// an earlier one on a unique key is told to the user and left out. Tables that the source lacks are empty. One engine
/// serves one conversion.
class TKonwert7F {
public:
    /// `draft` is laid out as a database folder. `plainCopies`: tables that are kept although nothing declares them.
    TKonwert7F(const QString &draft, const QStringList &plainCopies);

    std::function<void(const QString &path)> onTable; ///< before each declared table, with its path in the source

    /// Makes the draft's folder `name`, "BIN" before any firm's. `sameVersion`: tables of the present schema are taken
    /// as they are. Errors begin with "Błąd konwersji danych:".
    void Konwertuj_katalog(const ForeignFolder &source, const QString &name, bool sameVersion);

    /// For when the folders have become the open database's, which knows what each firm shares: a row that a converted
    /// table refers to and that its folder lacks is made, with that key and "NN…" for a name.
    void Sprawdz_i_uzupelnij();

private:
    void takeOldTables(Database &draft, const QString &source, const QString &name);
    void completeOldFolder(Database &draft, const QString &name);
    void convertTables(Database &draft, const QString &source, const QString &name);
    void Kopiuj_dane(Database &draft, const QString &folder, const QString &table);

    QString m_draft;
    QStringList m_plainCopies;
    MissingRows m_missing;
    bool m_old = false; ///< the folder at hand has tables that were files
    bool m_withGeneralData = false; ///< else a firm goes on with those of the open database
    bool m_withoutPasswords = false; ///< users came without theirs
    QHash<QString, QStringList> m_converted; ///< tables that were carried row by row, by the name of their folder
};
