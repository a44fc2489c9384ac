#pragma once

#include "engine/database.h"
#include <QHash>

/// The rows of a table by what tells whether somebody is there already: texts of some columns, each cut to the width of
/// its column.
class KnownRows {
public:
    KnownRows(Database &database, const QString &folder, const QString &table, const QStringList &columns);

    int find(const QStringList &values) const; ///< the key of the first one, 0 for none
    void add(const QStringList &values, int key);

private:
    QString identity(const QStringList &values) const;

    QList<int> m_widths;
    QHash<QString, int> m_keys;
};
