#include "base/errors.h"
#include "print/books/paging.h"
#include <gmock/gmock.h>

namespace {

BookEntry entryOf(QDate date, int amount, int lines = 1)
{
    BookEntry entry;
    entry.date = date;
    entry.lines = lines;
    entry.sums[0] = amount;
    return entry;
}

/// "2024-3 no1 1+1 [10>30] m30": month, number, first entry and count, carried and total, and the month where it ends.
std::string told(const std::vector<BookPage> &pages)
{
    QStringList words;
    for (const BookPage &page : pages)
        words << QString("%1-%2 no%3 %4+%5 [%6>%7]")
                     .arg(page.month.rok)
                     .arg(page.month.miesiac)
                     .arg(page.number)
                     .arg(page.first)
                     .arg(page.count)
                     .arg(page.before[0].toString(0), page.total()[0].toString(0))
                + (page.monthEnds ? " m" + page.monthSums[0].toString(0) : QString());
    return words.join("; ").toStdString();
}

} // namespace

TEST(CutPages, CarriesWhatWasBeforeTheFirstPrintedPage)
{
    const std::vector<BookEntry> entries = {entryOf({2024, 1, 5}, 1), entryOf({2024, 1, 9}, 2),
                                            entryOf({2024, 3, 1}, 4), entryOf({2024, 3, 2}, 8),
                                            entryOf({2024, 3, 3}, 16)};
    BookRules rules{.opening = {2024, 1}, .from = {2024, 3}, .to = {2024, 4}, .pageLines = 2};
    const std::string march = "2024-3 no3 2+2 [3>15]; 2024-3 no4 4+1 [15>31] m28";
    EXPECT_EQ(told(cutPages(entries, rules)), march + "; 2024-4 no5 5+0 [31>31] m0") << "an empty month has a page";

    rules.firstPage = 10;
    rules.to = {2024, 3};
    EXPECT_EQ(told(cutPages(entries, rules)), "2024-3 no12 2+2 [3>15]; 2024-3 no13 4+1 [15>31] m28");
    rules.restart = BookRules::Restart::Month;
    EXPECT_EQ(told(cutPages(entries, rules)), "2024-3 no1 2+2 [0>12]; 2024-3 no2 4+1 [12>28] m28");
}

TEST(CutPages, NeverSplitsAnEntryAndPlacesEvenTheTallest)
{
    const std::vector<BookEntry> entries = {entryOf({2024, 1, 5}, 1, 3), entryOf({2024, 1, 9}, 2, 9),
                                            entryOf({2024, 1, 9}, 4, 2)};
    const BookRules rules{.opening = {2024, 1}, .from = {2024, 1}, .to = {2024, 1}, .pageLines = 4};
    EXPECT_EQ(told(cutPages(entries, rules)), "2024-1 no1 0+1 [0>1]; 2024-1 no2 1+1 [1>3]; 2024-1 no3 2+1 [3>7] m7");
}

TEST(CutPages, QuartersOfTheAccessionYearEndInApril)
{
    std::vector<BookEntry> entries;
    for (const int month : {3, 4, 5})
        entries.push_back(entryOf({2004, month, 1}, month));
    BookRules rules{.opening = {2004, 3}, .from = {2004, 4}, .to = {2004, 5}, .restart = BookRules::Restart::Quarter};
    EXPECT_EQ(told(cutPages(entries, rules)), "2004-4 no2 1+1 [3>7] m4; 2004-5 no1 2+1 [0>5] m5");
}

TEST(CutPages, SumsReceiptsApartAndBadDebtsTwice)
{
    std::vector<BookEntry> entries = {entryOf({2024, 1, 5}, 1), entryOf({2024, 1, 6}, 2), entryOf({2024, 1, 7}, 4),
                                      entryOf({2024, 1, 8}, 8)};
    entries[1].receipt = true;
    entries[2].badDebt = true;
    entries[3].kind = EntryKind::Stocktaking; // added to nothing
    const BookRules rules{
        .opening = {2024, 1}, .from = {2024, 1}, .to = {2024, 1}, .restart = BookRules::Restart::Month};
    const BookPage page = cutPages(entries, rules).front();
    EXPECT_EQ(page.page[0], 5);
    EXPECT_EQ(page.receipts.sums[0], 2);
    EXPECT_EQ(page.badDebts.sums[0], 4);
    EXPECT_EQ(page.badDebts.count, 1);
}

TEST(BookOpeningDay, IsThatOfTheFirmOrOfItsFirstEntry)
{
    const QDate from(2024, 5, 1), to(2024, 5, 31);
    struct {
        BookStart start;
        QDate firstEntry, opening;
    } cases[] = {
        {{{2020, 1, 1}, 2024, 1}, {2024, 2, 7}, {2024, 1, 1}},
        {{{2020, 1, 1}, 2024, 4}, {2024, 2, 7}, {2024, 2, 1}},
        {{{2024, 3, 15}, 2024, 1}, {2024, 4, 7}, {2024, 3, 1}},
        {{{2020, 1, 1}, 2021, 6}, {2024, 2, 7}, {2024, 1, 1}},
        {{{2020, 1, 1}, 2021, 6}, {}, {2024, 1, 1}},
    };
    for (const auto &[start, firstEntry, opening] : cases)
        EXPECT_EQ(bookOpeningDay(start, from, to, firstEntry), opening) << start.year << '-' << start.month;
    EXPECT_THROW(bookOpeningDay({{}, 2024, 1}, from, to, {2024, 2, 7}), Error);
    EXPECT_THROW(bookOpeningDay({{2024, 3, 1}, 2024, 1}, from, to, {2024, 2, 7}), Error);
    EXPECT_THROW(bookOpeningDay({{2025, 3, 1}, 2025, 3}, from, to, {2025, 4, 7}), Error);
}
