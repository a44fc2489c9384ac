#include "engine/translator.h"
#include "base/files.h"
#include "base/formats.h"
#include "engine/database_p.h"
#include "engine/query.h"
#include "engine/values.h"

// The users' dialect: `SELECT A.'@I' FROM KSIEGA.DB A WHERE UPPER(A.'Opis')="X"`.

static const ColumnDef dateColumn{QStringLiteral("date"), FieldType::Date};

bool Translator::take(const char *word)
{
    if (!token().is(word))
        return false;
    ++m_at;
    return true;
}

void Translator::refuse() const
{
    QStringList words;
    for (size_t i = 0; i < 6; ++i)
        words.append(token(i).text);
    throw Error(ErrorKind::InvalidSql,
                QStringLiteral("Niezrozumiałe polecenie SQL przy: ") + words.join(u' ').trimmed());
}

// --- Tables and columns

QString nameOfPath(const QString &path)
{
    return tableNameOf(withSlashes(path).section(u'/', -1));
}

/// The token behind the table that begins there: a quoted path, a word, or a word with ".DB".
size_t Translator::behindTable(size_t at) const
{
    const auto sign = [&](size_t place) { return place < m_tokens.size() && m_tokens[place].is("."); };
    return m_tokens[at].kind == SqlToken::Word && sign(at + 1) && m_tokens[at + 2].is("DB") ? at + 3 : at + 1;
}

/// Which tables stand in the statement, and by which names their columns are called.
void Translator::findSources()
{
    static const QStringList places{"FROM", "JOIN", ","};
    for (size_t i = 1; i < m_tokens.size(); ++i) {
        if (m_tokens[i - 1].is("AS") && m_tokens[i].isName())
            m_resultNames.insert(foldedName(m_tokens[i].text), m_tokens[i].text);
        if (!m_tokens[i].isName() || m_tokens[i - 1].isQuoted()
            || !places.contains(m_tokens[i - 1].text, Qt::CaseInsensitive))
            continue;
        const TableDef *table = Catalogue::instance().find(nameOfPath(m_tokens[i].text));
        if (!table)
            continue;
        size_t alias = behindTable(i);
        if (m_tokens[alias].is("AS"))
            ++alias;
        m_sources[table->name].push_back(table);
        if (m_tokens[alias].isName())
            m_sources[foldedName(m_tokens[alias].text)].push_back(table);
    }
}

const ColumnDef *Translator::columnOf(const QString &alias, const QString &name) const
{
    for (auto source = m_sources.begin(); source != m_sources.end(); ++source)
        if (alias.isEmpty() || source.key() == alias)
            for (const TableDef *table : source.value())
                if (const ColumnDef *column = table->column(name))
                    return column;
    return nullptr;
}

QString Translator::plainTable()
{
    if (!token().isName())
        refuse();
    const QString path = withSlashes(token().text);
    m_at = behindTable(m_at);
    const QString name = nameOfPath(path);
    QString folder = m_folder;
    if (path.contains(u'/')) // saved on a computer that calls the database folder otherwise
        folder = m_database.root() + u'/' + path.section(u'/', -2, -2).toUpper();
    else if (const TableDef *table = Catalogue::instance().find(name))
        if (table->folder == Folder::Either
                ? folder == m_database.firmFolder()
                : (table->folder == Folder::Installation) != (folder == m_database.installationFolder()))
            folder = m_database.folderOf(name);
    return m_database.schema(folder) + u'.' + quotedName(name);
}

void Translator::table()
{
    ++m_tablesRead;
    QString name = nameOfPath(token().text);
    put(plainTable());
    take("AS");
    static const QStringList behind{"WHERE", "JOIN", "LEFT",  "RIGHT", "FULL",  "INNER",  "OUTER",
                                    "CROSS", "ON",   "GROUP", "ORDER", "UNION", "HAVING", "SELECT"};
    if (token().isName() && (token().isQuoted() || !behind.contains(token().text.toUpper())))
        name = foldedName(m_tokens[m_at++].text);
    put(QStringLiteral("AS ") + quotedName(name));
}

void Translator::column()
{
    const QString alias = tableNameOf(token().text);
    m_at += 2;
    const SqlToken name = m_tokens[m_at++];
    if (name.is("*")) {
        put(quotedName(alias) + QStringLiteral(".*"));
        return;
    }
    if (!name.isName())
        refuse();
    m_compared = columnOf(alias, name.text);
    put(quotedName(alias) + u'.' + quotedName(m_compared ? m_compared->name : name.text));
}

void Translator::word()
{
    const QString text = m_tokens[m_at++].text;
    if (const auto given = m_resultNames.constFind(foldedName(text)); given != m_resultNames.constEnd())
        return put(quotedName(*given));
    const ColumnDef *column = columnOf({}, text);
    if (column)
        m_compared = column;
    put(column ? quotedName(column->name) : text.startsWith(u'@') ? quotedName(text) : text);
}

// --- Values

void Translator::value(const SqlToken &text)
{
    const ColumnDef *column = m_compared;
    if (token().kind == SqlToken::Sign && token(2).is(".")) // a value before its column: "1.2.2024"<=A.'Data'
        column = columnOf(tableNameOf(token(1).text), token(3).text);

    QString literal = text.text;
    const bool isMoment = column
        && (column->type == FieldType::Date || column->type == FieldType::DateTime || column->type == FieldType::Time);
    if (isMoment && m_out.last().compare(QLatin1String("LIKE"), Qt::CaseInsensitive) != 0) {
        try {
            const QVariant moment = convertedValue(literal, column->type, 0, column->name);
            literal = column->type == FieldType::DateTime
                ? moment.toDateTime().toString(QStringLiteral("yyyy-MM-dd HH:mm:ss"))
                : column->type == FieldType::Date ? moment.toDate().toString(Qt::ISODate)
                                                  : moment.toTime().toString(Qt::ISODate);
        } catch (const Error &) {
            SystemError error(ErrorKind::TypeMismatch, QStringLiteral("Type mismatch in expression: ") + text.text);
            error.field = column->name;
            throw error;
        }
    }
    put(u'\'' + literal.replace(u'\'', QLatin1String("''")) + u'\'');
}

/// An empty text is null: `="" ` asks for rows without a value.
bool Translator::emptyComparison()
{
    const bool equal = token().is("=");
    if ((!equal && !token().is("<>")) || !token(1).isQuoted() || !token(1).text.isEmpty())
        return false;
    m_at += 2;
    put(equal ? QStringLiteral("IS NULL") : QStringLiteral("IS NOT NULL"));
    return true;
}

/// `=12,5`
bool Translator::decimalComma()
{
    static const QStringList signs{"=", "<>", "<", ">", "<=", ">="};
    const bool adjoin = token(1).is(",") && token(2).kind == SqlToken::Number && token().end == token(1).begin
        && token(1).end == token(2).begin;
    if (!adjoin || level().clause != Where || !signs.contains(m_out.last()))
        return false;
    put(token().text + u'.' + token(2).text);
    m_at += 3;
    return true;
}

// --- Functions

void Translator::function()
{
    const QString name = m_tokens[m_at].text.toUpper();
    Level inside;
    if (name == QLatin1String("CAST"))
        return cast();
    if (name == QLatin1String("EXTRACT")) {
        static const QHash<QString, QString> parts{{"YEAR", "%Y"}, {"MONTH", "%m"},  {"DAY", "%d"},
                                                   {"HOUR", "%H"}, {"MINUTE", "%M"}, {"SECOND", "%S"}};
        const QString part = parts.value(token(2).text.toUpper());
        if (part.isEmpty() || !token(3).is("FROM"))
            refuse();
        m_at += 4;
        put(QStringLiteral("CAST(strftime('%1',").arg(part));
        inside.close = QStringLiteral(") AS INTEGER)");
        inside.comparable = false;
    } else {
        m_at += 2;
        inside.substring = name == QLatin1String("SUBSTRING");
        inside.comparable = name != QLatin1String("COUNT");
        const bool compared = level().clause == Where || level().clause == Names;
        if (compared && (name == QLatin1String("UPPER") || name == QLatin1String("LOWER")))
            inside.close = QStringLiteral(") COLLATE polish"); // a function loses the order of its column
        put(inside.substring ? QStringLiteral("substr(") : name + u'(');
    }
    m_levels.push_back(inside);
}

void Translator::cast()
{
    size_t as = m_at + 2;
    for (int open = 1; open > 1 || !m_tokens[as].is("AS"); ++as) {
        open += m_tokens[as].is("(") - m_tokens[as].is(")");
        if (open == 0 || m_tokens[as].kind == SqlToken::End)
            refuse();
    }
    if (m_tokens[as + 1].kind == SqlToken::End)
        refuse();
    const QString type = m_tokens[as + 1].text.toUpper();
    const QString size = m_tokens[as + 2].is("(") ? m_tokens[as + 3].text : QString();
    Level inside;
    inside.comparable = false;
    if (type.contains(QLatin1String("CHAR"))) {
        put(size.isEmpty() ? QStringLiteral("CAST(") : QStringLiteral("substr(CAST("));
        inside.close =
            size.isEmpty() ? QStringLiteral(" AS TEXT)") : QStringLiteral(" AS TEXT),1,%1)").arg(size.toInt());
    } else if (type == QLatin1String("DATE")) {
        put(QStringLiteral("date("));
    } else {
        const bool whole = type.endsWith(QLatin1String("INT")) || type == QLatin1String("INTEGER");
        put(QStringLiteral("CAST(nullif("));
        inside.close = whole ? QStringLiteral(",'') AS INTEGER)") : QStringLiteral(",'') AS REAL)");
    }
    m_at += 2;
    m_compared = type == QLatin1String("DATE") ? &dateColumn : nullptr;
    m_levels.push_back(inside);
    while (m_at < as)
        next();
    m_at = as + (size.isEmpty() ? 2 : 5);
}

/// An aggregate that has no name is called "MAX OF @I". Stands at the beginning of a result column.
void Translator::nameAggregate()
{
    static const QStringList aggregates{"MAX", "MIN", "SUM", "AVG", "COUNT"};
    const QString function = token().text.toUpper();
    if (token().kind != SqlToken::Word || !aggregates.contains(function) || !token(1).is("("))
        return;
    size_t close = m_at + 2;
    for (int open = 1; open > 0 && m_tokens[close].kind != SqlToken::End; ++close)
        open += m_tokens[close].is("(") - m_tokens[close].is(")");
    const SqlToken &behind = m_tokens[close];
    if (behind.is(",") || behind.is("FROM") || behind.kind == SqlToken::End) {
        const QString argument = m_tokens[close - 2].text;
        m_nameBehind.insert(
            close - 1, argument == u'*' ? QStringLiteral("COUNT(*)") : function + QStringLiteral(" OF ") + argument);
    }
}

// --- Word by word

/// Words that begin a part of the statement.
bool Translator::keyword()
{
    const auto begins = [&](const char *word, Clause clause) {
        if (!take(word))
            return false;
        put(QString::fromLatin1(word));
        level().clause = clause;
        m_compared = nullptr;
        return true;
    };
    m_ordered =
        m_ordered || token().is("ORDER") || token().is("GROUP") || token().is("UNION") || token().is("DISTINCT");
    if (begins("SELECT", Select)) {
        m_ordered = m_ordered || token().is("DISTINCT");
        for (const char *option : {"DISTINCT", "ALL"})
            if (take(option))
                put(QString::fromLatin1(option));
        nameAggregate();
        return true;
    }
    if (begins("FROM", Tables) || begins("JOIN", Tables)) {
        if (token().is("("))
            m_ordered = true;
        else
            table();
        return true;
    }
    if (begins("WHERE", Where) || begins("ON", Where) || begins("HAVING", Where))
        return true;
    if (token(1).is("BY") && (begins("ORDER", Names) || begins("GROUP", Names)))
        return true;
    if (take("AS")) {
        if (!token().isName())
            refuse();
        put(QStringLiteral("AS ") + quotedName(m_tokens[m_at++].text));
        return true;
    }
    return false;
}

void Translator::openBracket()
{
    ++m_at;
    Level inside;
    inside.clause = level().clause == Select || level().clause == Names ? Values : level().clause;
    m_levels.push_back(inside);
    put(QStringLiteral("("));
}

void Translator::closeBracket()
{
    if (m_levels.size() < 2)
        refuse();
    put(level().close);
    if (!level().comparable)
        m_compared = nullptr;
    m_levels.pop_back();
    if (const QString name = m_nameBehind.value(m_at++); !name.isEmpty())
        put(QStringLiteral("AS ") + quotedName(name));
}

void Translator::comma()
{
    ++m_at;
    put(QStringLiteral(","));
    if (level().clause == Select)
        nameAggregate();
    else if (level().clause == Tables && !token().is("("))
        table();
}

void Translator::next()
{
    const SqlToken &now = token();
    if (level().substring && (now.is("FROM") || now.is("FOR"))) {
        ++m_at;
        return put(QStringLiteral(","));
    }
    if (now.kind == SqlToken::Word && keyword())
        return;
    if (now.isName() && token(1).is("."))
        return column();
    if (now.kind == SqlToken::Word && token(1).is("(") && !now.is("IN") && !now.is("AND") && !now.is("OR")
        && !now.is("NOT") && !now.is("EXISTS") && !now.is("BY") && !now.is("VALUES") && !now.is("BETWEEN"))
        return function();
    if (emptyComparison())
        return;
    if (now.isQuoted()) {
        const bool isTerm = m_out.last() == u"BY" || m_out.last() == u","; // not compared with one
        ++m_at;
        return level().clause == Names && isTerm ? put(quotedName(now.text)) : value(now);
    }
    if (now.kind == SqlToken::Parameter) {
        ++m_at;
        return put(u':' + now.text);
    }
    if (now.is("("))
        return openBracket();
    if (now.is(")"))
        return closeBracket();
    if (now.is(","))
        return comma();
    if (now.kind == SqlToken::Number && decimalComma())
        return;
    if (now.is("AND") ? !std::exchange(level().between, false) : now.is("OR"))
        m_compared = nullptr;
    if (now.is("BETWEEN"))
        level().between = true;
    static const QStringList plain{"AND",   "OR",    "NOT",    "IN",     "IS",       "NULL",  "LIKE", "BETWEEN",
                                   "TRUE",  "BY",    "DESC",   "ASC",    "LEFT",     "RIGHT", "FULL", "INNER",
                                   "OUTER", "CROSS", "ALL",    "CASE",   "FALSE",    "WHEN",  "THEN", "ELSE",
                                   "END",   "UNION", "EXISTS", "ESCAPE", "DISTINCT", "VALUES"};
    if (now.kind == SqlToken::Word && !plain.contains(now.text.toUpper()))
        return word();
    if (now.is(";") && token(1).kind == SqlToken::End) {
        ++m_at;
        return;
    }
    put(now.kind == SqlToken::Word ? now.text.toUpper() : now.text);
    ++m_at;
}

QString Translator::statement()
{
    if (!token().is("SELECT"))
        refuse();
    while (token().kind != SqlToken::End)
        next();
    if (m_levels.size() != 1)
        refuse();
    // Rows of one table come in the order of their entry, whatever index SQLite takes.
    if (m_tablesRead == 1 && !m_ordered)
        put(QStringLiteral("ORDER BY rowid"));
    return m_out.join(u' ');
}

QString translateSql(Database &database, const QString &folder, const QString &sql)
{
    return Translator(database, folder, sql).statement();
}
