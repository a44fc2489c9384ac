#include "pit/firmbooks.h"

#include "core/typedrows.h"
#include "entries/stocktakings.h"
#include "firms/firmfiles.h"
#include <algorithm>

FirmBooks::FirmBooks(int firm, int year)
{
    const QString folder = folderOfFirm(firm);
    if (!database().tableExists(folder, "KSIEGA"))
        return;
    areThere = true;
    m_net = daySumsOf(folder, year);
    const QString sql = // the kind stands in it, so that their index serves
        QString(R"(SELECT k."@I",k."Data wpisu",
                          (SELECT sum(p."Netto") FROM %1."KSIEGPOZ" p WHERE p."@IKsiega"=k."@I" AND p."Kolumna"=?3)
                   FROM %1."KSIEGA" k WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND k."Rodzaj"=%2
                   ORDER BY k."Data wpisu",k."@I")")
            .arg(database().schema(folder))
            .arg(int(EntryKind::Stocktaking));
    for (const auto &[id, day, value] :
         rowsOf<int, QDate, Currency>(sql, {QDate(year - 1, 12, 31), QDate(year, 12, 31), stocktakingColumn}))
        stocktakings.push_back({id, day, value});
    const QVariant begun =
        database().value(R"(SELECT "Data rozp. działalności" FROM bin."FIRM" WHERE "@I"=?1)", {firm});
    beginWithOpeningStock(stocktakings, year, begun.toDate());
}

Currency FirmBooks::sum(QDate from, QDate to, LedgerColumns columns) const
{
    Currency sum;
    for (auto day = m_net.lower_bound({from, 0}); day != m_net.end() && day->first.first <= to; ++day)
        if (columns.has(day->first.second))
            sum += day->second;
    return sum;
}

std::optional<StockChange> stockChange(const std::vector<StockOnHand> &stocktakings, const DateSpan &period)
{
    const auto begin = std::ranges::find_if(stocktakings, [&](const auto &one) { return one.date >= period.from; });
    const auto end = std::find_if(begin, stocktakings.end(), [&](const auto &one) { return one.date > period.to; });
    if (begin == end)
        return {};
    const StockOnHand &closing = *std::prev(end);
    if (begin != stocktakings.begin()) {
        // The first one of a year is taken in the morning, all others in the evening.
        const StockOnHand &opening = *std::prev(begin);
        const bool first = std::prev(begin) == stocktakings.begin();
        return StockChange{opening, closing, first ? opening.date : opening.date.addDays(1)};
    }
    if (end - begin < 2)
        return {};
    return StockChange{*begin, closing, begin->date};
}
