#include "ledger/columngroups.h"

#include "base/dates.h"
#include "core/opendatabase.h"
#include "core/sharedfiles.h"
#include "engine/numberrows.h"
#include "ledger/keptsums.h"
#include <algorithm>

namespace {

using MonthAndColumn = std::pair<int, GroupedColumn>;

/// `month` is SQL for the one that is answered.
std::vector<MonthAndColumn> readGroups(const QString &folder, ColumnsBy by, const QList<QVariantList> &stretches,
                                       const QString &month)
{
    const QString sql =
        QString(R"(SELECT %1,coalesce(%2,0),p."Kolumna",k."@I",p."Netto" FROM %3."KSIEGA" AS k
                   JOIN %3."KSIEGPOZ" AS p ON p."@IKsiega"=k."@I" WHERE k."Data wpisu" BETWEEN ?1 AND ?2 %4)")
            .arg(month, by == ColumnsBy::Contract ? R"(p."@IKontrakt")" : R"(k."@IZdarzenie1")",
                 database().schema(folder), isDatabaseOnServer() ? "" : R"(ORDER BY k."Data wpisu",k."@I")");
    std::vector<MonthAndColumn> found;
    for (const auto &[in, group, column, entries, net] :
         numberRows<int, int, std::optional<int>, Different, Currency>(database(), sql, stretches, NumberRows::Summed))
        found.push_back({in, {group, column, entries.count, net}});
    return found;
}

QString toText(const GroupedColumn &sums)
{
    const QString column = sums.column ? QString::number(*sums.column) : QString();
    return QString("%1 %2 %3 %4").arg(sums.group).arg(column).arg(sums.entries).arg(sums.net.raw());
}

GroupedColumn fromText(QStringView text)
{
    const auto numbers = text.split(u' ');
    return {numbers[0].toInt(), numbers[1].isEmpty() ? std::nullopt : std::optional(numbers[1].toInt()),
            numbers[2].toInt(), Currency::fromRaw(numbers[3].toLongLong())};
}

/// The sums of positions by these columns, and by those of their entries.
MonthSums keptGroups(const QString &name, ColumnsBy by, const QString &ofPositions, const QString &ofEntries)
{
    return {name, positionChanges(ofPositions, ofEntries),
            [by](const QString &folder, const QList<QVariantList> &stretches) {
                std::array<QStringList, 12> texts;
                for (const auto &[month, sums] :
                     readGroups(folder, by, stretches, R"(CAST(substr(k."Data wpisu",6,2) AS INTEGER))"))
                    texts[std::size_t(month - 1)] << toText(sums);
                MonthSums::Months months;
                std::ranges::transform(texts, months.begin(), [](const QStringList &month) { return month.join(';'); });
                return months;
            }};
}

} // namespace

const MonthSums &keptColumnsBy(ColumnsBy by)
{
    static const MonthSums contracts = keptGroups("contracts", ColumnsBy::Contract, R"(,"@IKontrakt")", ""),
                           events = keptGroups("events", ColumnsBy::Event, "", R"(,"@IZdarzenie1")");
    return by == ColumnsBy::Contract ? contracts : events;
}

/// The first and the last of these days that have entries.
static std::pair<QDate, QDate> usedDays(const QString &folder, QDate from, QDate to)
{
    const auto end = [&](const char *which) {
        return database()
            .value(QString(R"(SELECT %1("Data wpisu") FROM %2."KSIEGA" WHERE "Data wpisu" BETWEEN ?1 AND ?2)")
                       .arg(which, database().schema(folder)),
                   {from, to})
            .toDate();
    };
    return {end("min"), end("max")};
}

std::vector<GroupedColumn> groupedColumns(const QString &folder, ColumnsBy by, QDate from, QDate to)
{
    std::vector<GroupedColumn> groups;
    const bool areWholeMonths = from.day() == 1 && to == EndOfMonthDate(to);
    if (!areWholeMonths || !MonthSums::areKept(folder)) {
        for (const auto &[month, sums] : readGroups(folder, by, dayParts(database(), from, to), "0"))
            groups.push_back(sums);
        return groups;
    }
    const auto [first, last] = usedDays(folder, from, to);
    if (!first.isValid())
        return groups;
    for (const QString &month : keptColumnsBy(by).ofMonths(folder, first, last))
        for (const QStringView one : QStringView(month).split(u';', Qt::SkipEmptyParts))
            groups.push_back(fromText(one));
    return groups;
}
