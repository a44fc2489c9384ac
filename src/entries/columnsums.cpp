#include "entries/columnsums.h"

#include "core/remembered.h"
#include "core/typedrows.h"

static DaySums readDaySums(const QString &folder, int year)
{
    constexpr int columns = 256; // older books mark some with 128
    const QString sql = QString(R"(SELECT k."Data wpisu",p."Kolumna",sum(p."Netto") FROM %1."KSIEGA" AS k
                                   JOIN %1."KSIEGPOZ" AS p ON p."@IKsiega"=k."@I"
                                   WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND p."Kolumna" BETWEEN 0 AND %2
                                   GROUP BY k."Data wpisu",p."Kolumna")")
                            .arg(database().schema(folder))
                            .arg(columns - 1);
    DaySums sums;
    for (const auto &[day, column, net] : rowsOf<QDate, int, Currency>(sql, {QDate(year, 1, 1), QDate(year, 12, 31)}))
        sums[{day, column}] = net;
    return sums;
}

const DaySums &daySumsOf(const QString &folder, int year)
{
    static Remembered<std::pair<QString, int>, DaySums> remembered;
    return remembered.get({folder, year}, changesOf({"KSIEGA", "KSIEGPOZ"}, folder),
                          [&] { return readDaySums(folder, year); });
}

std::vector<GroupedColumn> groupedColumns(const QString &folder, ColumnsBy by, QDate from, QDate to)
{
    const QString sql =
        QString(R"(SELECT coalesce(%1,0),p."Kolumna",count(DISTINCT k."@I"),sum(p."Netto")
                                   FROM %2."KSIEGA" AS k JOIN %2."KSIEGPOZ" AS p ON p."@IKsiega"=k."@I"
                                   WHERE k."Data wpisu" BETWEEN ?1 AND ?2 GROUP BY coalesce(%1,0),p."Kolumna")")
            .arg(by == ColumnsBy::Contract ? R"(p."@IKontrakt")" : R"(k."@IZdarzenie1")", database().schema(folder));
    std::vector<GroupedColumn> groups;
    for (const auto &[group, column, entries, net] : rowsOf<int, std::optional<int>, int, Currency>(sql, {from, to}))
        groups.push_back({group, column, entries, net});
    return groups;
}
