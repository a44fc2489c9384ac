#include "engine/numberrows.h"

#include "engine/alikesets.h"
#include "engine/database_p.h"
#include "engine/readtogether.h"
#include "engine/slices.h"
#include "engine/typedcolumns.h"

static qint64 numberAt(const Statement &row, int column, char type)
{
    if (isNullAt(row, column))
        return nullNumber;
    return type == 'a' ? amountAt(row, column).raw()
        : type == 'd'  ? dateAt(row, column).toJulianDay()
        : type == 't'  ? firstLetters(textAt(row, column).toStdString())
                       : row.integer(column);
}

/// The same in words that a server knows.
static std::vector<qint64> numbersOnServer(Database &database, const QString &sql, const QByteArray &types,
                                           const QList<QVariantList> &parts)
{
    std::vector<qint64> numbers;
    for (const QVariantList &part : parts) {
        Statement found(database, sql);
        found.bindAll(part);
        while (found.step())
            for (int column = 0; column < types.size(); ++column)
                numbers.push_back(numberAt(found, column, types[column]));
    }
    return numbers;
}

static QString summedOnServer(const QString &rows, QStringList columns, const QByteArray &types)
{
    const qsizetype said = AlikeSets(types).saidColumns();
    const QString groups = columns.first(said).join(u',');
    for (qsizetype i = said; i < columns.size(); ++i)
        columns[i] =
            (types[i] == 'c' ? QStringLiteral("count(DISTINCT %1)") : QStringLiteral("sum(%1)")).arg(columns[i]);
    return rows + columns.join(u',') + QStringLiteral(" FROM \"rows\" GROUP BY ") + groups;
}

static std::vector<QByteArray> answersTo(Database &database, const QString &sql, const QList<QVariantList> &parts)
{
    Store &store = *database.d().store;
    if (parts.size() > 1 && !database.inTransaction() && store.readersAtOnce() > 1) {
        const ReadTogether oneMoment(database);
        std::vector<ReadingPart> questions;
        for (const QVariantList &part : parts)
            questions.push_back({sql, part});
        return store.readParts(questions);
    }
    std::vector<QByteArray> answers;
    for (const QVariantList &part : parts) {
        Statement found(database, sql);
        found.bindAll(part).step();
        answers.push_back(found.value(0).toByteArray());
    }
    return answers;
}

std::vector<qint64> numbersIn(Database &database, const QString &sql, const QByteArray &types,
                              const QList<QVariantList> &parts, NumberRows which)
{
    QStringList columns;
    for (int column = 0; column < types.size(); ++column)
        columns << QStringLiteral("\"c%1\"").arg(column);
    const QString rows = QStringLiteral("WITH \"rows\"(%1) AS (%2) SELECT ").arg(columns.join(u','), sql);
    if (database.d().store->isServer())
        return numbersOnServer(database, which == NumberRows::Single ? sql : summedOnServer(rows, columns, types),
                               types, parts);

    const auto function = QLatin1String(which == NumberRows::Summed ? "alike" : "numbers");
    const QString select =
        QStringLiteral("%1('%2',%3) FROM \"rows\"").arg(function, QLatin1String(types), columns.join(u','));
    const std::vector<QByteArray> answers = answersTo(database, rows + select, parts);
    return which == NumberRows::Summed ? AlikeSets(types, answers).numbers() : joined<qint64>(answers);
}

QList<QVariantList> keyParts(const Database &database, const QList<int> &keys)
{
    constexpr qsizetype atOnce = 300;
    if (database.d().store->isServer())
        return {{jsonOf(keys)}};
    QList<QVariantList> parts;
    for (qsizetype first = 0; first < keys.size(); first += atOnce)
        parts.push_back({jsonOf(keys.mid(first, atOnce))});
    return parts;
}

QList<QVariantList> keyStretches(Database &database, const QString &longTable, const QVariantList &values)
{
    constexpr int atOnce = 8'000;
    if (longTable.isEmpty() || database.d().store->isServer())
        return {values + QVariantList{0, std::numeric_limits<int>::max()}};
    const int last = database.value(QStringLiteral("SELECT max(\"@I\") FROM ") + longTable).toInt();
    QList<QVariantList> parts;
    for (int first = 0; first <= last; first += atOnce)
        parts.push_back(values + QVariantList{first, first + atOnce - 1});
    return parts;
}

QList<QVariantList> dayParts(const Database &database, QDate from, QDate to)
{
    if (database.d().store->isServer() || !from.isValid() || !to.isValid())
        return {{from, to}};
    constexpr int most = 120;
    const qint64 days = from.daysTo(to) / most + 1;
    QList<QVariantList> parts;
    for (QDate first = from; first <= to; first = first.addDays(days))
        parts.push_back({first, std::min(first.addDays(days - 1), to)});
    return parts;
}

qint64 firstLetters(std::string_view text)
{
    qint64 letters = 0;
    for (size_t i = 0; i < sizeof letters; ++i)
        letters = letters << 8 | (i < text.size() ? static_cast<unsigned char>(text[i]) : 0);
    return letters;
}
