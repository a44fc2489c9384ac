#include "engine/resulttypes.h"

#include "engine/database_p.h"
#include "engine/sqltokens.h"
#include "engine/values.h"
#include <optional>

namespace {

/// What a word of an expression does to the values of its columns.
enum Effect { Picks, Reckons, Converts };

Effect effectOf(const SqlToken &token, const SqlToken &next)
{
    static const QStringList picking{"(",        ")",      ",",    ".",      "MIN",      "MAX",  "IFNULL",
                                     "COALESCE", "NULLIF", "DATE", "SELECT", "DISTINCT", "THEN", "ELSE"};
    static const QStringList reckoning{"+", "-", "*", "/", "SUM", "TOTAL", "AVG", "ABS", "ROUND"};
    if (token.kind == SqlToken::Number)
        return token.text.contains(u'.') ? Reckons : Picks;
    if (token.kind != SqlToken::Sign && !(token.kind == SqlToken::Word && next.is("(")))
        return Picks;
    const QString word = token.text.toUpper();
    return picking.contains(word) ? Picks : reckoning.contains(word) ? Reckons : Converts;
}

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
        } else if (const auto told = typeOf(begin, behind)) {
            type = *told;
        } else {
            return;
        }
        m_types.insert(foldedName(name), type);
    }

    /// An expression that only picks among values has the type of its first column, or is a text where it picks written
    /// ones. One that reckons is an amount where it has one; of whole numbers it may make fractions, so there, as in
    /// all others, the values must tell.
    std::optional<ColumnDef> typeOf(size_t begin, size_t end) const
    {
        QList<const ColumnDef *> sources;
        Effect effect = Picks;
        bool inCondition = false;
        bool hasText = false;
        for (size_t at = begin; at < end; ++at) {
            const SqlToken &token = m_tokens[at];
            const SqlToken &next = m_tokens[at + 1];
            inCondition = token.is("CASE") || token.is("WHEN") || (inCondition && !token.is("THEN"));
            if (inCondition)
                continue;
            if (token.is("FROM"))
                break;
            effect = std::max(effect, effectOf(token, next));
            hasText = hasText || token.kind == SqlToken::SingleQuoted;
            if (token.isName() && token.kind != SqlToken::SingleQuoted && !next.is(".") && !next.is("("))
                if (const ColumnDef *source = sourceOf(token.text))
                    sources.append(source);
        }
        if (sources.isEmpty() && hasText && effect == Picks)
            return ColumnDef(); // a text
        if (sources.isEmpty() || effect == Converts)
            return {};
        const ColumnDef &first = *sources.first();
        if (!isIntegral(first.type) && first.type != FieldType::Float && first.type != FieldType::Currency)
            return effect == Picks ? std::optional(first) : std::nullopt;
        if (hasText)
            return {};
        for (const FieldType widest : {FieldType::Currency, FieldType::Float})
            if (std::ranges::count(sources, widest, &ColumnDef::type))
                return first.type == widest ? first : ColumnDef{.type = widest};
        return effect == Picks ? std::optional(first) : std::nullopt;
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

QList<ResultColumn> resultColumns(const PreparedStatement &statement)
{
    const ExpressionTypes expressions(statement.sql);
    QList<ResultColumn> columns;
    QStringList names;
    for (const auto &[name, tableName, origin, declaredType] : statement.results()) {
        ResultColumn column;
        const TableDef *table = Catalogue::instance().find(tableName);
        const ColumnDef *source = table ? table->column(origin) : nullptr;
        if (source)
            static_cast<ColumnDef &>(column) = *source;
        else if (!origin.isEmpty())
            static_cast<ColumnDef &>(column) = columnFromSql(origin, declaredType);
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
