/*
 * Turns INSERT, ALTER TABLE and index statements into SQL for SQLite. The methods share one token
 * list and move m_at forward through it, so their reads stand in the order of the statement's
 * words: take() tests for a word that may come, expect() is for one that must. Table changes and
 * index statements are built whole here, while an INSERT gets a new head and leaves its values or
 * its SELECT to rest().
 */
#include "engine/database_p.h"
#include "engine/translator.h"

// The users' dialect: statements that add rows or change a table.

/// New rows get their key as everywhere, unless the statement gives one.
QString Translator::insertRows()
{
    expect("INSERT");
    expect("INTO");
    // Looked up before plainTable() moves past the name. An unknown table gives null, and its rows
    // then get no key from here.
    const TableDef *definition = Catalogue::instance().find(nameOfPath(token().text));
    const QString target = plainTable();
    QStringList columns;
    if (take("(")) {
        do {
            if (token(1).is("."))
                m_at += 2;
            const SqlToken name = m_tokens[m_at++];
            const ColumnDef *column = definition ? definition->column(name.text) : nullptr;
            // One entry for each column as written, null for an unknown one. A key added below is
            // not among them, so the places still match the values that the user gives.
            m_inserted.push_back(column);
            columns.append(quotedName(column ? column->name : name.text));
        } while (take(","));
        expect(")");
    }
    const QString key = definition ? quotedName(definition->key) : QString();
    // Without a column list no key is added: the values must then fit the whole table. Known
    // columns were added above in the catalogue's spelling, so the key is found among them.
    const bool needsKey = !columns.isEmpty() && !key.isEmpty() && !columns.contains(key);
    const QString nextKey = QStringLiteral("next_key('%1','%2')")
                                .arg(target.section(u'.', 0, 0), definition ? definition->name : QString());
    if (needsKey)
        columns.prepend(key);
    QString text = QStringLiteral("INSERT INTO ") + target;
    if (!columns.isEmpty())
        text += u'(' + columns.join(u',') + u')';
    if (!take("VALUES")) {
        if (!token().is("SELECT"))
            refuse();
        // The key comes first, as in the columns: (key,a) SELECT next_key(…),* FROM (SELECT a …).
        // One arg() fills both places, so a %1 inside the user's SELECT stays as it is.
        return text + (needsKey ? QStringLiteral(" SELECT %1,* FROM (%2)").arg(nextKey, rest()) : u' ' + rest());
    }
    expect("(");
    put(text + QStringLiteral(" VALUES(") + (needsKey ? nextKey + u',' : QString()));
    // The "(" is already read and written, so its level is opened by hand, with ")" as its default
    // close.
    m_levels.push_back({InsertValues});
    m_insertedAt = 0;
    return rest();
}

// --- Changes to tables

static ColumnDef columnOfType(const QString &name, const QString &type, int size)
{
    static const QHash<QString, FieldType> types{
        {"CHAR", FieldType::Text},         {"CHARACTER", FieldType::Text},     {"VARCHAR", FieldType::Text},
        {"SMALLINT", FieldType::Smallint}, {"INTEGER", FieldType::Integer},    {"INT", FieldType::Integer},
        {"BOOLEAN", FieldType::Boolean},   {"FLOAT", FieldType::Float},        {"NUMERIC", FieldType::Float},
        {"DECIMAL", FieldType::Float},     {"MONEY", FieldType::Currency},     {"DATE", FieldType::Date},
        {"TIME", FieldType::Time},         {"TIMESTAMP", FieldType::DateTime}, {"BLOB", FieldType::Memo},
    };
    const auto known = types.constFind(type.toUpper());
    if (known == types.constEnd())
        throw Error(ErrorKind::InvalidSql, QStringLiteral("Nieznany typ kolumny: ") + type);
    ColumnDef column{name, *known};
    // VARCHAR(30) keeps its 30; the 10 of DECIMAL(10,2) is dropped.
    column.size = *known == FieldType::Text ? size : 0;
    return column;
}

/// ALTER TABLE … ADD or DROP of one column. Columns that the program knows are not dropped.
QString Translator::changeTable()
{
    expect("ALTER");
    expect("TABLE");
    const TableDef *definition = Catalogue::instance().find(nameOfPath(token().text));
    const QString target = plainTable();
    const bool add = take("ADD");
    if (!add)
        expect("DROP");
    take("COLUMN");
    if (token().isName() && token(1).is("."))
        m_at += 2;
    if (!token().isName())
        refuse();
    const QString name = m_tokens[m_at++].text;
    if (!add) {
        if (definition && definition->column(name))
            throw Error(ErrorKind::InvalidSql, QStringLiteral("Tej kolumny nie można usunąć: ") + name);
        return QStringLiteral("ALTER TABLE %1 DROP COLUMN %2").arg(target, quotedName(name));
    }
    const QString type = m_tokens[m_at++].text;
    const int size = take("(") ? token().text.toInt() : 0;
    return QStringLiteral("ALTER TABLE %1 ADD COLUMN %2").arg(target, columnSql(columnOfType(name, type, size), false));
}

/// CREATE [UNIQUE] INDEX name ON table (columns); DROP INDEX table.name. A name holds in its table only.
QString Translator::indexStatement()
{
    if (take("DROP")) {
        expect("INDEX");
        const QString target = plainTable();
        expect(".");
        // SQLite holds index names per schema and not per table, so the table becomes part of the
        // name: DROP INDEX ksiega.data drops "ksiega.data" in the table's schema.
        const QString table = target.section(u'"', 1, 1);
        return QStringLiteral("DROP INDEX %1.%2")
            .arg(target.section(u'.', 0, 0), quotedName(table + u'.' + m_tokens[m_at].text));
    }
    expect("CREATE");
    IndexDef index;
    index.unique = take("UNIQUE");
    expect("INDEX");
    index.name = m_tokens[m_at++].text;
    expect("ON");
    const QString target = plainTable();
    expect("(");
    do {
        if (token(1).is("."))
            m_at += 2;
        index.fields.append(m_tokens[m_at++].text);
    } while (take(","));
    expect(")");
    return createIndexSql(target.section(u'.', 0, 0), target.section(u'"', 1, 1), index);
}
