#include "entries/columngroups.h"

#include "core/typedrows.h"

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
