/*
 * Reckons what foreign money gained or lost between its receipt and its payout. Moves are read
 * from the beginning for each desk or account, since earlier receipts decide what a later payout
 * cost, and go through a first-in, first-out queue. The results are either listed where no
 * internal document has them, or summed by document. Comparing such sums before and after a change
 * tells which documents no longer fit.
 */
#include "ledger/ownmoney.h"

#include "contractors/bookedpayments.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "data/dm.h"
#include <deque>
#include <map>

// Gives one cost for each move, in the same order, so that callers can find it by index. 100
// received for 400 zł and 50 for 210 zł, then 120 paid: the cost is 400 + 20/50 of 210 = 484 zł,
// and 30 for 126 zł remain.
std::vector<Currency> costsInOrder(const std::vector<CurrencyMove> &moves)
{
    std::vector<Currency> costs;
    std::deque<DualAmount> there;
    for (const CurrencyMove &move : moves) {
        // Queued before the payout is looked at, so a move can also spend what it brought itself.
        if (move.received.foreign > 0)
            there.push_back(move.received);
        Currency cost, left = move.paid.foreign;
        while (left > 0 && !there.empty()) {
            DualAmount &first = there.front();
            const Currency taken = std::min(left, first.foreign);
            const Currency worth = first.pln.share(taken, first.foreign, 2);
            cost += worth;
            left -= taken;
            // Both amounts shrink together, so what rounding left over stays with the rest of this
            // receipt.
            first = first - DualAmount{worth, taken};
            if (first.foreign.isZero())
                there.pop_front();
        }
        // What the queue couldn't cover is valued at the payout's own rate and makes no
        // difference. A move without foreign money paid costs its own zł amount, which makes the
        // difference 0.
        costs.push_back(left > 0                    ? cost + move.paid.pln.share(left, move.paid.foreign, 2)
                            : move.paid.foreign > 0 ? cost
                                                    : move.paid.pln);
    }
    return costs;
}

namespace {

struct BookedMoney {
    MoneyOut money;
    int document = 0; ///< that has its difference
    // What that document has for this payout.
    Currency booked;
};

} // namespace

/// All until that day, desk by desk.
static std::vector<BookedMoney> moneyUntil(QDate to)
{
    struct Place {
        std::vector<CurrencyMove> moves;
        std::vector<std::pair<size_t, BookedMoney>> paid; ///< with the place of its move
    };
    // A desk counts by itself whatever account its report names; the account is the key where
    // there is no desk.
    std::map<std::pair<int, int>, Place> places;
    auto &currencies = dataModule<TdtmWaluty>();
    // On the same day receipts come before payouts, so that money is there before it is spent. The
    // end is compared as before the next day, which takes in the whole last day.
    for (const auto &[item, date, number, desk, account, name, currency, received, receivedForeign, paid, paidForeign,
                      document, booked] :
         rowsOf<int, QDate, QString, int, int, QString, int, Currency, Currency, Currency, Currency, int, Currency>(
             R"(SELECT "i"."@I","i"."Data","i"."NumerKp","r"."@IKasa","r"."@IBankAcc",
                       coalesce("d"."Nazwa","a"."Nazwa"),"r"."@IWaluta","i"."Obrot_WN","i"."Obrot_WN_waluta",
                       "i"."Obrot_MA","i"."Obrot_MA_waluta","i"."@IRozniceKursDW",
                       "i"."RoznicaKurs"
                FROM firm."KP" AS "i" JOIN firm."KASA" AS "r" ON "r"."@I"="i"."@IKB"
                LEFT JOIN firm."DOCTYPE" AS "d" ON "d"."@I"="r"."@IKasa"
                LEFT JOIN bin."BANKACC" AS "a" ON "a"."@I"="r"."@IBankAcc"
                WHERE "r"."@IWaluta">0 AND "r"."@IWaluta"<>?1 AND "i"."Data"<?2
                ORDER BY "i"."Data",coalesce("i"."Obrot_MA_waluta",0)<>0,"i"."@I")",
             {DM().ZlotyId(), to.addDays(1)})) {
        Place &place = places[{desk, desk > 0 ? 0 : account}];
        // A row that belongs to a document is kept even without foreign money paid, so that its
        // booked difference is counted.
        if (paidForeign > 0 || document > 0)
            place.paid.push_back(
                {place.moves.size(),
                 {{item, date, number, name, currencies.CodeOf(currency), {paid, paidForeign}, {}}, document, booked}});
        place.moves.push_back({{received, receivedForeign}, {paid, paidForeign}});
    }
    std::vector<BookedMoney> found;
    for (auto &[key, place] : places) {
        if (place.paid.empty())
            continue;
        // Costs need the whole sequence of the place, receipts included, and are then picked by
        // index.
        const std::vector<Currency> costs = costsInOrder(place.moves);
        for (auto &[move, one] : place.paid) {
            one.money.cost = costs[move];
            found.push_back(one);
        }
    }
    return found;
}

std::vector<MoneyOut> moneyWithDifference(QDate from, QDate to)
{
    std::vector<MoneyOut> found;
    // The first day is applied here and not in the query, because the cost depends on money from
    // before it.
    for (const auto &[money, document, booked] : moneyUntil(to))
        if (money.date >= from && document == 0 && !money.difference().isZero())
            found.push_back(money);
    // The money comes desk by desk; within a day that order is kept.
    std::ranges::stable_sort(found, {}, &MoneyOut::date);
    return found;
}

std::map<int, MoneyDifferences> moneyByDocument()
{
    std::map<int, MoneyDifferences> documents;
    std::vector<std::tuple<int, QDate, QDate>> periods = rowsOf<int, QDate, QDate>(
        R"(SELECT "@I","DataOd","DataDo" FROM firm."DOWWEW" WHERE "Rodzaj"=4 AND "DataDo" IS NOT NULL ORDER BY "@I")");
    if (periods.empty())
        return documents;
    // Payouts after the last covered day are not looked at.
    const QDate last =
        std::get<2>(*std::ranges::max_element(periods, {}, [](const auto &period) { return std::get<2>(period); }));
    for (const auto &[money, document, booked] : moneyUntil(last)) {
        // Where periods overlap, the document with the lowest key gets the money.
        const auto covering = std::ranges::find_if(periods, [&](const auto &period) {
            return money.date >= std::get<1>(period) && money.date <= std::get<2>(period);
        });
        // Past this line there is a document or a covering period, so the iterator is read only
        // where it points to one.
        if (document == 0 && covering == periods.end())
            continue;
        MoneyDifferences &sums = documents[document > 0 ? document : std::get<0>(*covering)];
        sums.booked += document > 0 ? booked : Currency(); // else that of a document that was deleted
        sums.reckoned += money.difference();
    }
    return documents;
}

// Call it after the change; the state before is that of the constructor.
void BookedMoneyDifferences::tellWhatChanged(const std::set<int> &except) const
{
    std::map<int, MoneyDifferences> after = moneyByDocument();
    for (const auto &[document, before] : m_before)
        after.try_emplace(document); // all of its money may be gone
    for (const auto &[document, sums] : after) {
        const auto before = m_before.find(document);
        const MoneyDifferences had = before == m_before.end() ? MoneyDifferences() : before->second;
        // A new sum that equals what was booked needs no telling: booked 12, reckoned 10 before
        // and 12 now means that the document fits again.
        if (sums.reckoned != had.reckoned && sums.reckoned != had.booked && !except.contains(document))
            TellOfBookedDifference(document);
    }
}
