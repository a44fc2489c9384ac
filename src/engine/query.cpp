#include "engine/query.h"

#include "engine/condition.h"
#include "engine/database_p.h"
#include "engine/numberrows.h"
#include "engine/readtogether.h"
#include "engine/resulttypes.h"
#include "engine/rowshere.h"
#include "engine/values.h"
#include <algorithm>
#include <map>
#include <numeric>

static constexpr int rowsAtOnce = 100;

struct Query::Private {
    Private(Database &database, Dialect how) : db(database), dialect(how) { }

    Database &db;
    Dialect dialect;
    QHash<QString, QVariant> parameters; ///< by folded name
    QList<ResultColumn> columns;
    std::vector<QVariant> cells; ///< row by row
    int rows = 0;

    int keyColumn = -1; ///< by which rows are read when they are asked for; -1: all were read at once
    QString rowsSql;
    std::vector<int> keys;
    std::vector<qint64> sums;
    std::vector<std::vector<QVariant>> pages; ///< cells of `rowsAtOnce` rows each; empty until they are asked for

    QString text(const Query &query) const;
    QVariantList valuesFor(const Statement &statement) const;
    void bind(Statement &statement) const { statement.bindAll(valuesFor(statement)); }
    void read(Statement &statement);
    void settleTypes();
    int columnOf(const QString &rowKey) const;
    std::vector<qint64> numbersOf(const QStringList &wanted, const QByteArray &types, const Query &query,
                                  const QString &where = {}, const QString &end = {},
                                  NumberRows which = NumberRows::Single);
    QByteArray numberTypesOf(const QStringList &wanted) const;
    bool isSortedHere(const QList<Order> &order) const;
    std::vector<int> sortedKeys(const Query &query);
    void readKeys(const QString &text, const Query &query);
    void readPage(int page);
    const QVariant &cell(int row, int column);
};

Query::Query(Database &database, Dialect dialect)
    : isUsers(dialect == Dialect::User), m_q(std::make_unique<Private>(database, dialect))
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

QVariantList Query::Private::valuesFor(const Statement &statement) const
{
    QVariantList values;
    for (const QString &name : statement.prepared().parameters()) {
        const auto given = parameters.constFind(foldedName(name));
        if (given == parameters.constEnd())
            throw Error(ErrorKind::InvalidSql, QStringLiteral("Brak wartości parametru :") + name);
        values << *given;
    }
    return values;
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

// --- Rows that are read when they are asked for

int Query::Private::columnOf(const QString &rowKey) const
{
    const auto isUnknown = [](const ResultColumn &column) { return column.unknown; };
    if (rowKey.isEmpty() || std::ranges::any_of(columns, isUnknown)) // only all values together tell their type
        return -1;
    const auto column = std::ranges::find(columns, rowKey, &ResultColumn::name);
    return column == columns.end() ? -1 : int(column - columns.begin());
}

/// Columns of all rows, or of those that meet a condition, as numbers; see engine/numberrows.h.
std::vector<qint64> Query::Private::numbersOf(const QStringList &wanted, const QByteArray &types, const Query &query,
                                              const QString &where, const QString &end, NumberRows which)
{
    QStringList names;
    for (const QString &column : wanted)
        names << quotedName(column);
    // With a limit, or sorted, SQLite reads no table of whose columns none is wanted. Both would sort slowly.
    const QString sql = "SELECT " + names.join(u',') + " FROM (" + text(query) + "\n) AS \"all\" WHERE " + where
        + quotedName(query.rowKey) + " BETWEEN :FirstRowKey AND :LastRowKey" + end
        + (end.isEmpty() && !db.d().store->isServer() ? " LIMIT -1" : "");
    for (const char *name : {"FirstRowKey", "LastRowKey"}) // they stand last, and each part has its own
        parameters.insert(foldedName(name), {});
    const QVariantList values = valuesFor(Statement(db, sql));
    const QString longTable = end.isEmpty() ? query.longTable : QString(); // what the database sorts comes whole
    return numbersIn(db, sql, types, keyStretches(db, longTable, values.first(values.size() - 2)), which);
}

/// How a column is read as numbers that sort as it does; 0 for texts longer than codes, which the database has to sort.
static char numberTypeOf(const ResultColumn &column)
{
    return column.type == FieldType::Date                                       ? 'd'
        : column.type == FieldType::Currency || column.type == FieldType::Float ? 'a'
        : isIntegral(column.type) || column.type == FieldType::Boolean          ? 'n'
        : column.type == FieldType::Text && column.size == 0                    ? 't'
                                                                                : 0;
}

QByteArray Query::Private::numberTypesOf(const QStringList &wanted) const
{
    QByteArray types;
    for (const QString &column : wanted)
        types += numberTypeOf(*std::ranges::find(columns, column, &ResultColumn::name));
    return types;
}

/// Amounts, dates, codes and places among names need a fraction of the time when they are sorted here. A server sorts
/// sooner than it sends all values.
bool Query::Private::isSortedHere(const QList<Order> &order) const
{
    const auto isNamed = [](const Order &one) { return !one.names.isEmpty(); };
    const auto isNumber = [this](const Order &one) {
        const auto column = std::ranges::find(columns, one.column, &ResultColumn::name);
        return column != columns.end() && numberTypeOf(*column) != 0;
    };
    return !order.isEmpty() && std::ranges::all_of(order, isNumber)
        && (!db.d().store->isServer() || std::ranges::any_of(order, isNamed));
}

/// Puts in the place of each key where it stands among the named ones, from 1 on; 0 for those that aren't there.
static void replaceByPlaces(std::vector<qint64> &keys, Database &db, const Query::Order &order)
{
    const std::vector<qint64> named = numbersIn(db, order.names, "n", order.parts, NumberRows::Single);
    const auto [least, greatest] = named.empty() ? std::ranges::min_max_result(0LL, 0LL) : std::ranges::minmax(named);
    std::vector<int> places(size_t(greatest - least) + 1);
    for (size_t place = 0; place < named.size(); ++place)
        places[size_t(named[place] - least)] = int(place) + 1;
    for (qint64 &key : keys)
        key = key < least || key > greatest ? 0 : places[size_t(key - least)];
}

/// Sorts rows by the number that each has, and leaves equal ones in their order: by two bytes after the other, from the
/// last, which takes a tenth of the time of comparisons.
static void sortByNumbers(std::vector<int> &rows, const std::vector<qint64> &numbers, bool descending)
{
    const auto numberOf = [&](int row) { return numbers[size_t(row)]; };
    if (!descending && std::ranges::is_sorted(rows, {}, numberOf))
        return;
    constexpr int bits = 16;
    qint64 least = std::numeric_limits<qint64>::max(), greatest = std::numeric_limits<qint64>::min();
    for (const qint64 number : numbers)
        if (number != nullNumber) {
            least = std::min(least, number);
            greatest = std::max(greatest, number);
        }
    const quint64 last = least > greatest ? 0 : quint64(greatest) - quint64(least) + 1;
    const auto placeOf = [&](int row) { // null comes first
        const quint64 place = numberOf(row) == nullNumber ? 0 : quint64(numberOf(row)) - quint64(least) + 1;
        return descending ? last - place : place;
    };
    std::vector<int> sorted(rows.size());
    for (int shift = 0; shift < 64 && last >> shift != 0; shift += bits) {
        const auto part = [&](int row) { return placeOf(row) >> shift & ((1 << bits) - 1); };
        std::vector<int> begins((1 << bits) + 1);
        for (const int row : rows)
            ++begins[part(row) + 1];
        std::partial_sum(begins.begin(), begins.end(), begins.begin());
        for (const int row : rows)
            sorted[size_t(begins[part(row)]++)] = row;
        rows.swap(sorted);
    }
}

/// Adds up what stands behind the first columns of each row: codes, by which rows are alike, and amounts.
static std::vector<qint64> addedUp(const std::vector<qint64> &rows, size_t first, const QByteArray &types)
{
    const size_t firstAmount = first + size_t(types.mid(qsizetype(first)).indexOf('a'));
    std::map<std::vector<qint64>, std::vector<qint64>> sums;
    auto sum = sums.end(); // neighbours are alike as a rule
    for (auto row = rows.begin(); row != rows.end(); row += types.size()) {
        const auto codes = row + ptrdiff_t(first), amounts = row + ptrdiff_t(firstAmount), end = row + types.size();
        if (sum == sums.end() || !std::equal(codes, amounts, sum->first.begin()))
            sum = sums.try_emplace({codes, amounts}, size_t(end - amounts)).first;
        for (auto amount = amounts; amount != end; ++amount)
            if (*amount != nullNumber)
                sum->second[size_t(amount - amounts)] += *amount;
    }
    std::vector<qint64> numbers;
    for (const auto &[codes, amounts] : sums) {
        numbers.insert(numbers.end(), codes.begin(), codes.end());
        numbers.insert(numbers.end(), amounts.begin(), amounts.end());
    }
    return numbers;
}

/// Of rows that begin with their key.
static void leaveWanted(std::vector<qint64> &rows, qsizetype width, const std::function<bool(int key)> &wanted)
{
    if (!wanted)
        return;
    auto end = rows.begin();
    for (auto row = rows.begin(); row != rows.end(); row += width)
        if (wanted(int(*row)))
            end = std::copy(row, row + width, end);
    rows.erase(end, rows.end());
}

std::vector<int> Query::Private::sortedKeys(const Query &query)
{
    QStringList wanted{query.rowKey};
    for (const Order &order : query.order)
        wanted << order.column;
    const size_t firstSummed = size_t(wanted.size());
    wanted += query.summed;
    const QByteArray types = numberTypesOf(wanted);
    std::vector<qint64> found = numbersOf(wanted, types, query);
    leaveWanted(found, wanted.size(), query.wanted);
    const size_t width = size_t(wanted.size());
    if (!query.summed.isEmpty())
        sums = addedUp(found, firstSummed, types);
    std::vector<int> sorted(found.size() / width);
    std::iota(sorted.begin(), sorted.end(), 0);
    std::vector<qint64> numbers(sorted.size());
    for (size_t column = firstSummed; --column > 0;) {
        const Order &order = query.order[qsizetype(column) - 1];
        for (size_t row = 0; row < numbers.size(); ++row)
            numbers[row] = found[row * width + column];
        if (!order.names.isEmpty())
            replaceByPlaces(numbers, db, order);
        sortByNumbers(sorted, numbers, order.descending);
    }
    std::ranges::transform(sorted, sorted.begin(), [&](int row) { return int(found[size_t(row) * width]); });
    return sorted;
}

static std::vector<int> asKeys(const std::vector<qint64> &numbers)
{
    return {numbers.begin(), numbers.end()};
}

static QString orderSql(const QList<Query::Order> &order)
{
    QStringList terms;
    for (const Query::Order &one : order)
        terms << quotedName(one.column) + (one.descending ? QStringLiteral(" DESC") : QString());
    return terms.isEmpty() ? QString() : QStringLiteral(" ORDER BY ") + terms.join(u',');
}

void Query::Private::readKeys(const QString &text, const Query &query)
{
    const QString key = quotedName(columns[keyColumn].name);
    const QString from = " FROM (" + text + "\n) AS \"rows\"";
    rowsSql = "SELECT *" + from + " WHERE " + key + "=:RowKey";
    if (db.d().store->isServer()) { // each question is a wait; a list in one value would keep its index from being used
        QStringList places;
        for (int place = 0; place < rowsAtOnce; ++place)
            places.append(":RowKey" + QString::number(place));
        rowsSql = "SELECT *" + from + " WHERE " + key + " IN (" + places.join(',') + ')';
    }
    const ReadTogether together(db);
    sums.clear();
    if (isSortedHere(query.order)) {
        keys = sortedKeys(query);
    } else {
        std::vector<qint64> found = numbersOf({query.rowKey}, "n", query, {}, orderSql(query.order));
        leaveWanted(found, 1, query.wanted);
        keys = asKeys(found);
        if (query.wanted && !query.summed.isEmpty()) {
            const QStringList columns = QStringList(query.rowKey) + query.summed;
            found = numbersOf(columns, numberTypesOf(columns), query);
            leaveWanted(found, columns.size(), query.wanted);
            sums = addedUp(found, 1, numberTypesOf(columns));
        } else if (!query.summed.isEmpty())
            sums = numbersOf(query.summed, numberTypesOf(query.summed), query, {}, {}, NumberRows::Summed);
    }
    rows = int(keys.size());
    pages.assign(size_t(rows / rowsAtOnce) + 1, {});
}

void Query::Private::readPage(int page)
{
    const int first = page * rowsAtOnce, behind = std::min(rows, first + rowsAtOnce);
    std::vector<QVariant> values(size_t(behind - first) * size_t(columns.size()));
    const ReadTogether together(db);
    Statement statement(db, rowsSql);
    const auto take = [&](int row) {
        auto value = values.begin() + ptrdiff_t(row - first) * columns.size();
        for (int i = 0; i < columns.size(); ++i)
            *value++ = statement.value(i, columns[i].type);
    };
    if (db.d().store->isServer()) {
        QHash<int, int> places;
        for (int place = 0; place < rowsAtOnce; ++place) {
            const int row = std::min(first + place, behind - 1);
            places.insert(keys[size_t(row)], row);
            parameters.insert(foldedName("RowKey" + QString::number(place)), keys[size_t(row)]);
        }
        bind(statement);
        while (statement.step())
            take(places[int(statement.integer(keyColumn))]);
    } else {
        parameters.insert(foldedName("RowKey"), {});
        bind(statement);
        const int keyPlace = int(statement.prepared().parameters().size()); // it stands last
        for (int row = first; row < behind; ++row) {
            statement.bind(keyPlace, qint64(keys[size_t(row)]));
            if (statement.step())
                take(row);
            statement.reset();
        }
    }
    pages[size_t(page)] = std::move(values);
}

const QVariant &Query::Private::cell(int row, int column)
{
    if (keyColumn < 0)
        return cells[size_t(row) * size_t(columns.size()) + size_t(column)];
    std::vector<QVariant> &page = pages[size_t(row / rowsAtOnce)];
    if (page.empty())
        readPage(row / rowsAtOnce);
    return page[size_t(row % rowsAtOnce) * size_t(columns.size()) + size_t(column)];
}

// --- What the dataset asks for

void Query::openRows()
{
    const QString text = m_q->text(*this);
    std::optional<RowsHere> here;
    if (isUsers)
        here.emplace(m_q->db, text);
    Statement statement(m_q->db, text);
    if (statement.columnCount() == 0 || !statement.prepared().writes.empty())
        throw Error(ErrorKind::InvalidSql, QStringLiteral("To polecenie nie zwraca danych: ") + text);
    m_q->columns = resultColumns(statement.prepared());
    m_q->keyColumn = m_q->columnOf(rowKey);
    if (m_q->keyColumn >= 0) {
        m_q->readKeys(text, *this);
    } else {
        m_q->bind(statement);
        m_q->read(statement);
    }
    clearDataFields();
    for (int i = 0; i < m_q->columns.size(); ++i)
        addDataField(m_q->columns[i], i).readOnly = true;
}

void Query::closeRows()
{
    m_q->cells.clear();
    m_q->keys.clear();
    m_q->pages.clear();
    m_q->rows = 0;
}

bool Query::refreshRows()
{
    if (m_q->keyColumn >= 0) {
        m_q->readKeys(m_q->text(*this), *this);
        return true;
    }
    const QString text = m_q->text(*this);
    std::optional<RowsHere> here;
    if (isUsers)
        here.emplace(m_q->db, text);
    Statement statement(m_q->db, text);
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

const std::vector<qint64> &Query::sums() const
{
    return m_q->sums;
}

int Query::recordCount() const
{
    return m_q->rows;
}

QVariant Query::rowValue(int row, const Field &field) const
{
    if (row >= m_q->rows)
        return {};
    return field.column() == m_q->keyColumn ? m_q->keys[size_t(row)] : m_q->cell(row, field.column());
}

/// A row without a key is known by its values: the first one with the same stands for it.
Bookmark Query::rowBookmark(int row) const
{
    if (m_q->keyColumn >= 0)
        return {{m_q->keys[size_t(row)]}};
    const auto begin = m_q->cells.begin() + ptrdiff_t(row) * m_q->columns.size();
    Bookmark mark{QVariantList(begin, begin + m_q->columns.size())};
    mark.key.append(row);
    return mark;
}

int Query::rowOf(const Bookmark &mark) const
{
    if (m_q->keyColumn >= 0 && !mark.isNull()) {
        const auto place = std::ranges::find(m_q->keys, mark.key.first().toInt());
        return place == m_q->keys.end() ? -1 : int(place - m_q->keys.begin());
    }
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
    if (m_q->keyColumn >= 0 && fields.compare(rowKey, Qt::CaseInsensitive) == 0)
        return rowOf({values});
    return findByValues(fields, values, options);
}

std::optional<std::vector<int>> Query::rowsWhere(const Condition &condition) const
{
    if (m_q->keyColumn < 0)
        return {};
    QString where = condition.sql;
    for (qsizetype i = 0, at = 0; i < condition.values.size(); ++i) { // the SELECT has named ones
        const QString name = "RowValue" + QString::number(i);
        at = where.indexOf(u'?', at);
        where.replace(at, 1, u':' + name);
        m_q->parameters.insert(foldedName(name), condition.values[i]);
    }
    return rowsWith(asKeys(m_q->numbersOf({rowKey}, "n", *this, u'(' + where + ") AND ")));
}

std::vector<int> Query::rowsWith(std::vector<int> keys) const
{
    std::ranges::sort(keys);
    std::vector<int> places;
    for (int row = 0; row < m_q->rows && !keys.empty(); ++row)
        if (std::ranges::binary_search(keys, m_q->keys[size_t(row)]))
            places.push_back(row);
    return places;
}
