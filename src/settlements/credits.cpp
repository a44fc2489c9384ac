#include "settlements/credits.h"

#include "base/formats.h"
#include "settlements/operations.h"
#include <ranges>

/// What came by mistake and was sent back pays nothing any more.
static void leaveOutReturned(Credits &credits, const SettlementItems &all, QDate day)
{
    for (const SettlementItem &item : all) {
        const Currency returned = item.balance(day).foreign;
        if (!item.isFree() || returned <= 0 || item.contractor != credits.contractor
            || item.currency != credits.currency)
            continue;
        const auto received = std::ranges::find_if(credits.items, [&](const SettlementItem &credit) {
            return credit.isFree() && credit.balance(day).foreign == -returned;
        });
        if (received == credits.items.end())
            continue;
        credits.items.erase(received);
        credits.sum -= returned;
    }
}

std::vector<Credits> creditsBeside(const std::vector<Letter> &letters, const SettlementItems &all, QDate day)
{
    std::vector<Credits> found;
    for (const Letter &letter : letters) {
        Credits credits{.contractor = letter.contractor, .currency = letter.currency, .amount = letter.amount};
        for (const LetterLine &line : letter.lines)
            credits.asked << line.payment;
        for (const SettlementItem &item : all)
            if (const Currency balance = item.balance(day).foreign;
                balance < 0 && item.contractor == letter.contractor && item.currency == letter.currency) {
                credits.items.push_back(item);
                credits.sum -= balance;
            }
        leaveOutReturned(credits, all, day);
        if (!credits.items.empty())
            found.push_back(credits);
    }
    return found;
}

QString creditsText(const Credits &credits)
{
    constexpr size_t named = 5;
    QStringList items;
    for (const SettlementItem &item : credits.items | std::views::take(named)) {
        const QString what = item.isFree() ? "wpłata z " + formatDate(item.paidOn)
            : item.isOverpaid()            ? "nadpłata " + item.number
                                           : item.number;
        const DualAmount &amount = item.isFree() ? item.paid : item.isOverpaid() ? item.refund().toPay : item.toPay;
        items << what + ' ' + formatAmount(amount.foreign);
    }
    if (credits.items.size() > named)
        items << "i inne";
    return "do zapłaty " + formatAmount(credits.amount) + ", na korzyść kontrahenta " + formatAmount(credits.sum) + " ("
        + items.join(", ") + ')';
}

bool settleCredits(const Credits &credits, QDate day)
{
    QList<int> payments, documents;
    for (const SettlementItem &item : credits.items)
        (item.isFree() ? payments : documents) << item.id;
    if (!payments.isEmpty())
        AssociateItems(payments + credits.asked, day);
    QList<int> open;
    for (const SettlementItem &item : itemsOf(credits.asked))
        if (item.isOpen())
            open << item.id;
    if (open.isEmpty() || documents.isEmpty())
        return false;
    AssociateItems(documents + open, day);
    return true;
}
