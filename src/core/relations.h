#pragma once

#include "engine/database.h"
#include <functional>
#include <map>

/// A counted reference of the catalogue: `field` of a row in `detail` names a row of `master` by its "@I". The master's
/// "@UC" counts such rows, and a row that is in use can't be deleted.
struct Relation {
    QString detail;
    QString field;
    QString master;
};

const QList<Relation> &tableRelations();
QList<Relation> relationsOf(const QString &detail);
/// The tables that refer to `master`, as users call them, one a line: "- KSIĘGA…". "" when there are none.
QString UsingWindowsText(const QString &master);

/// How much the use counters of some rows change. Counters change relatively, so that two computers' changes add up.
class UseCountChanges {
public:
    void add(const QString &folder, const QString &master, int id, int by);
    void add(const UseCountChanges &other, int times = 1); ///< -1 takes them back
    /// Writes the changes of rows in `folder`.
    void apply(Database &database, const QString &folder) const;
    UseCountChanges outside(const QString &folder) const; ///< those of rows in other folders
    UseCountChanges raises() const; ///< those that count up
    void applyAll(Database &database) const; ///< each folder by itself
    /// Notes in `folder` that these changes of the installation's rows are due; -1: they have been made.
    void noteDue(Database &database, const QString &folder, int times = 1) const;
    /// Makes those that a computer left due when it stopped. Where one is just at it, a counter may come out too high.
    static void makeDue(Database &database, const QString &folder);
    /// Those of the installation's rows, as others make them when this program ends before it gets there.
    QString toWord() const;
    static UseCountChanges fromWord(const QString &word, const QString &installation);
    bool isEmpty() const { return m_changes.empty(); }
    bool operator==(const UseCountChanges &) const = default;

private:
    using Row = std::tuple<QString, QString, int>; ///< folder, table, "@I"
    std::map<Row, int> m_changes;
};

/// What rows in a firm's folder use of dictionaries that all firms share.
UseCountChanges usesOfShared(int firm);

/// Counts every use again; throws when somebody else works on the database. Dictionaries that firms share are counted
/// over all firms; `allFirms` also mends the firms' own ones, else only the current firm's.
void RebuildUseCounters(const std::function<void(int steps)> &begin,
                        const std::function<void(const QString &path, const QString &caption)> &step, bool allFirms);
