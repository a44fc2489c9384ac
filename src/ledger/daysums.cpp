#include "ledger/daysums.h"

#include "core/remembered.h"
#include "engine/typedcolumns.h"

static DaySums readDaySums(const QString &books, int year)
{
    constexpr int columns = 256; // older books mark some with 128
    Statement rows(database(),
                   QString(R"(SELECT k."Data wpisu",p."Kolumna",p."Netto" FROM %1."KSIEGA" AS k
                              JOIN %1."KSIEGPOZ" AS p ON p."@IKsiega"=k."@I"
                              WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND p."Kolumna" BETWEEN 0 AND ?3)")
                       .arg(books));
    rows.bindAll({QDate(year, 1, 1), QDate(year, 12, 31), columns - 1});
    DaySums sums;
    while (rows.step())
        sums[{dateAt(rows, 0), int(rows.integer(1))}] += amountAt(rows, 2);
    return sums;
}

const DaySums &daySumsOf(const QString &folder, int year)
{
    static Remembered<std::pair<QString, int>, DaySums> remembered;
    return remembered.get({folder, year}, changesOf({"KSIEGA", "KSIEGPOZ"}, folder),
                          [&] { return readDaySums(database().schema(folder), year); });
}
