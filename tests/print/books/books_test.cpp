#include "base/errors.h"
#include "base/formats.h"
#include "data/dm.h"
#include "print/books/books.h"
#include "print/paper/sheets.h"
#include "support/books.h"
#include "support/impatient.h"
#include "support/open_database.h"
#include <QFile>
#include <gmock/gmock.h>

namespace {

class PrintedBooks : public testing::Test {
protected:
    PrintedBooks()
    {
        makeBooks(database(), {.documents = 900, .year = 2024});
        db.setFirm(1);
        database().exec(
            R"(UPDATE bin."FIRM" SET "Data rozp. działalności"=?, "W roku"=2024, "WMiesiacu"=1 WHERE "@I"=1)",
            {QDate(2020, 1, 1)});
    }
    static QString text(const PrintoutPage &page)
    {
        QFile file(page.written());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return plainText(QString::fromLatin1(file.readAll()));
    }

    OpenDatabase db;
    const BookPeriod june{{2024, 6, 1}, {2024, 6, 30}};
};

} // namespace

TEST_F(PrintedBooks, FillOneSheetWithEachPage)
{
    for (const Book book : {Book::Ledger, Book::Revenue, Book::SalesVat, Book::PurchaseVat, Book::PurchaseKinds,
                            Book::AllPurchaseRates, Book::GoodsPurchaseRates, Book::OtherSales, Book::ForeignSalesVat})
        for (const bool shortForm : {false, true}) {
            RegisterOptions options;
            options.shortForm = shortForm;
            const auto printout = makeBook(book, june, options);
            Sheets sheets(printout);
            for (const PrintoutDocument &document : printout.documents())
                EXPECT_EQ(sheets.count(document.pages.front()), 1) << int(book) << ' ' << document.number;
        }
}

TEST_F(PrintedBooks, FillOneSheetAlsoBetweenWideMargins)
{
    for (const Book book : {Book::Ledger, Book::Revenue, Book::SalesVat, Book::PurchaseVat})
        for (const int more : {15, 40, 80}) {
            const Printout usual = makeBook(book, june, {});
            PageSettings settings = usual.defaults;
            settings.topMargin += more / 3;
            settings.bottomMargin += more - more / 3;
            SavePrintSettings(usual.kind, settings);
            const auto printout = makeBook(book, june, {});
            ASSERT_EQ(printout.settings.bottomMargin, settings.bottomMargin);
            Sheets sheets(printout);
            for (const PrintoutDocument &document : printout.documents())
                EXPECT_EQ(sheets.count(document.pages.front()), 1)
                    << int(book) << ' ' << more << ' ' << document.number;
        }
}

TEST_F(PrintedBooks, CarryTheYearToAnyMonth)
{
    const auto sumOf = [](const char *sql, QDate from, QDate to) {
        return formatAmount(Currency::fromDouble(database().value(sql, {from, to}).toDouble()));
    };
    const char *sales = R"(SELECT sum(p."Netto") FROM firm."KSIEGPOZ" p JOIN firm."KSIEGA" k ON k."@I"=p."@IKsiega"
                           WHERE p."Kolumna"=6 AND k."Data wpisu" BETWEEN ? AND ?)";
    database().exec(R"(UPDATE firm."KSIEGA" SET "Paragon_fiskalny"=1 WHERE "@I"%3=0)"); // counts like any other
    const auto printout = makeBook(Book::Ledger, june, {});
    EXPECT_EQ(printout.documentName(-1), "Księga przychodów i rozchodów 2024-06 FIRMA 1") << "what its file is called";
    const QString last = text(printout.documents().back().pages.front());
    EXPECT_TRUE(last.contains("Podsumowanie miesi"));
    EXPECT_TRUE(last.contains(sumOf(sales, june.from, june.to))) << "the month";
    EXPECT_TRUE(last.contains(sumOf(sales, {2024, 1, 1}, june.to))) << "since January";
    EXPECT_TRUE(text(printout.documents().front().pages.front()).contains(sumOf(sales, {2024, 1, 1}, {2024, 5, 31})))
        << "carried from May";

    const auto register217 = makeBook(Book::PurchaseVat, june, {});
    EXPECT_TRUE(
        text(register217.documents().back().pages.front())
            .contains(sumOf(R"(SELECT sum("Vat") FROM firm."KSIEGVAT" WHERE "Rodzaj"=0 AND "Data Vat" BETWEEN ? AND ?)",
                            june.from, june.to)));
}

TEST_F(PrintedBooks, LookTheSameWhicheverMonthsArePrinted)
{
    const auto junePages = [](const Printout &printout) {
        QStringList pages;
        for (const PrintoutDocument &document : printout.documents())
            if (document.title == "Czerwiec 2024")
                pages << text(document.pages.front());
        return pages;
    };
    for (const Book book : {Book::Ledger, Book::Revenue, Book::SalesVat}) {
        const Printout month = makeBook(book, june, {});
        EXPECT_GT(month.documents().size(), 1) << int(book);
        EXPECT_EQ(junePages(month), junePages(makeBook(book, {{2024, 1, 1}, {2024, 12, 31}, true}, {}))) << int(book);
    }
}

TEST_F(PrintedBooks, BeginWithTheirFirstEntryAlsoWhenItComesLater)
{
    database().exec(R"(UPDATE bin."FIRM" SET "Data rozp. działalności"=?1, "WMiesiacu"=3 WHERE "@I"=1)",
                    {QDate(2024, 3, 1)});
    database().exec(R"(UPDATE firm."KSIEGA" SET "Lp"=NULL WHERE "Data wpisu"<?1)", {QDate(2024, 3, 1)});
    EXPECT_THROW(makeBook(Book::Ledger, {{2024, 1, 1}, {2024, 1, 31}}, {}), Error);
    EXPECT_EQ(makeBook(Book::Ledger, {{2024, 1, 1}, {2024, 3, 31}}, {}).documents().front().title, "Marzec 2024");
}

TEST_F(PrintedBooks, HaveTheMonthsThatWereReadWhenTheyAreBrokenOff)
{
    storeUncounted(R"(WITH RECURSIVE n(i) AS (SELECT 10000 UNION ALL SELECT i+1 FROM n WHERE i<30000)
                      INSERT INTO firm."KSIEGA"("@I","Data wpisu") SELECT i,'2024-12-31' FROM n)");
    const ImpatientUser user;
    const QDate end(2024, 12, 31);
    const Printout year = makeBook(Book::Ledger, {{2024, 1, 1}, end, true}, {});
    EXPECT_GT(year.documents().size(), 1u);
    EXPECT_EQ(year.documents().back().title, "Styczeń 2024");
    EXPECT_THROW(makeBook(Book::Ledger, {{2024, 12, 1}, end}, {}), AbortError) << "no page of it was written";
}

/// They are written when somebody turns to them: by then another firm may be at work.
TEST_F(PrintedBooks, BelongToTheFirmThatTheyWereReadFrom)
{
    const Printout printout = makeBook(Book::SalesVat, june, {});
    const PrintoutPage &last = printout.documents().back().pages.front();
    EXPECT_FALSE(QFile::exists(last.file));
    db.setFirm(2);
    EXPECT_TRUE(text(last).contains("FIRMA 1"));
}

TEST_F(PrintedBooks, SumWhatOneDeclarationHolds)
{
    for (const auto &[quarterlySince, byQuarter] : {std::pair{QDate(2024, 4, 1), true}, {QDate(2024, 6, 1), false}}) {
        database().exec(R"(DELETE FROM bin."VATTYPE")");
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","Do","EnableVat","Vat7K")
                           VALUES(1,1,'2020-01-01',?1,1,0),(2,1,?2,NULL,1,1))",
                        {quarterlySince.addDays(-1), quarterlySince});
        const Printout printout = makeBook(Book::SalesVat, june, {});
        EXPECT_EQ(text(printout.documents().back().pages.front()).contains("tku kwarta"), byQuarter)
            << quarterlySince.toString();
    }
}

TEST_F(PrintedBooks, NameContractorsWhoseFullNameIsMissing)
{
    database().exec(R"(UPDATE firm."KONTRAH" SET "Skrot"='Hurt Bis', "Dane"=CASE "@I"%2 WHEN 0 THEN '' END)");
    for (const Book book : {Book::Ledger, Book::PurchaseVat}) {
        const auto entries = readBook(book, june.from, june.to);
        ASSERT_FALSE(entries.empty());
        for (const BookEntry &entry : entries)
            EXPECT_EQ(entry.contractor, "Hurt Bis") << int(book) << ' ' << entry.id;
    }
}

TEST_F(PrintedBooks, SumTheSameByDaysAsEntryByEntry)
{
    database().exec(R"(UPDATE firm."KSIEGPOZ" SET "Kolumna"="@I"%20)");
    for (const auto &[book, summary] :
         {std::pair{Book::Ledger, Book::LedgerSummary}, {Book::Revenue, Book::RevenueSummary}}) {
        std::map<QDate, BookSums> byEntries, byDays;
        for (const BookEntry &entry : readBook(book, {2024, 1, 1}, june.to))
            byEntries[entry.date] += entry.sums;
        for (const BookEntry &day : readBook(summary, {2024, 1, 1}, june.to))
            byDays[day.date] += day.sums;
        EXPECT_FALSE(byEntries.empty());
        EXPECT_EQ(byDays, byEntries) << int(book);
    }
}

TEST_F(PrintedBooks, SplitPurchasesBetweenGoodsAndOthersToTheGrosz)
{
    const auto total = [&](Book book) {
        BookSums sums;
        for (const BookEntry &entry : readBook(book, {2024, 1, 1}, {2024, 12, 31}))
            sums += entry.sums;
        return sums;
    };
    database().exec(R"(UPDATE firm."KSIEGPOZ" SET "Kolumna"=13 WHERE "Kolumna"=9 AND "@I"%3=0)");
    const auto areSplit = [&] {
        EXPECT_FALSE(total(Book::OtherPurchaseRates).isZero());
        EXPECT_EQ(total(Book::GoodsPurchaseRates) + total(Book::OtherPurchaseRates), total(Book::AllPurchaseRates));
    };
    areSplit();
    // Positions of acquisitions from the EU without a mark are those that the register marks with "-".
    database().exec(R"(UPDATE firm."KSIEGA" SET "Rodzaj"=6 WHERE "Rodzaj"=5)");
    database().exec(R"(UPDATE firm."KSIEGPOZ" SET "UE"=NULL)");
    database().exec(R"(UPDATE firm."KSIEGVAT" SET "UE"=1)");
    areSplit();
}
