#include "ledger/daysums.h"

#include "core/remembered.h"
#include "engine/numberrows.h"
#include "ledger/keptsums.h"
#include <algorithm>

static DaySums readDaySums(const QString &books, const QList<QVariantList> &stretches)
{
    constexpr int columns = 256; // older books mark some with 128
    const QString sql = QString(R"(SELECT k."Data wpisu",p."Kolumna",p."Netto" FROM %1."KSIEGA" AS k
                                   JOIN %1."KSIEGPOZ" AS p ON p."@IKsiega"=k."@I"
                                   WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND p."Kolumna" BETWEEN 0 AND %2)")
                            .arg(books)
                            .arg(columns - 1);
    DaySums sums;
    for (const auto &[day, column, net] :
         numberRows<QDate, int, Currency>(database(), sql, stretches, NumberRows::Summed))
        sums[{day, column}] += net;
    return sums;
}

static MonthSums::Months toTexts(const DaySums &sums)
{
    std::array<QStringList, 12> texts;
    for (const auto &[place, net] : sums)
        texts[std::size_t(place.first.month() - 1)]
            << QString("%1 %2 %3").arg(place.first.day()).arg(place.second).arg(net.raw());
    MonthSums::Months months;
    std::ranges::transform(texts, months.begin(), [](const QStringList &month) { return month.join(';'); });
    return months;
}

std::vector<MonthSums::Change> positionChanges(const QString &ofPositions, const QString &ofEntries)
{
    return {
        {"position added", R"(INSERT ON "KSIEGPOZ")",
         R"(month=(SELECT substr("Data wpisu",1,7) FROM "KSIEGA" WHERE "@I"=new."@IKsiega"))"},
        {"position deleted", R"(DELETE ON "KSIEGPOZ")",
         R"(month=(SELECT substr("Data wpisu",1,7) FROM "KSIEGA" WHERE "@I"=old."@IKsiega"))"},
        {"position changed", QString(R"(UPDATE OF "@IKsiega","Kolumna","Netto"%1 ON "KSIEGPOZ")").arg(ofPositions),
         R"(month IN (SELECT substr("Data wpisu",1,7) FROM "KSIEGA" WHERE "@I" IN (old."@IKsiega",new."@IKsiega")))"},
        {"entry added", R"(INSERT ON "KSIEGA")", R"(month=substr(new."Data wpisu",1,7))"},
        {"entry deleted", R"(DELETE ON "KSIEGA")", R"(month=substr(old."Data wpisu",1,7))"},
        {"entry changed", QString(R"(UPDATE OF "@I","Data wpisu"%1 ON "KSIEGA")").arg(ofEntries),
         R"(month=substr(old."Data wpisu",1,7) OR month=substr(new."Data wpisu",1,7))"},
    };
}

const MonthSums &keptColumns()
{
    static const MonthSums kept("columns", positionChanges(),
                                [](const QString &folder, const QList<QVariantList> &stretches) {
                                    return toTexts(readDaySums(database().schema(folder), stretches));
                                });
    return kept;
}

static DaySums readYear(const QString &folder, int year)
{
    const QString books = database().schema(folder);
    if (!MonthSums::areKept(folder))
        return readDaySums(books, {{QDate(year, 1, 1), QDate(year, 12, 31)}});
    const auto months = keptColumns().ofYear(folder, year);
    DaySums sums;
    for (int month = 1; month <= 12; ++month)
        for (const QStringView one : QStringView(months[std::size_t(month - 1)]).split(u';', Qt::SkipEmptyParts)) {
            const auto numbers = one.split(u' ');
            sums.emplace_hint(sums.end(), std::pair(QDate(year, month, numbers[0].toInt()), numbers[1].toInt()),
                              Currency::fromRaw(numbers[2].toLongLong()));
        }
    return sums;
}

const DaySums &daySumsOf(const QString &folder, int year)
{
    static Remembered<std::pair<QString, int>, DaySums> remembered;
    return remembered.get({folder, year}, changesOf({"KSIEGA", "KSIEGPOZ"}, folder),
                          [&] { return readYear(folder, year); });
}
