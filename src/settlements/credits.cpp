/*
 * Finds what stands against the amount of a letter or an instalment to a supplier, words it for
 * the user and, for letters, sets it off. Both searches share one filter, which takes the items of
 * the same contractor and currency by the sign of their balance on a day. Settling changes the
 * stored payments, so it works in two steps and reads them again in between.
 */
#include "settlements/credits.h"

#include "base/formats.h"
#include "core/detailrows.h"
#include "data/codes.h"
#include "settlements/operations.h"
#include <map>
#include <ranges>

/// `sign` is -1 for what speaks in the contractor's favour, 1 for the firm's. What came by mistake and was sent back
/// pays nothing any more.
static void addCredits(Credits &credits, const SettlementItems &all, QDate day, int sign)
{
    const auto isOfSame = [&](const SettlementItem &item) {
        return item.contractor == credits.contractor && item.currency == credits.currency;
    };
    // With sign -1, an unpaid invoice to the contractor of 100 has the balance 100 and is passed
    // over, while his credit note of -30 or his free payment of 30 has the balance -30 and is
    // taken.
    for (const SettlementItem &item : all)
        if (isOfSame(item) && item.balance(day).foreign.sign() == sign)
            credits.items.push_back(item);
    // A free payment the other way cancels one credit of exactly the same amount, and one at most:
    // of two payments of 200 and one return of 200, one payment stays.
    for (const SettlementItem &item : all) {
        if (!isOfSame(item) || !item.isFree() || item.balance(day).foreign.sign() != -sign)
            continue;
        const auto returned = std::ranges::find_if(credits.items, [&](const SettlementItem &credit) {
            return credit.isFree() && credit.balance(day).foreign == -item.balance(day).foreign;
        });
        if (returned != credits.items.end())
            credits.items.erase(returned);
    }
    for (const SettlementItem &item : credits.items)
        credits.sum += item.balance(day).foreign.abs();
}

std::vector<Credits> creditsBeside(const std::vector<Letter> &letters, const SettlementItems &all, QDate day)
{
    std::vector<Credits> found;
    for (const Letter &letter : letters) {
        Credits credits{.contractor = letter.contractor, .currency = letter.currency, .amount = letter.amount};
        for (const LetterLine &line : letter.lines)
            credits.asked << line.payment;
        addCredits(credits, all, day, -1);
        if (!credits.items.empty())
            found.push_back(credits);
    }
    return found;
}

static QString itemsText(const Credits &credits)
{
    // The sum that creditsText() puts before this list also covers the items that aren't named.
    constexpr size_t named = 5;
    QStringList items;
    for (const SettlementItem &item : credits.items | std::views::take(named)) {
        const QString what = item.isFree() ? (item.side == 0 ? "wpłata z " : "wypłata z ") + formatDate(item.paidOn)
            : item.isOverpaid()            ? "nadpłata " + item.number
                                           : item.number;
        // An invoice of 100 that was paid with 120 is listed with the 20 above it.
        const DualAmount &amount = item.isFree() ? item.paid : item.isOverpaid() ? item.refund().toPay : item.toPay;
        items << what + ' ' + formatAmount(amount.foreign);
    }
    if (credits.items.size() > named)
        items << "i inne";
    return items.join(", ");
}

QString creditsText(const Credits &credits)
{
    return "do zapłaty " + formatAmount(credits.amount) + ", na korzyść kontrahenta " + formatAmount(credits.sum) + " ("
        + itemsText(credits) + ')';
}

QStringList creditsOfSuppliers(const QList<int> &payments, QDate day)
{
    // An empty text is kept too, so a contractor without credits isn't searched again for his next
    // instalment in that currency.
    std::map<std::pair<int, int>, QString> texts; ///< by contractor and currency
    for (const SettlementItem &asked : itemsOf(payments)) {
        const std::pair who(asked.contractor, asked.currency);
        if (!asked.isOpen() || asked.side != 1 || asked.contractor == 0 || texts.contains(who))
            continue;
        Credits credits{.contractor = asked.contractor, .currency = asked.currency};
        // The condition leaves his payments without a document and those whose entry is of a
        // purchase kind. Sign 1 then picks what is in the firm's favour.
        addCredits(credits,
                   readSettlements(R"("p"."@IKontrah"=?1 AND (coalesce("p"."@IDoc",0)=0 OR "k"."Rodzaj" IN )"
                                       + purchaseKinds.sql() + ')',
                                   {asked.contractor}),
                   day, 1);
        texts[who] = credits.items.empty()
            ? QString()
            : StoredRows("KONTRAH", R"("@I"=?1)", {asked.contractor}).value(0)["Skrot"].asString() + ": "
                + itemsText(credits);
    }
    QStringList lines;
    for (const auto &[who, text] : texts)
        if (!text.isEmpty())
            lines << text;
    return lines;
}

bool settleCredits(const Credits &credits, QDate day)
{
    QList<int> payments, documents;
    for (const SettlementItem &item : credits.items)
        (item.isFree() ? payments : documents) << item.id;
    if (!payments.isEmpty())
        AssociateItems(payments + credits.asked, day);
    // Free payments were associated first and may have paid some of these, so they are read again:
    // documents are set off just against those still open.
    QList<int> open;
    for (const SettlementItem &item : itemsOf(credits.asked))
        if (item.isOpen())
            open << item.id;
    if (open.isEmpty() || documents.isEmpty())
        return false;
    AssociateItems(documents + open, day);
    return true;
}
