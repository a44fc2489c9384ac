#pragma once

#include "engine/files/foreignfolder.h"
#include "import/faultlist.h"
#include "import/missingrows.h"
#include <QHash>
#include <functional>

struct ColumnDef;
struct FieldRules;
struct TableDef;
class Field;
class Table;

/// The converter's engine: makes the tables of a folder in a draft from those of an earlier installation, also from the
/// time when each was a file of its own. A table that is built as declared comes over as it is. Any other is carried
/// row by row, by the names of its columns and through the rules of its time, with its keys. A row that collides with
/// an earlier one on a unique key is told to the user and left out. Tables that the source lacks are empty. One engine
/// serves one conversion.
///
/// Tables that were files are seldom quite sound after their years: doubtful rows come too, with what they lack, and
/// all of that is noted in `faults`.
class TKonwert7F {
public:
    /// `draft` is laid out as a database folder. `plainCopies`: tables that are kept although nothing declares them.
    TKonwert7F(const QString &draft, const QStringList &plainCopies);

    std::function<void(const QString &path)> onTable; ///< before each declared table, with its path in the source

    /// Makes the draft's folder `name`, "BIN" before any firm's. `sameVersion`: tables of the present schema are taken
    /// as they are. Errors begin with "Błąd konwersji danych:".
    void Konwertuj_katalog(const ForeignFolder &source, const QString &name, bool sameVersion);

    FaultList faults;
    /// Of a whole installation, its firms' folders: they tell which number belongs to a firm that lost its own.
    QStringList sourceFolders;
    /// When all of them are there: firms and users that are missing in the lists, and that have books or wrote them.
    void completeOldInstallation(const QStringList &folders);
    /// Users came without their passwords, which can't be told. Then ADMIN gets this one, as it is stored.
    bool isWithoutPasswords() const { return m_withoutPasswords; }
    void giveAdminPassword(const QString &hash);

    /// For when the folders have become the open database's, which knows what each firm shares: a row that a converted
    /// table refers to and that its folder lacks is made, with that key and "NN…" for a name.
    void Sprawdz_i_uzupelnij();

private:
    void takeOldTables(Database &draft, const QString &source, const QString &name);
    struct DoubtfulRows {
        QString table{};
        QStringList columns{};
        QString key{}; ///< its column
        QString insert{}; ///< SQL
        QList<QVariantList> rows{};
    };
    DoubtfulRows takeOldTable(Database &draft, const QString &folder, const QString &table, const QString &file);
    void numberDoubtfulRows(Database &draft, const QString &folder, const DoubtfulRows &doubtful);
    void restoreColumnNames(const QString &place, const TableDef &declared, QList<ColumnDef> &columns);
    void fillRequired(Field &field);
    void fillRequired(const QString &place, const Table &old, Field &field);
    void makeUnique(const QString &place, Field &field, bool anyCase, QSet<QString> &taken);
    void forgive(FieldRules &rules, const QString &place, const QString &table);
    void completeOldFolder(Database &draft, const QString &name);
    void tellMissingFiles(Database &draft, const QString &name);
    void convertTables(Database &draft, const QString &source, const QString &name);
    static void tellRefused(const QString &table, const Table &row, const Error &error);
    void Kopiuj_dane(Database &draft, const QString &folder, const QString &table);

    QString m_draft;
    QStringList m_plainCopies;
    MissingRows m_missing;
    bool m_old = false; ///< the folder at hand has tables that were files
    QStringList m_files; ///< that it has
    QHash<QString, QStringList> m_columns; ///< that these have
    QStringList m_damaged; ///< tables of the folder at hand
    QHash<QString, QMap<int, int>> m_renumbered; ///< of the folder at hand: by table, new keys with what they were
    QHash<int, int> m_users; ///< whose numbers changed
    bool m_lostUsers = false;
    bool m_withGeneralData = false; ///< else a firm goes on with those of the open database
    bool m_withoutPasswords = false;
    bool m_adminHasOne = false;
    QHash<QString, QStringList> m_converted; ///< tables that were carried row by row, by the name of their folder
};
