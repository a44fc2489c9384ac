#pragma once

#include <QSet>
#include <QString>
#include <QVariantList>
#include <vector>

struct PreparedStatement;

/// The keys that new rows got last, one a table. Until such a row is stored nobody else knows its key: nothing can
/// belong to it but what we write. So a new entry's positions aren't asked for before there are any, and then only once
/// after each that we write, whatever others store meanwhile.
class FreshKeys {
public:
    void give(const QString &schema, const QString &table, qint64 key);
    void noteWrite(const QString &schema, const QString &table); ///< its rows can name those of others from now on
    /// What is written to these tables belongs to a new row of ours, and nobody else changes it.
    void noteOwnDetails(const QString &schema, const QSet<QString> &tables);
    void forget() { m_rows.clear(); } ///< others may have taken us for gone
    QStringList tables(const QString &schema) const; ///< whose last new row isn't stored yet

    enum Details {
        Others, ///< or we can't tell
        Ours,
        None
    };
    /// Whose rows a SELECT asks for.
    Details detailsIn(const PreparedStatement &statement, const QVariantList &values) const;
    qint64 ownerIn(const PreparedStatement &statement) const; ///< the key for which it would ask for rows of ours, or 0

private:
    struct Row {
        QString schema;
        QString table;
        qint64 key;
        QSet<QString> written; ///< tables in which we have written since
        QSet<QString> own; ///< see `noteOwnDetails`
    };
    /// The SELECT's table, and the row whose details it can ask for.
    std::pair<QString, const Row *> read(const PreparedStatement &statement) const;

    std::vector<Row> m_rows;
};
