#include "settlements/letters.h"

#include <gmock/gmock.h>

static constexpr int zloty = 1, euro = 2;
static const std::vector<InterestRate> statutory{
    {{2008, 12, 15}, {2014, 12, 22}, 13}, {{2014, 12, 23}, {2015, 12, 31}, 8}, {{2016, 1, 1}, {}, 7}};
static const InterestRules rules{statutory, FreeDays::None};

static SettlementItem open(int id, Currency amount, QDate due, int side = 0, int contractor = 7)
{
    return {.id = id,
            .document = 100 + id,
            .contractor = contractor,
            .number = "FV " + QString::number(id),
            .issued = due.addDays(-14),
            .side = side,
            .currency = zloty,
            .toPay = {amount, amount},
            .due = due};
}

static SettlementItem paid(int id, Currency amount, QDate due, QDate day)
{
    SettlementItem item = open(id, amount, due);
    item.paid = item.toPay;
    item.paidOn = day;
    return item;
}

/// "7: FV 1 100.00 + 0.36, FV 2 50.00 = 150.00" for each letter
static std::string shown(const std::vector<Letter> &letters)
{
    QStringList texts;
    for (const Letter &letter : letters) {
        QStringList lines;
        for (const LetterLine &line : letter.lines)
            lines << line.number + ' ' + (line.side == 0 ? line.amount : -line.amount).toString()
                    + (line.interest.isZero() ? "" : " + " + line.interest.toString());
        texts << QString::number(letter.contractor) + ": " + lines.join(", ") + " = " + letter.amount.toString();
    }
    return texts.join('\n').toStdString();
}

TEST(ComposeLetters, ListWhatTheirKindIsAbout)
{
    const QDate due(2014, 12, 1), later(2015, 2, 1), day(2015, 1, 15);
    SettlementItem note = paid(5, 400, due, day), setOff = paid(6, 300, due, day), theirs = open(7, 300, due, 1),
                   advance = paid(8, 90, {}, day);
    note.hasNote = true;
    setOff.setOff = 7;
    theirs.setOff = 6;
    theirs.paid = theirs.toPay;
    theirs.paidOn = day;
    advance.document = 0;
    advance.toPay = {};
    const SettlementItems items{open(1, 1000, due),
                                open(2, 500, later),
                                open(3, 200, due, 1),
                                paid(4, 10'000, due, day),
                                note,
                                setOff,
                                theirs,
                                advance,
                                open(9, 60, due, 0, 8)};
    using enum LetterKind;
    const auto letters = [&](LetterKind kind) { return shown(composeLetters(items, {kind, day}, rules)); };
    EXPECT_EQ(letters(Reminder), "7: FV 1 1000.00 = 1000.00\n8: FV 9 60.00 = 60.00");
    EXPECT_EQ(letters(Demand), "7: FV 1 1000.00 + 12.74 = 1000.00\n8: FV 9 60.00 + 0.77 = 60.00");
    EXPECT_EQ(letters(InterestNote), "7: FV 4 10000.00 + 127.39 = 10000.00"); // 21 days at 13 %, 24 at 8 %
    EXPECT_EQ(letters(Balance), "7: FV 1 1000.00, FV 3 -200.00, FV 8 -90.00 = 710.00\n8: FV 9 60.00 = 60.00");
    EXPECT_EQ(letters(Compensation), "7: FV 6 300.00 = 300.00");
    EXPECT_EQ(letters(Uncollectable), "7: FV 1 1000.00 = 1000.00\n8: FV 9 60.00 = 60.00");
    EXPECT_EQ(shown(composeLetters(items, {Reminder, due}, rules)), ""); // on the due date nothing is late yet
}

/// Usually it is that of the year's end, and asked for weeks later.
TEST(ComposeLetters, ABalanceIsThatOfItsDay)
{
    const QDate day(2014, 12, 31);
    SettlementItem advance = paid(4, 90, {2015, 1, 20}, {2014, 12, 20}), early = open(5, 30, {2014, 12, 1});
    advance.issued = {2015, 1, 6}; // it was paid before it was asked for
    early.issued = {};
    const SettlementItems items{paid(1, 1000, {2014, 12, 1}, {2015, 1, 8}), paid(2, 500, {2014, 12, 1}, day),
                                open(3, 200, {2015, 1, 20}), advance, early};
    EXPECT_EQ(shown(composeLetters(items, {LetterKind::Balance, day}, rules)),
              "7: FV 1 1000.00, FV 4 -90.00, FV 5 30.00 = 940.00");
}

TEST(ComposeLetters, KeepCurrenciesApart)
{
    const QDate due(2013, 3, 1);
    SettlementItem foreign = open(2, 100, due);
    foreign.currency = euro;
    foreign.toPay = {420, 100};
    const auto letters = composeLetters({open(1, 50, due), foreign}, {LetterKind::Demand, due.addDays(365)}, rules);
    EXPECT_EQ(shown(letters), "7: FV 1 50.00 + 6.50 = 50.00\n7: FV 2 100.00 + 13.00 = 100.00"); // interest in euro
    EXPECT_EQ(letters[1].currency, euro);
}

TEST(ComposeLetters, ACompensationTellsWhatIsLeftOfItsDocuments)
{
    const QDate due(2013, 3, 1), day(2013, 4, 1);
    SettlementItem ours = paid(1, 700, due, day), theirs = open(2, 700, due, 1), rest = open(3, 300, due);
    ours.setOff = 2;
    theirs.setOff = 1;
    theirs.paid = theirs.toPay;
    rest.document = ours.document;
    const auto letters =
        composeLetters({ours, theirs, rest, open(4, 5000, due)}, {LetterKind::Compensation, day}, rules);
    ASSERT_EQ(letters.size(), 1u);
    EXPECT_EQ(letters[0].remains, 300);
    EXPECT_EQ(letters[0].lines[0].otherNumber, "FV 2");
    EXPECT_TRUE(composeLetters({ours, theirs}, {LetterKind::Compensation, due}, rules).empty()); // another day
}

TEST(RatesText, NamesEachRateOnce)
{
    EXPECT_EQ(ratesText(rules, {2014, 12, 1}, {2015, 1, 15}), "13; 8");
    EXPECT_EQ(ratesText(rules, {2014, 12, 1}, {2014, 12, 1}), "");
}

TEST(Marks, AreOfTheInstalmentsThatALetterWasAbout)
{
    const QDate due(2013, 3, 1), letter(2013, 4, 1);
    EXPECT_TRUE(isAbout(letter, due, {}));
    EXPECT_TRUE(isAbout(letter, due, letter.addDays(3)));
    EXPECT_FALSE(isAbout(letter, due, due.addDays(3))); // it was paid by then
    EXPECT_FALSE(isAbout(letter, letter, {}));
    EXPECT_FALSE(isAbout({}, due, {}));
    EXPECT_EQ(interestNoteMark(10, 0) + interestNoteMark(10, 4) + interestNoteMark(10, 10), "OUZ");
}
