#include "engine/server/dialect.h"

#include "engine/database_p.h"
#include "engine/sqltokens.h"
#include <sqlite3.h>

namespace {

/// Reads a statement once, from left to right.
class Translation {
public:
    Translation(const QString &sql, const ServerSchemas &schemas)
        : m_sql(sql), m_tokens(sqlTokens(sql)), m_schemas(schemas)
    {
        m_changesTables = token(0).is("CREATE") || token(0).is("ALTER") || token(0).is("DROP");
        for (size_t at = 0; at + 2 < m_tokens.size(); ++at)
            if (m_schemas.contains(m_tokens[at].text) && m_tokens[at + 1].is("."))
                if (const TableDef *table = Catalogue::instance().find(m_tokens[at + 2].text))
                    m_tables.append(table);
        m_sumsUp = isOneOf(token(1), {"COUNT", "SUM", "MIN", "MAX", "AVG"}) && token(2).is("(");
        m_hasOuterJoin = std::ranges::any_of(
            m_tokens, [](const SqlToken &one) { return one.is("LEFT") || one.is("RIGHT") || one.is("FULL"); });
    }

    QString text()
    {
        for (; token().kind != SqlToken::End; m_likeEnds = m_likeEnds == m_at ? 0 : m_likeEnds) {
            if (m_at > 0 && token().begin > token(-1).end)
                m_out += u' '; // comments go
            const bool isYes = isColumnAsCondition();
            const bool isCapitalised = isValueInCapitals();
            if (!(m_changesTables && changeOfTables()) && !name() && !parameter() && !comparison() && !isTruth()) {
                order();
                copy();
            }
            if (isYes)
                m_out += QStringLiteral("<>0");
            if (isCapitalised)
                m_out += QStringLiteral(" COLLATE polish");
            if (m_likeEnds == m_at)
                m_out += QStringLiteral(" ESCAPE ''");
            if (std::exchange(m_nameless, 0) == m_at)
                m_out += QStringLiteral(" AS q") + QString::number(m_at);
        }
        endTerm();
        if (m_givesKeys)
            m_out.prepend(QStringLiteral("CREATE SEQUENCE IF NOT EXISTS %1 AS int; ").arg(ownSequence()));
        return m_out;
    }

private:
    const SqlToken &token(int ahead = 0) const
    {
        const auto place = ptrdiff_t(m_at) + ahead;
        return place < 0 || place >= ptrdiff_t(m_tokens.size()) ? m_tokens.back() : m_tokens[size_t(place)];
    }
    QString written(const SqlToken &one) const { return m_sql.mid(one.begin, one.end - one.begin); }
    void copy() { m_out += written(m_tokens[m_at++]); }
    void put(const QString &text, size_t tokens)
    {
        m_out += text;
        m_at += tokens;
    }
    static bool isOneOf(const SqlToken &one, std::initializer_list<const char *> words)
    {
        return std::ranges::any_of(words, [&](const char *word) { return one.is(word); });
    }

    /// firm."KSIEGA", next_key('firm','KSIEGA'), functions with another name
    bool name()
    {
        const size_t before = m_at;
        if (token().kind == SqlToken::DoubleQuoted) {
            if (const ColumnDef *column = misspeltColumn(); column && (token(-1).is(".") || !isGiven(token().text)))
                put(quotedName(column->name), 1);
            return m_at != before;
        }
        if (token().kind != SqlToken::Word)
            return false;
        if (token(1).is(".") && token(2).isName() && m_schemas.contains(token().text)) {
            const SqlToken &table = token(2);
            const bool isOwn = table.kind == SqlToken::Word && !table.text.startsWith(QLatin1String("lidvar_"));
            put(m_schemas[token().text] + u'.' + quotedName(isOwn ? tableNameOf(table.text) : table.text), 3);
        } else if (token().is("next_key") && token(5).is(")")) {
            put(QStringLiteral("(%1)::int").arg(nextKeysSql(m_schemas.value(token(2).text), token(4).text, u"1")), 6);
        } else if (token().is("rowid") && !m_tables.isEmpty()) {
            put(quotedName(m_tables.first()->key), 1);
        } else if (isOneOf(token(), {"TRUE", "FALSE"}) && isOneOf(token(-1), {"=", "<>", "!="})) {
            put(token().is("TRUE") ? QStringLiteral("1") : QStringLiteral("0"), 1);
        } else if (token().is("ORDER") && token(2).is("rowid") && m_sumsUp) {
            m_at += 3; // one row has no order
        } else if (const ColumnDef *column = misspeltColumn()) {
            put(quotedName(column->name), 1);
        } else if (token().is("ifnull") && token(1).is("(")) {
            put(QStringLiteral("coalesce"), 1);
        } else if (token().is("COLLATE") && token(1).is("BINARY")) {
            put(QStringLiteral("COLLATE \"C\""), 2);
        }
        return m_at != before;
    }

    /// The server tells "Rok" from "ROK", and a name without quotes loses its capitals there.
    const ColumnDef *misspeltColumn() const
    {
        const SqlToken &name = token();
        const QByteArray word = name.text.toUtf8();
        if (m_changesTables || token(1).is("(") || token(1).is(".")
            || (name.kind == SqlToken::Word && sqlite3_keyword_check(word.constData(), int(word.size()))))
            return nullptr;
        const ColumnDef *column = columnOfTables(name.text);
        return column && name.isQuoted() && column->name == name.text ? nullptr : column;
    }

    const ColumnDef *columnOfTables(const QString &name) const
    {
        const ColumnDef *found = nullptr;
        for (const TableDef *table : m_tables)
            if (const ColumnDef *column = table->column(name); column && (!found || column->name == name))
                found = column;
        return found;
    }

    /// SELECT … AS "ROK": it is called so from there on.
    bool isGiven(const QString &name) const
    {
        for (size_t at = 1; at < m_tokens.size(); ++at)
            if (m_tokens[at - 1].is("AS") && m_tokens[at].kind == SqlToken::DoubleQuoted && m_tokens[at].text == name)
                return true;
        return false;
    }

    /// ?1, ? and :name
    bool parameter()
    {
        int number = 0;
        size_t tokens = 1;
        if (token().is("?")) {
            const bool numbered = token(1).kind == SqlToken::Number && token(1).begin == token().end;
            number = numbered ? token(1).text.toInt() : m_parameters + 1;
            tokens += size_t(numbered);
        } else if (token().kind == SqlToken::Parameter) {
            number = m_named.value(token().text, m_parameters + 1);
            m_named.insert(token().text, number);
        } else {
            return false;
        }
        m_parameters = std::max(m_parameters, number);
        put(u'$' + QString::number(number), tokens);
        return true;
    }

    /// IS compares any two values; LIKE has no sign that takes away another one's meaning, unless ESCAPE names it.
    bool comparison()
    {
        if (token().is("IS") && !m_changesTables) {
            const size_t words = token(1).is("NOT") ? 2 : 1;
            if (isOneOf(token(int(words)), {"NULL", "DISTINCT", "TRUE", "FALSE"}))
                return false;
            put(words == 2 ? QStringLiteral("IS DISTINCT FROM") : QStringLiteral("IS NOT DISTINCT FROM"), words);
            return true;
        }
        if (token().is("LIKE") && !token(1).is("(")) {
            const size_t end = endOfPattern();
            if (!m_tokens[end].is("ESCAPE"))
                m_likeEnds = end;
        }
        return false;
    }

    size_t endOfPattern() const
    {
        int open = 0;
        for (size_t at = m_at + 1;; ++at) {
            const SqlToken &one = m_tokens[at];
            if (one.kind == SqlToken::End
                || (open == 0
                    && isOneOf(one, {")",     ",",     "AND",   "OR",    "THEN",   "ELSE",   "END",  "WHEN",
                                     "GROUP", "ORDER", "LIMIT", "UNION", "ESCAPE", "HAVING", "JOIN", "LEFT",
                                     "CROSS", "INNER", "WHERE", "AS",    "=",      "<>",     "IS",   "NATURAL"})))
                return at;
            open += one.is("(") - one.is(")");
        }
    }

    /// WHERE "Debt", AND NOT k."Debt"
    bool isColumnAsCondition() const
    {
        if (m_changesTables || token().kind == SqlToken::SingleQuoted || !token().isName()
            || (token(1).kind != SqlToken::End
                && !isOneOf(token(1), {")", "AND", "OR", "GROUP", "ORDER", "LIMIT", "UNION", "HAVING"})))
            return false;
        const int before = token(-1).is(".") ? -3 : -1;
        if (!isOneOf(token(before), {"WHERE", "AND", "OR", "NOT", "ON", "HAVING"})
            || (token(before).is("AND") && m_endsBetween)
            || (token(before).is("NOT") && !isOneOf(token(before - 1), {"WHERE", "AND", "OR", "(", "ON"})))
            return false;
        const ColumnDef *column = columnOfTables(token().text);
        return column && serverTypeOf(column->type) == QLatin1String("int");
    }

    /// upper(?1): by itself a value has the order of the database, which knows no capitals but A to Z.
    bool isValueInCapitals() const
    {
        return token(-1).is("(") && isOneOf(token(-2), {"upper", "lower"})
            && (token().is("?") || token().kind == SqlToken::Parameter || token().kind == SqlToken::SingleQuoted);
    }

    /// A number that stands for a condition: WHERE 1, (0), AND 1
    bool isTruth()
    {
        if (token().is("AND"))
            m_endsBetween = std::exchange(m_between, false);
        m_between = m_between || token().is("BETWEEN");
        if (token().kind != SqlToken::Number || (token().text != u'0' && token().text != u'1'))
            return false;
        const bool inBrackets = token(-1).is("(") && token(1).is(")");
        if (!isOneOf(token(inBrackets ? -2 : -1), {"WHERE", "AND", "OR", "NOT", "ON", "HAVING", "("})
            || (!inBrackets
                && (token(-1).is("(") || (token(-1).is("AND") && m_endsBetween)
                    || (token(-1).is("NOT") && token(-2).is("IS")))))
            return false;
        if (token(1).kind != SqlToken::End
            && !isOneOf(token(1),
                        {")", "AND", "OR", "GROUP", "ORDER", "LIMIT", "UNION", "HAVING", "WHERE", "LEFT", "JOIN"}))
            return false;
        put(token().text + QStringLiteral("=1"), 1);
        return true;
    }

    // --- Order: for SQLite nothing is less than anything

    struct Term {
        bool isOpen = false; ///< we are in a list that sorts
        bool descends = false;
        size_t begin = 0;
        int number = 0; ///< in its list
        bool isTable = false; ///< these brackets hold a SELECT from which another one reads
    };

    static bool isAlias(const SqlToken &one)
    {
        const QByteArray word = one.text.toUtf8();
        return one.is("AS") || one.isQuoted()
            || (one.kind == SqlToken::Word && !sqlite3_keyword_check(word.constData(), int(word.size())));
    }

    void order()
    {
        if (token().is("(")) {
            // The fields of an index are such a list, too.
            const bool isTable = isOneOf(token(-1), {"FROM", "JOIN"}) && token(1).is("SELECT");
            m_terms.push_back({m_isIndex && m_terms.size() == 1, false, m_at + 1, 0, isTable});
        } else if (token().is(")")) {
            endTerm();
            if (m_terms.back().isTable && !isAlias(token(1)))
                m_nameless = m_at + 1;
            if (m_terms.size() > 1)
                m_terms.pop_back();
        } else if (m_isIndex && token().is("WHERE")) {
            m_isIndex = m_changesTables = false; // its fields are told, and a condition is as everywhere
        } else if (token().is("ORDER") && token(1).is("BY")) {
            m_terms.back() = {true, false, m_at + 2, 0, m_terms.back().isTable};
        } else if (m_terms.back().isOpen && token().is(",")) {
            const int next = m_terms.back().number + 1;
            endTerm();
            m_terms.back() = {true, false, m_at + 1, next, m_terms.back().isTable};
        } else if (m_terms.back().isOpen && token().is("DESC")) {
            m_terms.back().descends = true;
        } else if (m_terms.back().isOpen && isOneOf(token(), {"LIMIT", "UNION", "ROWS", "RANGE", "OFFSET"})) {
            endTerm();
        } else if (m_terms.back().isOpen && token().is("NULLS")) {
            m_terms.back().isOpen = false; // said already
        }
    }

    void endTerm()
    {
        Term &term = m_terms.back();
        if (!term.isOpen)
            return;
        term.isOpen = false;
        if (isKeyAlone(term))
            return;
        qsizetype end = m_out.size();
        while (end > 0 && m_out[end - 1].isSpace())
            --end;
        m_out.insert(end, term.descends ? QStringLiteral(" NULLS LAST") : QStringLiteral(" NULLS FIRST"));
    }

    /// The index of the primary key knows no such order, and keys are never null.
    bool isKeyAlone(const Term &term) const
    {
        const size_t last = m_at - size_t(term.descends);
        return !m_hasOuterJoin && !m_isIndex && term.number == 0 && last == term.begin + 1 && !token().is(",")
            && (m_tokens[term.begin].text == QLatin1String("@I") || m_tokens[term.begin].is("rowid"));
    }

    // --- CREATE, ALTER, DROP

    bool changeOfTables()
    {
        if (token().is("INDEX"))
            return index();
        const bool isColumn = (!m_isIndex && m_terms.size() == 2 && isOneOf(token(-1), {"(", ","}))
            || (token(-1).is("COLUMN") && token(-2).is("ADD"));
        if (isColumn && !isOneOf(token(), {"UNIQUE", "PRIMARY"}))
            return column();
        if (token(-1).is("COLUMN") && token().kind == SqlToken::Word && !m_tables.isEmpty()) {
            put(columnName(), 1);
            return true;
        }
        const size_t before = m_at;
        if (token().is("AUTOINCREMENT")) {
            m_givesKeys = true;
            m_out += QStringLiteral("DEFAULT nextval('%1')").arg(ownSequence().replace(u'\'', QLatin1String("''")));
        }
        m_at += token().is("AUTOINCREMENT") ? 1 : token().is("WITHOUT") && token(1).is("ROWID") ? 2 : 0;
        return m_at != before;
    }

    /// Of "CREATE TABLE firm.X"
    QString ownSequence() const { return keySequence(m_schemas.value(m_tokens[2].text), m_tokens[4].text); }

    /// As other statements will call it: what has no quotes there has none here, unless the catalogue knows it.
    QString columnName() const
    {
        const ColumnDef *known = m_tables.isEmpty() ? nullptr : m_tables.first()->column(token().text);
        return token().isQuoted() ? quotedName(token().text) : known ? quotedName(known->name) : token().text;
    }

    /// "Nazwa" TEXT(40)
    bool column()
    {
        put((token(-1).is("COLUMN") ? QStringLiteral("IF NOT EXISTS ") : QString()) + columnName(), 1);
        QStringList type;
        for (; token().kind == SqlToken::Word && !isOneOf(token(), {"COLLATE", "PRIMARY", "UNIQUE", "NOT"}); ++m_at)
            type.append(token().text);
        m_at += token().is("(") ? 3 : 0;
        m_out += u' ' + serverTypeOf(columnFromSql({}, type.join(u' ')).type);
        return true;
    }

    /// CREATE INDEX firm."KSIEGA.wg Nazwy" ON "KSIEGA"(…): there the schema stands before the table.
    bool index()
    {
        put(QStringLiteral("INDEX"), 1);
        if (token().is("IF"))
            put(token(1).is("NOT") ? QStringLiteral(" IF NOT EXISTS") : QStringLiteral(" IF EXISTS"),
                token(1).is("NOT") ? 3 : 2);
        m_isIndex = token(3).is("ON");
        if (m_isIndex)
            put(QStringLiteral(" %1 ON %2.%3")
                    .arg(quotedName(token(2).text), m_schemas.value(token().text), quotedName(token(4).text)),
                5);
        return true;
    }

    const QString &m_sql;
    const std::vector<SqlToken> m_tokens;
    const ServerSchemas &m_schemas;
    QList<const TableDef *> m_tables; ///< of the catalogue, that it names
    size_t m_at = 0;
    QString m_out;
    int m_parameters = 0;
    QHash<QString, int> m_named;
    std::vector<Term> m_terms{Term{}}; ///< one for each open bracket
    size_t m_likeEnds = 0;
    size_t m_nameless = 0; ///< behind a SELECT that needs a name
    bool m_between = false; ///< its AND comes
    bool m_endsBetween = false; ///< the last AND was one's
    bool m_hasOuterJoin = false;
    bool m_sumsUp = false; ///< all rows into one
    bool m_changesTables = false;
    bool m_isIndex = false;
    bool m_givesKeys = false;
};

} // namespace

QString serverSql(const QString &sql, const ServerSchemas &schemas)
{
    return Translation(sql, schemas).text();
}

QString serverTypeOf(FieldType type)
{
    switch (type) {
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
    case FieldType::Autoinc:
    case FieldType::Boolean:
        return QStringLiteral("int");
    case FieldType::Float:
        return QStringLiteral("float8");
    case FieldType::Currency:
        return QStringLiteral("numeric(19,4)");
    case FieldType::Graphic:
    case FieldType::Blob:
    case FieldType::Bytes:
        return QStringLiteral("bytea");
    default:
        return QStringLiteral("text");
    }
}

QString keySequence(const QString &serverSchema, const QString &table)
{
    return serverSchema + u'.' + quotedName(table + QStringLiteral("@keys"));
}

QString nextKeysSql(const QString &serverSchema, const QString &table, QStringView count)
{
    const TableDef *known = Catalogue::instance().find(table);
    return QStringLiteral("lidvar.next_keys('%1',%2,(SELECT max(%3) FROM %4.%5))")
        .arg(QString(keySequence(serverSchema, table)).replace(u'\'', QLatin1String("''")), count,
             quotedName(known ? known->key : QStringLiteral("@I")), serverSchema, quotedName(table));
}
