// An owner's card is corrected in any month, from that month on or because it had been wrong all along, and some of the
// corrections were slips: each month knows the card that was true in it.

#include "core/fieldhelpers.h"
#include "firms/dtmowners.h"
#include "firms/earliercard.h"
#include "pit/owner_fixture.h"
#include <array>
#include <random>

namespace {

/// Knows from when what he types holds, and whether his last correction was a slip.
struct CardUser : Messages {
    CardUser() : m_before(setMessages(this)) { }
    ~CardUser() override { setMessages(m_before); }

    void error(const QString &text, const QString &) override { ADD_FAILURE() << text; }
    void warning(const QString &text, const QString &) override { ADD_FAILURE() << text; }
    void info(const QString &, const QString &) override { }
    void detailError(const QString &text, const QString &, bool) override { ADD_FAILURE() << text; }
    Answer confirm(const QString &question, Buttons, Answer) override
    {
        if (question.contains("Czy tamta poprawka była pomyłką?")) {
            fromNow = fromNow && !wasSlip;
            return wasSlip ? Answer::Yes : Answer::No;
        }
        return fromNow ? Answer::Yes : Answer::No;
    }
    CondReply conditional(const QString &, CondKind) override { return {Answer::Yes}; }

    bool fromNow = false, wasSlip = false;

private:
    Messages *m_before;
};

} // namespace

TEST_F(OwnerYear, EachMonthKnowsItsCardWhateverIsCorrected)
{
    insert(R"("PIT5"("@I","@IOwner","Rok","Miesiac","@Data") VALUES(1,1,2020,11,'2020-12-01'))");
    dataModule<TdtmOwners>();
    QzTable &card = DM().OwnerT;
    card.BeforePostConfirmation = false;
    card.EnsureOpen();
    std::mt19937 random(5);
    const auto below = [&random](int limit) { return int(random() % unsigned(limit)); };
    CardUser hand;
    std::array<int, 12> contributions;
    contributions.fill(card["Ilosc_skladek"].asInteger());
    QString story;
    for (int step = 0; step < 200; ++step) {
        const int month = below(12), number = 1 + below(3);
        setToday(qPrintable(QString("15.%1.2021").arg(month + 1)));
        hand.fromNow = below(2);
        hand.wasSlip = below(2);
        card.edit();
        card["Ilosc_skladek"] = number;
        card.post();
        size_t since = contributions.size() - 1; // the present card holds
        while (since > 0 && contributions[since - 1] == contributions.back())
            --since;
        if (number != contributions.back())
            std::fill(contributions.begin() + (hand.fromNow ? month : int(since)), contributions.end(), number);
        story += QString("%1: %2 %3\n").arg(month + 1).arg(number).arg(hand.fromNow ? "from now on" : "all along");
        for (int m = 0; m < 12; ++m)
            ASSERT_EQ(cardOn(CurrentRow(card), QDate(2021, m + 1, 15))["Ilosc_skladek"].asInteger(),
                      contributions[size_t(m)])
                << "in month " << m + 1 << " after\n"
                << story << card["@CardBefore"].asString();
    }
}
