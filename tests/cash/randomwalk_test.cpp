// A bookkeeper who settles, pays, divides and takes back in any order loses no grosz.

#include "cash/booking.h"
#include "cash/cashfixture.h"
#include "settlements/items.h"
#include "settlements/operations.h"
#include <QScopeGuard>
#include <functional>
#include <random>

namespace {

struct RandomWalk : CashTest, testing::WithParamInterface<int> {
    const bool isForeign = GetParam() % 2 == 0;
    const int currency = isForeign ? euro : zloty;
    std::mt19937 random{unsigned(GetParam())};

    int below(qsizetype limit) { return int(random() % unsigned(limit)); }
    Currency someAmount() { return Currency::fromDouble(1 + below(100'000) / 100.0); }
    Currency someOf(Currency whole) { return whole.share(1 + below(9), 10, 2); }
    QList<int> some(QList<int> keys, int most)
    {
        std::ranges::shuffle(keys, random);
        return keys.first(std::min<qsizetype>(keys.size(), 1 + below(most)));
    }
    int oneOf(const QList<int> &keys) { return keys[below(keys.size())]; }

    bool goToItem()
    {
        cash.tblKP.refresh();
        if (cash.tblKP.isEmpty())
            return false;
        cash.tblKP.first();
        cash.tblKP.moveBy(below(cash.tblKP.recordCount()));
        return true;
    }
    void removeItem()
    {
        if (goToItem())
            cash.tblKP.remove();
    }
    /// Another amount was paid.
    void correctItem()
    {
        if (!goToItem())
            return;
        const auto given = qScopeGuard([this] {
            cash.tblKPPoz.cancel();
            cash.tblKP.cancel();
        });
        cash.tblKPPoz.refresh();
        cash.tblKPPoz.edit();
        cash.tblKPPoz["PaidWaluta"] = someOf(cash.tblKPPoz["PaidWaluta"].asCurrency());
        if (cash.tblKPPoz["@IDoc"].asInteger() > 0)
            user.answer(Answer::Yes); // less than is asked for
        cash.tblKPPoz.post();
        cash.tblKP.post();
    }

    void step(const SettlementItems &items)
    {
        const auto keys = [&](const std::function<bool(const SettlementItem &)> &condition) {
            QList<int> found;
            for (const SettlementItem &item : items)
                if (condition(item))
                    found << item.id;
            return found;
        };
        const int side = below(2);
        const QList<int> open = keys(&SettlementItem::isOpen);
        const auto book = [this](const CashPayment &payment, int side) {
            const auto kind = side == 0 ? CashItemKind::Receipt : CashItemKind::Payment;
            item({.report = cash.tblKasa["@I"].asInteger(),
                  .kind = kind,
                  .date = day(15 + below(3)),
                  .contractor = contractor("LIS", currency),
                  .settlementCurrency = currency,
                  .payments = {payment}});
        };
        const int instalment = open.isEmpty() ? 0 : oneOf(open);
        const QList<int> unbooked =
            keys([](const SettlementItem &i) { return !i.isFree() && !i.booked && i.setOff == 0; });
        const SettlementItem chosen = instalment == 0 ? SettlementItem() : itemsOf({instalment})[0];
        const int action = below(10);
        if (action == 0)
            book({.amount = someAmount(), .side = side, .text = "zaliczka"}, side);
        else if (action == 1)
            associateItems(some(keys([=](const SettlementItem &i) { return i.isFree() && i.side == side; }), 3)
                               + some(keys([=](const SettlementItem &i) { return i.isOpen() && i.side == side; }), 3),
                           {2013, 1, 17});
        else if (action == 2)
            associateItems(some(open, 5), {2013, 1, 17});
        else if (action == 3)
            dissociateItems(some(keys([](const SettlementItem &) { return true; }), 4));
        else if (action == 8)
            removeItem();
        else if (action == 9)
            correctItem();
        else if (instalment == 0)
            return;
        else if (action == 4) {
            const SettlementItem paid = itemsOf({oneOf(unbooked)})[0]; // some by hand already
            book({.payment = paid.id, .amount = someOf(paid.toPay.foreign)}, paid.side);
        } else if (action == 5)
            divideItem(instalment, someOf(chosen.toPay.foreign), {2013, 2, 1 + below(20)});
        else if (action == 6)
            mergeItems(keys([&](const SettlementItem &i) { return i.isOpen() && i.document == chosen.document; }),
                       instalment);
        else
            payments.ChangePayments(payments.documentOf(instalment), [&](const Payments &rows) {
                return payInstalment(rows, instalment, someOf(chosen.toPay.foreign),
                                     {isForeign ? 4.25_zl : Currency(1)}, {2013, 1, 16}, payments.TransferFormId());
            });
    }

    /// What each document asks for, in its currency and in zł.
    static std::string asked()
    {
        return stored(R"(SELECT "@IDoc",round(sum(CASE WHEN "Rodzaj"=0 THEN "ToPayWaluta" ELSE -"ToPayWaluta" END),2),
                                round(sum(CASE WHEN "Rodzaj"=0 THEN "ToPay" ELSE -"ToPay" END),2)
                         FROM firm."PLATNOSC" WHERE "@IDoc">0 GROUP BY 1 ORDER BY 1)");
    }
    static std::string allPayments()
    {
        return stored(R"(SELECT "@I","@IDoc","ToPay","Paid","@IKP","@IKomp","Termin" FROM firm."PLATNOSC" ORDER BY 1)");
    }
    /// Items whose payments aren't their turnover, entries that tell another rest than their instalments, and pairs
    /// that aren't one.
    static std::string faults()
    {
        return stored(R"(SELECT 'KP',i."@I" FROM firm."KP" i
                         WHERE abs(coalesce(i."Obrot_WN",0)-coalesce(i."Obrot_MA",0)-
                               (SELECT sum(CASE WHEN p."Rodzaj"=0 THEN p."Paid" ELSE -p."Paid" END)
                                FROM firm."PLATNOSC" p WHERE p."@IKP"=i."@I"))>0.001)")
            + stored(R"(SELECT 'KSIEGA',k."@I" FROM firm."KSIEGA" k
                        WHERE abs(coalesce(k."Do zaplaty",0)-
                              (SELECT sum(CASE WHEN coalesce(p."Paid",0)<>0 THEN 0 WHEN p."Rodzaj"=0 THEN p."ToPay"
                                               ELSE -p."ToPay" END)
                               FROM firm."PLATNOSC" p WHERE p."@IDoc"=k."@I"))>0.001)")
            + stored(R"(SELECT 'PLATNOSC',a."@I" FROM firm."PLATNOSC" a
                        LEFT JOIN firm."PLATNOSC" b ON b."@I"=a."@IKomp" AND b."@IKomp"=a."@I" AND b."Paid"=a."Paid"
                        WHERE a."@IKomp">0 AND b."@I" IS NULL)");
    }
};

} // namespace

TEST_P(RandomWalk, LosesNothing)
{
    report(1, 31);
    cash.tblKP.BeforeDeleteConfirmation = false;
    for (const char *number : {"1", "2", "3"})
        for (const EntryKind kind : {EntryKind::Sale, EntryKind::Purchase})
            invoice(kind, QString(kind == EntryKind::Sale ? "FS " : "FZ ") + number, "LIS", 100 + someAmount(),
                    currency, isForeign ? 4.2_zl : Currency(1));
    const std::string before = asked();
    for (int count = 0; count < 40; ++count) {
        const std::string rows = allPayments();
        try {
            step(settlementsOf({contractor("LIS")}));
        } catch (const Error &refused) {
            ASSERT_EQ(allPayments(), rows) << refused.message.toStdString();
        }
        ASSERT_EQ(asked(), before) << rows;
        ASSERT_EQ(faults(), "") << rows;
    }
    user.take(); // other days' rates are taken
}

INSTANTIATE_TEST_SUITE_P(Settling, RandomWalk, testing::Range(1, 7));
