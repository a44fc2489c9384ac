#include "engine/query.h"

#include "engine/database_p.h"
#include "engine/resulttypes.h"
#include "engine/values.h"

struct Query::Private {
    Private(Database &database, Dialect how) : db(database), dialect(how) { }

    Database &db;
    Dialect dialect;
    QHash<QString, QVariant> parameters; ///< by folded name
    QList<ResultColumn> columns;
    std::vector<QVariant> cells; ///< row by row
    int rows = 0;

    QString text(const Query &query) const;
    void bind(Statement &statement) const;
    void read(Statement &statement);
    void settleTypes();
};

Query::Query(Database &database, Dialect dialect) : m_q(std::make_unique<Private>(database, dialect))
{
}

Query::~Query() = default;

void Query::setParameter(const QString &name, const QVariant &value)
{
    m_q->parameters.insert(foldedName(name), value);
}

QString Query::Private::text(const Query &query) const
{
    const QString sql = query.sql.join(u'\n');
    if (dialect == Dialect::Own)
        return sql;
    return translateSql(db, query.databaseName.isEmpty() ? db.firmFolder() : query.databaseName, sql);
}

void Query::Private::bind(Statement &statement) const
{
    for (int place = 1; place <= sqlite3_bind_parameter_count(statement.handle()); ++place) {
        const QString name = QString::fromUtf8(sqlite3_bind_parameter_name(statement.handle(), place)).mid(1);
        const auto given = parameters.constFind(foldedName(name));
        if (given == parameters.constEnd())
            throw Error(ErrorKind::InvalidSql, QStringLiteral("Brak wartości parametru :") + name);
        statement.bind(place, *given);
    }
}

void Query::Private::read(Statement &statement)
{
    cells.clear();
    rows = 0;
    while (statement.step()) {
        ++rows;
        for (int i = 0; i < columns.size(); ++i)
            cells.push_back(columns[i].unknown ? statement.value(i) : statement.value(i, columns[i].type));
    }
    settleTypes();
}

/// Columns whose type could not be told take that of their values.
void Query::Private::settleTypes()
{
    for (int i = 0; i < columns.size(); ++i) {
        if (!columns[i].unknown)
            continue;
        bool real = false;
        bool text = false;
        bool whole = false;
        for (size_t cell = size_t(i); cell < cells.size(); cell += size_t(columns.size())) {
            const int type = cells[cell].typeId();
            real = real || type == QMetaType::Double;
            text = text || type == QMetaType::QString;
            whole = whole || type == QMetaType::Int || type == QMetaType::LongLong;
        }
        columns[i].type = text || !(real || whole) ? FieldType::Text : real ? FieldType::Float : FieldType::Integer;
        for (size_t cell = size_t(i); cell < cells.size(); cell += size_t(columns.size()))
            cells[cell] = convertedValue(cells[cell], columns[i].type, 0, columns[i].name);
    }
}

void Query::openRows()
{
    const QString text = m_q->text(*this);
    Statement statement(m_q->db, text);
    if (statement.columnCount() == 0 || !statement.writes().empty())
        throw Error(ErrorKind::InvalidSql, QStringLiteral("To polecenie nie zwraca danych: ") + text);
    m_q->bind(statement);
    m_q->columns = resultColumns(statement.handle(), text);
    m_q->read(statement);
    clearDataFields();
    for (int i = 0; i < m_q->columns.size(); ++i)
        addDataField(m_q->columns[i], i).readOnly = true;
}

void Query::closeRows()
{
    m_q->cells.clear();
    m_q->rows = 0;
}

bool Query::refreshRows()
{
    Statement statement(m_q->db, m_q->text(*this));
    m_q->bind(statement);
    m_q->read(statement);
    return true;
}

int Query::execSql()
{
    Statement statement(m_q->db, m_q->text(*this));
    m_q->bind(statement);
    return m_q->db.d().run(statement);
}

int Query::recordCount() const
{
    return m_q->rows;
}

QVariant Query::rowValue(int row, const Field &field) const
{
    return row < m_q->rows ? m_q->cells[size_t(row) * size_t(m_q->columns.size()) + size_t(field.column())]
                           : QVariant();
}

/// A row is known by its values: the first one with the same stands for it.
Bookmark Query::rowBookmark(int row) const
{
    const auto begin = m_q->cells.begin() + ptrdiff_t(row) * m_q->columns.size();
    Bookmark mark{QVariantList(begin, begin + m_q->columns.size())};
    mark.key.append(row);
    return mark;
}

int Query::rowOf(const Bookmark &mark) const
{
    const auto isThere = [&](int row) {
        return row < m_q->rows && m_q->columns.size() == mark.key.size() - 1
            && std::equal(mark.key.begin(), mark.key.end() - 1,
                          m_q->cells.begin() + ptrdiff_t(row) * m_q->columns.size());
    };
    if (mark.isNull() || isThere(mark.key.last().toInt()))
        return mark.isNull() ? -1 : mark.key.last().toInt();
    for (int row = 0; row < m_q->rows; ++row)
        if (isThere(row))
            return row;
    return -1;
}

int Query::find(const QString &fields, const QVariantList &values, LocateOptions options)
{
    return findByValues(fields, values, options);
}
