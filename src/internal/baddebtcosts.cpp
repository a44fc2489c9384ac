#include "internal/baddebtcosts.h"

#include "base/formats.h"
#include "vat/baddebts.h"
#include <algorithm>

QDate overdueFrom(const UnpaidPurchase &purchase, QDate due)
{
    return costDeadline(purchase.issued, due, purchase.entered);
}

OverdueShare overdueShare(const UnpaidPurchase &purchase, const std::vector<GroupInstalment> &instalments, QDate to)
{
    OverdueShare share;
    Currency unpaid; ///< also what isn't overdue yet: credit notes lower it from the day that they are entered
    for (auto row = instalments.begin(); row != instalments.end();) {
        const int entry = row->entry;
        Currency whole, overdue, open;
        for (; row != instalments.end() && row->entry == entry; ++row) {
            const Currency toPay = row->side == 1 ? row->toPay : -row->toPay;
            const bool isPaid = !row->paid.isZero() && row->paidOn <= to;
            whole += toPay;
            if (isPaid)
                continue;
            open += toPay;
            if (row->due.isValid() && overdueFrom(purchase, row->due) <= to)
                overdue += toPay;
        }
        if (entry > purchase.id && whole > 0) {
            share.upTo = entry;
            break;
        }
        share.whole += whole;
        share.overdue += overdue;
        unpaid += open;
    }
    share.overdue = std::min({share.overdue, unpaid, share.whole}); // more is no cost
    if (share.overdue <= 0 || share.whole.isZero())
        share.overdue = 0, share.whole = 1;
    return share;
}

Currency costCorrection(Currency cost, const OverdueShare &share, Currency correctedBefore)
{
    return -cost.share(share.overdue, share.whole, 2) - correctedBefore;
}

QString correctedPurchase(const QString &number, QDate entered, const QString &contractor)
{
    return number + " z " + formatDate(entered) + " (" + contractor + ')';
}
