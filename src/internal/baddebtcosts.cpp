#include "internal/baddebtcosts.h"

#include "base/formats.h"
#include "vat/baddebts.h"

QDate overdueFrom(const UnpaidPurchase &purchase, QDate due)
{
    return costDeadline(purchase.issued, due, purchase.entered);
}

OverdueShare overdueShare(const UnpaidPurchase &purchase, const std::vector<GroupInstalment> &instalments, QDate to)
{
    OverdueShare share;
    Currency givenBack; ///< credit notes that were paid out, or set off against other purchases
    for (auto row = instalments.begin(); row != instalments.end();) {
        const int entry = row->entry;
        Currency whole, overdue, back;
        for (; row != instalments.end() && row->entry == entry; ++row) {
            const Currency toPay = row->side == 1 ? row->toPay : -row->toPay;
            const bool isPaid = !row->paid.isZero() && row->paidOn <= to;
            whole += toPay;
            if (!isPaid && row->due.isValid() && overdueFrom(purchase, row->due) <= to)
                overdue += toPay;
            if (isPaid && toPay < 0)
                back -= toPay;
        }
        if (entry > purchase.id && whole > 0) {
            share.upTo = entry;
            break;
        }
        share.whole += whole;
        share.overdue += overdue;
        givenBack += back;
    }
    if (share.overdue <= 0 || share.whole.isZero())
        share.overdue = 0, share.whole = 1;
    else
        share.overdue = std::min(share.overdue, share.whole + givenBack);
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
