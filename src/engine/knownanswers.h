#pragma once

#include "engine/database.h"
#include <vector>

/// What a SELECT answered lately. It holds for as long as the tables that were read stay as they are, whoever works on
/// them: dictionaries and the firm's card are asked once, and not for each field that needs them.
class KnownAnswers {
public:
    enum Extent { AllRows, FirstRow };

    // What SQLite tells of a new statement.
    void readsTable(const QString &schema, const QString &table);
    void callsFunction(const QString &name);
    void readsElsewhere() { m_foreseeable = false; }

    /// Null when it has to be read.
    const QList<QVariantList> *find(Database &database, const QVariantList &values, Extent extent);
    /// What was read after `find`.
    void keep(const QVariantList &values, Extent extent, const QList<QVariantList> &rows);

private:
    struct Answer {
        QVariantList values;
        Extent extent;
        QList<QVariantList> rows;
    };
    std::vector<std::pair<QString, QString>> m_tables; ///< schema and name
    bool m_foreseeable = true; ///< the same question gets the same answer while they stay as they are
    qint64 m_change = 0; ///< of them all, when the answers were read
    std::vector<Answer> m_answers;
    size_t m_oldest = 0;
};
