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
