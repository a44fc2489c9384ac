#pragma once

#include "engine/catalogue.h"
#include "engine/database.h"
#include "engine/sqltokens.h"
#include <QHash>

/// Rewrites a SELECT word by word. What a quoted text means depends on its place: behind "A." a column, where a table
/// is expected a table, behind AS and in ORDER BY a name, anywhere else a value.
class Translator {
public:
    Translator(Database &database, const QString &folder, const QString &sql)
        : m_database(database), m_folder(folder), m_tokens(sqlTokens(sql))
    {
        findSources();
    }
    QString statement();

private:
    enum Clause { Values, Select, Tables, Where, Names };

    /// What is open between "(" and ")".
    struct Level {
        Clause clause = Values;
        QString close = QStringLiteral(")");
        bool substring = false; ///< FROM and FOR stand for commas
        bool between = false; ///< the next AND belongs to BETWEEN
        bool comparable = true; ///< what it gives can be compared with the column inside
    };

    const SqlToken &token(size_t ahead = 0) const { return m_tokens[std::min(m_at + ahead, m_tokens.size() - 1)]; }
    bool take(const char *word);
    [[noreturn]] void refuse() const;
    void put(const QString &text) { m_out.append(text); }
    Level &level() { return m_levels.back(); }

    void findSources();
    size_t behindTable(size_t at) const;
    const ColumnDef *columnOf(const QString &alias, const QString &name) const;

    void next();
    void openBracket();
    void closeBracket();
    void comma();
    bool keyword();
    void table();
    void column();
    void word();
    void value(const SqlToken &text);
    bool emptyComparison();
    bool decimalComma();
    void function();
    void cast();
    void nameAggregate();
    QString plainTable(); ///< the next table with its schema, without an alias

    Database &m_database;
    QString m_folder;
    std::vector<SqlToken> m_tokens;
    size_t m_at = 0;
    QStringList m_out;
    std::vector<Level> m_levels = std::vector<Level>(1);
    QHash<QString, std::vector<const TableDef *>> m_sources; ///< by folded alias
    QHash<QString, QString> m_resultNames; ///< given by AS, folded
    QHash<size_t, QString> m_nameBehind; ///< for an aggregate without a name, by the place of its ")"
    const ColumnDef *m_compared = nullptr; ///< the column that the next value is compared with
    int m_tablesRead = 0;
    bool m_ordered = false; ///< by itself, or it has no rows of its table
};

/// "C:\Lidvar\BIN\BANK.DB", KSIEGA.DB and "ksiega" as the name of the table.
QString nameOfPath(const QString &path);
