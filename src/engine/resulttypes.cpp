#include "engine/resulttypes.h"

#include "engine/database_p.h"
#include "engine/sqltokens.h"

namespace {

/// Types of the expressions of a statement, by the name under which its SELECTs give them.
class ExpressionTypes {
public:
    explicit ExpressionTypes(const QString &sql) : m_sql(sql), m_tokens(sqlTokens(sql))
    {
        for (const SqlToken &token : m_tokens)
            if (const TableDef *table = token.isName() ? Catalogue::instance().find(token.text) : nullptr)
                m_tables.append(table);
        // The innermost SELECT stands last: outer ones may use its names.
        for (size_t at = m_tokens.size(); at-- > 0;)
            if (m_tokens[at].is("SELECT"))
                readSelect(at + 1);
    }
    const ColumnDef *find(const QString &name) const
    {
        const auto found = m_types.constFind(foldedName(name));
        return found == m_types.constEnd() ? nullptr : &*found;
    }

private:
    void readSelect(size_t at)
    {
        int open = 0;
        size_t begin = at;
        for (;; ++at) {
            const SqlToken &token = m_tokens[at];
            const bool ends = token.kind == SqlToken::End || (open == 0 && (token.is("FROM") || token.is(")")));
            if (ends || (open == 0 && token.is(","))) {
                readItem(begin, at);
                begin = at + 1;
            }
            if (ends)
                return;
            open += token.is("(") - token.is(")");
        }
    }

    void readItem(size_t begin, size_t end)
    {
        if (begin >= end)
            return;
        const SqlToken &last = m_tokens[end - 1];
        const bool hasAs = end - begin > 2 && m_tokens[end - 2].is("AS");
        const bool named = hasAs
            || (end - begin > 1 && last.isName() && !last.is("END")
                && (m_tokens[end - 2].is(")") || m_tokens[end - 2].isName()));
        const size_t behind = end - size_t(named) - size_t(hasAs); // the expression alone
        const QString name =
            named ? last.text : m_sql.mid(m_tokens[begin].begin, m_tokens[end - 1].end - m_tokens[begin].begin);
        ColumnDef type;
        if (m_tokens[begin].is("COUNT")) {
            type.type = FieldType::Integer;
        } else if (m_tokens[begin].is("CAST") && m_tokens[behind - 2].is("INTEGER")) {
            type.type = FieldType::Integer;
        } else {
            const ColumnDef *source = nullptr;
            for (size_t at = begin; at < behind && !source; ++at)
                if (m_tokens[at].kind == SqlToken::Word || m_tokens[at].kind == SqlToken::DoubleQuoted)
                    source =
                        m_tokens[at + 1].is(".") || m_tokens[at + 1].is("(") ? nullptr : sourceOf(m_tokens[at].text);
            if (!source)
                return;
            type = *source;
        }
        m_types.insert(foldedName(name), type);
    }

    const ColumnDef *sourceOf(const QString &name) const
    {
        if (const ColumnDef *inner = find(name))
            return inner;
        for (const TableDef *table : m_tables)
            if (const ColumnDef *column = table->column(name))
                return column;
        return nullptr;
    }

    const QString &m_sql;
    std::vector<SqlToken> m_tokens;
    QList<const TableDef *> m_tables;
    QHash<QString, ColumnDef> m_types;
};

} // namespace

QList<ResultColumn> resultColumns(sqlite3_stmt *statement, const QString &sql)
{
    const ExpressionTypes expressions(sql);
    QList<ResultColumn> columns;
    QStringList names;
    for (int i = 0; i < sqlite3_column_count(statement); ++i) {
        ResultColumn column;
        const QString name = QString::fromUtf8(sqlite3_column_name(statement, i));
        const QString origin = QString::fromUtf8(sqlite3_column_origin_name(statement, i));
        const TableDef *table = Catalogue::instance().find(QString::fromUtf8(sqlite3_column_table_name(statement, i)));
        const ColumnDef *source = table ? table->column(origin) : nullptr;
        if (source)
            static_cast<ColumnDef &>(column) = *source;
        else if (!origin.isEmpty())
            static_cast<ColumnDef &>(column) =
                columnFromSql(origin, QString::fromUtf8(sqlite3_column_decltype(statement, i)));
        else if ((source = expressions.find(name)))
            static_cast<ColumnDef &>(column) = *source;
        else
            column.unknown = true;

        if (name != column.name)
            column.label.clear();
        column.name = name;
        for (int again = 1; names.contains(column.name, Qt::CaseInsensitive); ++again)
            column.name = name + u'_' + QString::number(again);
        names.append(column.name);
        column.required = false;
        column.aliases.clear();
        columns.append(column);
    }
    return columns;
}
