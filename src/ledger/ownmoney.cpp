#include "ledger/ownmoney.h"

#include "core/typedrows.h"
#include "data/currencies.h"
#include "data/dm.h"
#include <deque>
#include <map>

std::vector<Currency> costsInOrder(const std::vector<CurrencyMove> &moves)
{
    std::vector<Currency> costs;
    std::deque<DualAmount> there;
    for (const CurrencyMove &move : moves) {
        if (move.received.foreign > 0)
            there.push_back(move.received);
        Currency cost, left = move.paid.foreign;
        while (left > 0 && !there.empty()) {
            DualAmount &first = there.front();
            const Currency taken = std::min(left, first.foreign);
            const Currency worth = first.pln.share(taken, first.foreign, 2);
            cost += worth;
            left -= taken;
            first = first - DualAmount{worth, taken};
            if (first.foreign.isZero())
                there.pop_front();
        }
        costs.push_back(left > 0                    ? cost + move.paid.pln.share(left, move.paid.foreign, 2)
                            : move.paid.foreign > 0 ? cost
                                                    : move.paid.pln);
    }
    return costs;
}

std::vector<MoneyOut> moneyWithDifference(QDate from, QDate to)
{
    struct Place {
        std::vector<CurrencyMove> moves;
        std::vector<std::pair<size_t, MoneyOut>> asked; ///< with the place of its move
    };
    std::map<std::pair<int, int>, Place> places;
    auto &currencies = dataModule<TdtmWaluty>();
    for (const auto &[item, date, number, desk, account, name, currency, received, receivedForeign, paid, paidForeign,
                      document] :
         rowsOf<int, QDate, QString, int, int, QString, int, Currency, Currency, Currency, Currency, int>(
             R"(SELECT "i"."@I","i"."Data","i"."NumerKp","r"."@IKasa","r"."@IBankAcc",
                       coalesce("d"."Nazwa","a"."Nazwa"),"r"."@IWaluta","i"."Obrot_WN","i"."Obrot_WN_waluta",
                       "i"."Obrot_MA","i"."Obrot_MA_waluta","i"."@IRozniceKursDW"
                FROM firm."KP" AS "i" JOIN firm."KASA" AS "r" ON "r"."@I"="i"."@IKB"
                LEFT JOIN firm."DOCTYPE" AS "d" ON "d"."@I"="r"."@IKasa"
                LEFT JOIN bin."BANKACC" AS "a" ON "a"."@I"="r"."@IBankAcc"
                WHERE "r"."@IWaluta">0 AND "r"."@IWaluta"<>?1 AND "i"."Data"<?2
                ORDER BY "i"."Data",coalesce("i"."Obrot_MA_waluta",0)<>0,"i"."@I")",
             {DM().ZlotyId(), to.addDays(1)})) {
        Place &place = places[{desk, desk > 0 ? 0 : account}];
        if (date >= from && paidForeign > 0 && document == 0)
            place.asked.push_back(
                {place.moves.size(), {item, date, number, name, currencies.CodeOf(currency), {paid, paidForeign}, {}}});
        place.moves.push_back({{received, receivedForeign}, {paid, paidForeign}});
    }
    std::vector<MoneyOut> found;
    for (auto &[key, place] : places) {
        if (place.asked.empty())
            continue;
        const std::vector<Currency> costs = costsInOrder(place.moves);
        for (auto &[move, money] : place.asked) {
            money.cost = costs[move];
            if (!money.difference().isZero())
                found.push_back(money);
        }
    }
    std::ranges::stable_sort(found, {}, &MoneyOut::date);
    return found;
}
