/*
 * Prints the summaries of a firm's books from a filled database and searches the text of their
 * pages for amounts worked out beforehand. The fixture fills the database and sets the session's
 * dates, and its viewer catches the printouts. A test changes rows or dates, calls a print
 * function and then reads viewer.text(), which tells of the newest printout alone, so it has to be
 * read before the next print call. The tests of stocktaking blocks and side sums need no database,
 * as they pass in values of their own.
 */
#include "base/formats.h"
#include "print/books/books.h"
#include "print/books/sidesums.h"
#include "print/books/stocktaking.h"
#include "print/books/summaries.h"
#include "print/paper/sheets.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/impatient.h"
#include "support/open_database.h"
#include <QFile>
#include <QRegularExpression>
#include <gmock/gmock.h>

namespace {

/// Keeps what would be shown.
class ShownPrintouts : public PrintoutViewer {
public:
    // The viewer that stood there before is kept and put back by the destructor, so that the next
    // test does not print into a destroyed object.
    ShownPrintouts() : m_before(setPrintoutViewer(this)) { }
    ~ShownPrintouts() override { setPrintoutViewer(m_before); }
    void show(Printout printout) override { shown.push_back(std::move(printout)); }
    void print(Printout) override { }

    QString text() const ///< of the last one's pages
    {
        // Needs at least one shown printout and reads only its first document. simplified() turns
        // line breaks and runs of blanks into single spaces, so a search can run across cells and
        // pages.
        QString all;
        for (const PrintoutPage &page : shown.back().documents().front().pages) {
            QFile file(page.written());
            EXPECT_TRUE(file.open(QIODevice::ReadOnly));
            all += plainText(QString::fromLatin1(file.readAll()));
        }
        return all.simplified();
    }
    std::vector<Printout> shown;

private:
    PrintoutViewer *m_before;
};

// Firm 1 with 120 documents of 2024, and a session whose period is that whole year. Members are
// destroyed in reverse order, so the viewer is taken back while the database still exists.
class Summaries : public testing::Test {
protected:
    Summaries()
    {
        makeBooks(database(), {.documents = 120, .year = 2024});
        db.setFirm(1);
        session().setDates({.date = {2024, 6, 30},
                            .periodBegin = {2024, 1, 1},
                            .periodEnd = {2024, 12, 31},
                            .periodKind = WholeYear,
                            .year = 2024});
    }
    void TearDown() override
    {
        if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
            for (const Printout &printout : viewer.shown) {
                Sheets sheets(printout);
                const PrintoutPage &page = printout.documents().front().pages.front();
                // The name joins the printout's kind with its index in shown. The address
                // difference gives that index only because the loop runs by reference, not over
                // copies.
                pageImage(sheets.laidOut(page), sheets.paper(page), 38, 1.3)
                    .save(folder + QString("/%1_%2.png").arg(printout.kind).arg(&printout - viewer.shown.data()));
            }
    }

    OpenDatabase db;
    ShownPrintouts viewer;
};

using Blocks = std::vector<StocktakingBlock>;

} // namespace

TEST(StocktakingBlocks, PairTheStocktakingsOfEachStretch)
{
    const QDate first(2024, 1, 1), june(2024, 6, 30), last(2024, 12, 31);
    const auto value = [](QDate day, int amount) { return StocktakingBlock::Value{day, amount}; };
    EXPECT_EQ(stocktakingBlocks({}, first, last), Blocks({{first, last, {}, {}}}));
    EXPECT_EQ(stocktakingBlocks({{first, 5}, {last, 7}}, first, last),
              Blocks({{first, last, value(first, 5), value(last, 7)}}));
    // A stocktaking on the last day closes nothing if none opened the period, so its 7 is dropped.
    EXPECT_EQ(stocktakingBlocks({{last, 7}}, first, last), Blocks({{first, last, {}, {}}})) << "none to begin with";
    // A stocktaking in between closes one stretch, and the next begins the day after, on 1 July,
    // here without values. As there are now two stretches, a block marked true follows that spans
    // the whole period, from the opening 5 to the closing 6.
    EXPECT_EQ(stocktakingBlocks({{first, 5}, {june, 6}}, first, last),
              Blocks({{first, june, value(first, 5), value(june, 6)},
                      {june.addDays(1), last, {}, {}},
                      {first, last, value(first, 5), value(june, 6), true}}));
    const QDate may(2024, 5, 1);
    // A stocktaking before the period still opens it: the block begins in May, its value is of 1
    // January.
    EXPECT_EQ(stocktakingBlocks({{first, 5}, {june, 6}}, may, june),
              Blocks({{may, june, value(first, 5), value(june, 6)}}))
        << "its opening keeps its own day";
}

TEST(SideSums, StandByRatePurposeAndColumn)
{
    SideSums sums;
    sums.add({EntryKind::Sale, 6, VatRate::R23, 0, 100, 23, 123});
    sums.add({EntryKind::Purchase, 18, VatRate::R23, 1, 10, 2, 12});
    sums.add({EntryKind::Purchase, 9, VatRate::Np, 0, 5, 0, 5});
    sums.add({EntryKind::Purchase, 23, VatRate::Np, 0, 99, 0, 99}); // a remark
    // Columns 18 and 9 are expenses, 23 is not: 10 + 5 = 15 net, 2 + 0 = 2 VAT and 12 + 5 = 17
    // gross. With the remark the net would be 114.
    EXPECT_EQ(sums.byRate(ExpenseSide).front().total(), (PositionSums{15, 2, 17}));
    ASSERT_EQ(sums.byPurpose().size(), 2u);
    EXPECT_EQ(sums.byPurpose().front().total(), (PositionSums{10, 2, 12})) << "only what has VAT";
    EXPECT_EQ(sums.byPurpose().back().kind, "ST");
    // The label is one more than the stored column, so 6 is printed as 7.
    EXPECT_EQ(sums.byColumn(RevenueSide).lines.front().label, "7");
    sums.add({EntryKind::BuyerIsTaxpayer, 9, VatRate::R23, 1, 1, 0, 1});
    sums.add({EntryKind::ResultTransfer, 9, VatRate::R23, 1, 1, 0, 1});
    EXPECT_EQ(sums.byRate(ExpenseSide)[1].kind + sums.byRate(ExpenseSide)[2].kind, "BW") << "as their names begin";
}

TEST_F(Summaries, ShowTheSumsOfThePeriod)
{
    const auto sumOf = [](const char *columns) {
        return formatAmount(Currency::fromDouble(
            database()
                .value(QString(R"(SELECT sum("Netto") FROM firm."KSIEGPOZ" WHERE "Kolumna" IN (%1))").arg(columns))
                .toDouble()));
    };
    database().exec(R"(INSERT INTO firm."KNTRKTKS"("@I","Kontrakt") VALUES(1,'Dach & <okna>'))");
    // Half of the positions stay without this contract, so its details cannot reach the revenue of
    // the whole period.
    storeUncounted(R"(UPDATE firm."KSIEGPOZ" SET "@IKontrakt"=1 WHERE "@I"%2=0)");
    database().exec(
        R"(INSERT INTO firm."KNTRKTKS"("@I","Kontrakt") VALUES(2,'Inna kolumna'))"); // one that is not shown
    // Position 1 is odd and so was not given contract 1 above. It may leave column 6 or 9 here,
    // which is why their sums are read only afterwards.
    storeUncounted(R"(UPDATE firm."KSIEGPOZ" SET "@IKontrakt"=2, "Kolumna"=23 WHERE "@I"=1)");
    const QString revenue = sumOf("6"), goods = sumOf("9");

    printRevenueExpenseSummary();
    EXPECT_TRUE(viewer.text().contains(revenue) && viewer.text().contains(goods));
    printContractSummary({});
    EXPECT_TRUE(viewer.text().contains("Dach & <okna>")) << "escaped once";
    EXPECT_TRUE(viewer.text().contains(revenue) && viewer.text().contains(goods));
    printContractDetails({.contract = 1, .withoutContract = false});
    EXPECT_FALSE(viewer.text().contains(revenue)) << "only its own positions";
    PrintRemanentSummary(true);
    EXPECT_TRUE(viewer.text().contains(revenue));
    PrintColumnsByContract(ColumnsBy::Contract);
    EXPECT_TRUE(viewer.text().contains(revenue) && viewer.text().contains("Dach & <okna>"));
    EXPECT_TRUE(viewer.text().contains("Inna kolumna")) << "a row without amounts is a row";
    PrintColumnsByContract(ColumnsBy::Event);
    EXPECT_TRUE(viewer.text().contains(revenue));

    const QList<ListedFirm> firms = {{1, "Pierwsza", session().firm().folder, 0}};
    printEntryCounts(firms);
    // The fixture made 120 documents, and the total has to count them all.
    EXPECT_TRUE(viewer.text().endsWith("Razem 120"));
    printTurnoverOfFirms(firms);
    EXPECT_TRUE(viewer.text().contains(revenue));
    printColumnsOfFirms(firms, ColumnsBy::Contract);
    EXPECT_TRUE(viewer.text().contains("Pierwsza"));
}

/// Over several years, also of entries without an event, and none of those without a date.
TEST_F(Summaries, AddUpEachEntryOfSeveralYearsOnce)
{
    for (const char *table : {"KSIEGPOZ", "KSIEGVAT", "KSIEGA"})
        storeUncounted(QString(R"(DELETE FROM firm."%1")").arg(table));
    storeUncounted(R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie") VALUES(77,'Dach'))");
    // Entries 1 and 2 lie on the first and the last day of the period and both count. Entry 5 lies
    // one day before it and entry 3 has no date, so they stay out. Entry 2 has no event and gets a
    // row of its own.
    storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","@IZdarzenie1") VALUES
                      (1,'2023-01-01',77),(2,'2024-12-31',NULL),(3,NULL,77),(4,'2024-05-05',77),(5,'2022-12-31',77))");
    // Position 8 has no column, and its 900 stays out of the sums.
    storeUncounted(R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Kolumna","Netto")
                      VALUES(1,1,6,100),(2,1,9,5),(3,1,6,50),(4,2,9,20.3),(5,3,6,1000),(6,4,6,-30.1),(7,5,6,7),
                            (8,4,NULL,900))");
    session().setDates({.date = {2024, 6, 30},
                        .periodBegin = {2023, 1, 1},
                        .periodEnd = {2024, 12, 31},
                        .periodKind = FromTo,
                        .year = 2024});
    PrintColumnsByContract(ColumnsBy::Event);
    // Dach has 100 + 50 - 30.10 = 119.90 in column 6 and 5 in column 9, together 124.90. The row
    // without an event holds 20.30. RAZEM adds both rows: 5 + 20.30 = 25.30, and 119.90 + 25.30 =
    // 145.20.
    EXPECT_TRUE(
        viewer.text().endsWith("20,30 20,30 1 Dach 119,90 119,90 5,00 124,90 3 RAZEM 119,90 119,90 25,30 145,20 4"))
        << viewer.text();
    PrintRemanentSummary(false);
    EXPECT_TRUE(viewer.text().contains("(7+8) 119,90")
                && viewer.text().endsWith(" 25,30 DOCHÓD (Przychód-Koszty) 94,60"))
        << viewer.text();
}

TEST_F(Summaries, BeginWithTheStockOfTheYearBefore)
{
    storeUncounted(R"(DELETE FROM firm."KSIEGPOZ")");
    storeUncounted(R"(DELETE FROM firm."KSIEGA")");
    // Kind 12 makes these entries stocktakings. The first is dated one day before the period, so
    // the search for the opening stock has to reach back beyond its beginning.
    storeUncounted(
        R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Rodzaj") VALUES(1,'2023-12-31',12),(2,'2024-12-31',12))");
    storeUncounted(
        R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Kolumna","Netto") VALUES(1,1,17,5000),(2,2,17,3000))");
    session().setDates({.date = {2024, 12, 31},
                        .periodBegin = {2024, 1, 1},
                        .periodEnd = {2024, 12, 31},
                        .periodKind = WholeYear,
                        .year = 2024});
    PrintRemanentSummary(false);
    // Without revenue or expenses only the change in stock counts: 3000 - 5000 = -2000. Were the
    // entry of 2023 passed over, the 5000 would be missing.
    EXPECT_TRUE(viewer.text().endsWith("DOCHÓD (Przychód-Koszty) -2 000,00")) << viewer.text();
}

/// Half of it is missing in what they would show.
TEST_F(Summaries, AskFirstWhileSomebodyCorrectsADocument)
{
    session().setDates({.date = {2024, 3, 31},
                        .periodBegin = {2024, 3, 1},
                        .periodEnd = {2024, 3, 31},
                        .periodKind = FromTo,
                        .year = 2024});
    storeUncounted(R"(DELETE FROM firm."KSIEGVAT" WHERE "@IKsiega"=1)");
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "Rodzaj"=12,"Termin rozlicz. vat"=NULL,"IsVat"=NULL WHERE "@I"=1)");
    database().exec("INSERT INTO firm.lidvar_halftyped(master,id,before) VALUES('KSIEGA',1,'')");
    database().exec(R"(UPDATE bin."FIRM" SET "Data rozp. działalności"='2020-01-01')");
    const QList<ListedFirm> firms = {{1, "Pierwsza", session().firm().folder, 0}};
    // Pairs each printout with the days on which it must ask. Most look at March alone. The
    // stocktakings reach back to an opening in the year before, the ledger to January, and the
    // share of taxed sales covers the year, so that 10 April counts too. The numbers of entries
    // never ask.
    const struct {
        const char *name;
        std::function<void()> print;
        std::string days; ///< of the documents that it asks about
    } printouts[]{
        {"revenue and expense", printRevenueExpenseSummary, "03-15 "},
        {"contracts", [] { printContractSummary({}); }, "03-15 "},
        {"contracts in detail", [] { printContractDetails({}); }, "03-15 "},
        {"contracts by column", [] { PrintColumnsByContract(ColumnsBy::Contract); }, "03-15 "},
        {"events by column", [] { PrintColumnsByContract(ColumnsBy::Event); }, "03-15 "},
        {"events of firms", [=] { printColumnsOfFirms(firms, ColumnsBy::Event); }, "03-15 "},
        {"turnover of firms", [=] { printTurnoverOfFirms(firms); }, "03-15 "},
        {"numbers of entries", [=] { printEntryCounts(firms); }, ""},
        {"stocktakings", [] { PrintRemanentSummary(false); }, "12-31 01-10 03-15 "}, // begin with an earlier one
        {"share of taxed sales", printTaxedShare, "01-10 03-15 04-10 "},
        {"the ledger", [] { PrintLedgerPages(Book::Ledger); }, "01-10 03-15 "}, // carries sums over
    };
    for (const auto &[name, print, days] : printouts) {
        std::string asked;
        for (const QDate day : {QDate(2023, 12, 31), QDate(2024, 1, 10), QDate(2024, 3, 15), QDate(2024, 4, 10)}) {
            storeUncounted(R"(UPDATE firm."KSIEGA" SET "Data wpisu"=?1 WHERE "@I"=1)", {day});
            // Not used by name: it answers for the user while it lives, so it has to be there
            // before print() runs.
            const DecliningUser user;
            // A declined question ends the printing with AbortError, so catching one shows that
            // the printout asked on this day.
            try {
                print();
            } catch (const AbortError &) {
                asked += day.toString("MM-dd ").toStdString();
            }
        }
        EXPECT_EQ(asked, days) << name;
    }
}

/// So that the first is there at once, however long the list is.
TEST_F(Summaries, OfRevenueAndExpenseFillASheetWithEachFile)
{
    printRevenueExpenseSummary();
    const std::vector<PrintoutPage> &pages = viewer.shown.back().documents().front().pages;
    EXPECT_GT(pages.size(), 3);
    Sheets sheets(viewer.shown.back());
    for (const PrintoutPage &page : pages)
        EXPECT_EQ(sheets.count(page), 1) << page.file;
}

/// What was read stands there with its sums, and the title tells how far it goes.
TEST_F(Summaries, BrokenOffPrintWhatWasRead)
{
    const ImpatientUser user;
    storeUncounted(R"(DELETE FROM firm."KSIEGPOZ")");
    storeUncounted(R"(DELETE FROM firm."KSIEGA")");
    // 2024 has 366 days, and each gets 100 entries. Their keys are day * 100 + i with i from 1 to
    // 100, so day 0 takes 1 to 100, day 1 takes 101 to 200, and none clash.
    for (int day = 0; day < 366; ++day)
        storeUncounted(QString(R"(WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<100)
                                  INSERT INTO firm."KSIEGA"("@I","Data wpisu") SELECT %1+i,'%2' FROM n)")
                           .arg(QString::number(day * 100), QDate(2024, 1, 1).addDays(day).toString(Qt::ISODate)));
    // One position of net 2 for each entry makes every day worth 100 * 2 = 200.
    storeUncounted(R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Kolumna","Netto")
                      SELECT "@I","@I",9,2 FROM firm."KSIEGA")");
    // The plus turns the lambda into a plain function pointer, so that both elements of the list
    // have the same type.
    for (const auto print : {printRevenueExpenseSummary, +[] { printContractDetails({}); }}) {
        print();
        const QString text = viewer.text();
        // The period in the title ends with the last day that was read. If that is 10 January,
        // both ends count, which makes 10 days and a sum of 2000. A day read only in part, or a
        // title running ahead of the rows, would break this match.
        const auto end = QRegularExpression("okres 01-01-2024 do ([0-9-]{10})").match(text);
        ASSERT_TRUE(end.hasMatch()) << qPrintable(text);
        const qint64 days = QDate(2024, 1, 1).daysTo(QDate::fromString(end.captured(1), "dd-MM-yyyy")) + 1;
        EXPECT_LT(days, 366);
        EXPECT_TRUE(text.contains(formatAmount(Currency(int(200 * days))))) << qPrintable(text.right(200));
    }
}
