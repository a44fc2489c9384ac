#pragma once

#include "engine/database.h"
#include <QHash>
#include <map>

class Table;

/// Who made a row and when, where its table keeps that.
void stampNewRow(Table &row);

/// The rows of a dictionary by their names, read once.
class DictionaryRows {
public:
    struct Dictionary {
        QString table;
        QStringList columns; ///< of a new row each gets its name; the first one is that by which rows are found
        QString (*compared)(const QString &name) = nullptr; ///< equal for names that mean the same; null: exactly
        bool mayGrow = true; ///< what it lacks is added
    };
    DictionaryRows(Database &database, const QString &folder, const Dictionary &dictionary);

    QString name(const QVariant &key) const; ///< "" for none
    QVariant key(const QString &name) const; ///< null for none
    QVariant keyOrNew(const QString &name); ///< of a row that is added where there is none, if it may
    int added() const { return m_added; }

private:
    QString compared(const QString &name) const;

    Database &m_database;
    QString m_folder;
    Dictionary m_dictionary;
    QHash<int, QString> m_names;
    QHash<QString, int> m_keys;
    int m_width;
    int m_added = 0;
};

/// The dictionaries whose rows a buffer file names instead of numbering them: countries, tax offices, payment forms and
/// currencies of the installation; groups and events where the firm at hand has them.
class BufferNames {
public:
    explicit BufferNames(Database &database); ///< without groups and events
    BufferNames(Database &database, const QString &groupsFolder, const QString &eventsFolder);

    DictionaryRows *find(const QString &table); ///< null for other tables
    QVariant columnOfEvent(const QVariant &event) const; ///< the ledger column that it proposes

private:
    void add(Database &database, const QString &folder, const DictionaryRows::Dictionary &dictionary);

    std::map<QString, DictionaryRows> m_dictionaries;
    QHash<int, int> m_columns;
};
