#include "transfers/newamounts.h"

#include "base/formats.h"
#include "base/text.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "engine/catalogue.h"
#include "transfers/accountforms.h"
#include "transfers/earliertransfers.h"
#include "transfers/transferrules.h"

static bool isForOtherAmount(const EarlierTransfers &transfers, Currency toPay)
{
    return std::ranges::any_of(transfers, [&](const EarlierTransfer &one) { return one.toPay != toPay; });
}

/// Those that wait were made for another amount, and nobody has corrected them since.
static bool needsChange(const EarlierTransfers &waiting, Currency toPay, Currency left)
{
    return waiting.total() != positive(left) && isForOtherAmount(waiting, toPay);
}

/// The bank has it all, so there is nothing to change.
static void tellOfDifference(Currency toPay, Currency sent)
{
    const Currency left = toPay - sent;
    InfoMsg("Na zapłatę tej deklaracji wysłano już do banku " + formatAmount(sent) + ", a do zapłaty jest teraz "
            + formatAmount(toPay) + ".\r"
            + (left.sign() > 0 ? "Brakujące " + formatAmount(left) + " przygotuje przycisk \"Przelewy\"."
                               : "Nadpłata wynosi " + formatAmount(-left) + '.'));
}

static EarlierTransfers transfersFor(const DeclarationLink &declaration, const TransferOrders &orders)
{
    return orders.earlier(quotedName(declaration.column) + "=?1", {declaration.id});
}

void followDeclaration(const DeclarationLink &declaration, Currency toPay, const QList<int> &firms)
{
    for (const int firm : firms) {
        if (!TransferOrders::exist(firm))
            continue;
        TransferOrders orders(firm);
        const EarlierTransfers earlier = transfersFor(declaration, orders);
        const EarlierTransfers waiting = earlier.waiting();
        const Currency sent = earlier.sent(), left = toPay - sent;
        if (waiting.isEmpty() && !left.isZero() && isForOtherAmount(earlier, toPay))
            tellOfDifference(toPay, sent);
        if (!needsChange(waiting, toPay, left))
            continue;
        const bool isTyped = sent.isZero()
            && std::ranges::any_of(waiting, [](const EarlierTransfer &one) { return one.amount != one.toPay; });
        const QString question = "Na zapłatę tej deklaracji czeka przelew na kwotę " + formatAmount(waiting.total())
            + " (" + waiting.dates() + "), a do zapłaty jest teraz " + formatAmount(toPay)
            + (sent.isZero() ? QString() : ", z czego do banku wysłano już " + formatAmount(sent)) + ".\r"
            + (left.sign() > 0 ? "Zmienić kwotę przelewu na " + formatAmount(left) + '?'
                               : QString("Usunąć ten przelew?"));
        if (ConfirmMsg(question, Buttons::YesNo, isTyped ? Answer::No : Answer::Yes) == Answer::Yes)
            orders.change(waiting, left, toPay);
    }
}

bool isTransferWanted(const DeclarationLink &declaration, Currency toPay, const QList<int> &firms)
{
    return toPay.sign() > 0
        && std::ranges::none_of(firms,
                                [&](int firm) {
                                    return TransferOrders::exist(firm)
                                        && !transfersFor(declaration, TransferOrders(firm)).isEmpty();
                                })
        && ConfirmMsg("Ta deklaracja nie miała przedtem nic do zapłaty, a teraz ma " + formatAmount(toPay)
                      + ". Przelewu na to nie ma.\rPrzygotować go?")
        == Answer::Yes;
}

/// The part of the change that goes to the account of this transfer.
static Currency changeOf(const EarlierTransfer &transfer, const ContributionsChange &change)
{
    if (transfer.date >= ownZusAccounts)
        return change.social + change.health + change.labourFund;
    return transfer.zusAccount == "US" ? change.social
        : transfer.zusAccount == "UZ"  ? change.health
        : transfer.zusAccount == "FP"  ? change.labourFund
                                       : Currency();
}

void followContributions(const QList<ContributionsChange> &changes, const QList<int> &firms)
{
    for (const int firm : firms) {
        if (!TransferOrders::exist(firm))
            continue;
        TransferOrders orders(firm);
        QStringList texts;
        QList<std::pair<EarlierTransfer, Currency>> later;
        for (const ContributionsChange &change : changes) {
            const QString period = QString::number(change.month).rightJustified(2, u'0') + QString::number(change.year);
            for (const EarlierTransfer &one :
                 orders
                     .earlier(R"("Zus"=1 AND "NIP płatnika"=?1 AND "Deklaracja"=?2)", {DigitsOnly(change.nip), period})
                     .waiting())
                if (const Currency more = changeOf(one, change); !more.isZero()) {
                    later.emplaceBack(one, positive(one.amount + more));
                    texts << formatDate(one.date) + ", " + period.left(2) + '/' + period.mid(2) + ", " + one.zusAccount
                            + ": " + formatAmount(one.amount) + " - teraz " + formatAmount(later.last().second);
                }
        }
        if (texts.isEmpty()
            || ConfirmMsg("Na te składki czekają przelewy do ZUS na dawne kwoty:\r\n" + firstLines(texts)
                          + "\r\n\r\nZmienić ich kwoty?")
                != Answer::Yes)
            continue;
        for (const auto &[transfer, amount] : later)
            orders.change(EarlierTransfers{{transfer}}, amount, {});
    }
}
