#pragma once

#include <QString>
#include <QVariantList>

struct PreparedStatement;

/// The key that a new row got last. Nobody knows it yet, so nothing can belong to that row: who asks for its positions
/// and payments, as every new entry does, needs no server to learn that there are none.
class FreshKey {
public:
    void give(const QString &schema, const QString &table, qint64 key);
    void forget() { m_key = 0; } ///< something is written
    /// Whether a SELECT asks for rows that name it.
    bool hasNoRows(const PreparedStatement &statement, const QVariantList &values) const;

private:
    QString m_schema;
    QString m_table;
    qint64 m_key = 0;
};
