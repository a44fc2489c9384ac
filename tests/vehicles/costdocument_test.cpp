#include "internal/ksdm.h"
#include "vehicles/costdocument.h"
#include "vehicles/fixture.h"
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

struct CostDocuments : VehicleTest {
    CostDocuments() { database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Ksiegowosc") VALUES(1,'Młyn',0))"); }

    void standOn(int month, int year = 2014) { months.Locate("Rok;Miesiac", {year, month}); }
    /// Books a month; answers the document's number, total and position.
    QString book(int month, int year = 2014)
    {
        standOn(month, year);
        if (!mayBookCosts(records))
            return "-";
        const int document = bookCosts(records);
        const InternalPosition position = positionsOfDocument(document).at(0);
        return months["Nr Dowodu"].asString() + ' '
            + Currency::fromDouble(
                  database().value(R"(SELECT "Kwota" FROM firm."DOWWEW" WHERE "@I"=?1)", {document}).toDouble())
                  .toString()
            + QString(" %1: ").arg(position.column) + position.amount.toString();
    }
    int count() const { return database().value(R"(SELECT count(*) FROM firm."DOWWEW")").toInt(); }

    TKsDM &internal = dataModule<TKsDM>();
};

} // namespace

TEST_F(CostDocuments, HoldTheCostOfTheirMonth)
{
    trip("14.1.2014", 400);
    trip("11.2.2014", 500);
    invoice("20.1.2014", "500");
    standOn(2);
    EXPECT_EQ(monthsLeftBehind(records), QStringList("Styczeń")) << "its cost would be lost";
    standOn(1);
    ASSERT_TRUE(mayBookCosts(records));
    bookCosts(records);
    EXPECT_EQ(months["Nr Dowodu"].asString(), "1/2014");
    EXPECT_FALSE(mayBookCosts(records));
    standOn(2);
    EXPECT_EQ(monthsLeftBehind(records), QStringList());
    const int document = bookCosts(records);
    standOn(3);
    EXPECT_FALSE(mayBookCosts(records)) << "it costs nothing";

    internal.tblDowWew.EnsureOpen();
    ASSERT_TRUE(internal.tblDowWew.Locate("@I", {document}));
    EXPECT_EQ(internal.tblDowWew["Data"].asDate(), day("28.2.2014"));
    EXPECT_EQ(internal.tblDowWew["Kwota"].asCurrency(), -165.68_zl);
    EXPECT_EQ(internal.tblDowWew["Zdarzenie2"].asString(), "za miesiąc Luty 2014");
    EXPECT_EQ(positionsOfDocument(document), std::vector({InternalPosition{13, 165.68_zl}}));
    EXPECT_EQ(internal.tblDowWew["Tresc"].asString().replace(u'\r', u'\n'),
              R"(Numer rejestracyjny: WX 12345
              Marka: Skoda
   Użytkowany przez: Jan Jeż


              -------------------------------------------------------------------------
              |       Przejazdy       |        Faktury        |        Koszty         |
              |-----------------------|-----------------------|-----------------------|
              |Miesięcznie|Narastająco|Miesięcznie|Narastająco|Miesięcznie|Narastająco|
              |-----------|-----------|-----------|-----------|-----------|-----------|
    Styczeń 14|     334,32|     334,32|     500,00|     500,00|     334,32|     334,32|
       Luty 14|     417,90|     752,22|           |     500,00|     165,68|     500,00|
              -------------------------------------------------------------------------)");
}

TEST_F(CostDocuments, TakeBackWhatACorrectingInvoiceDoes)
{
    trip("8.1.2014", 1000);
    invoice("9.1.2014", "600");
    invoice("12.2.2014", "-150");
    trip("30.1.2014", 10);
    EXPECT_EQ(book(1), "1/2014 -600.00 13: 600.00");
    EXPECT_EQ(book(2), "2/2014 150.00 13: -150.00");
}

TEST_F(CostDocuments, BeginAnewWithEachYear)
{
    database().exec(R"(UPDATE bin."FIRM" SET "Ksiegowosc"=1)"); // a lump sum has another column
    trip("31.12.2014", 200);
    invoice("10.12.2014", "900");
    trip("2.1.2015", 300);
    EXPECT_EQ(book(12), "1/2014 -167.16 16: 167.16");
    EXPECT_EQ(book(1, 2015), "-") << "what December's invoices left over is lost";
    invoice("5.2.2015", "100");
    EXPECT_EQ(book(2, 2015), "1/2015 -100.00 16: 100.00");
    EXPECT_EQ(book(1, 2015), "-");
}

TEST_F(CostDocuments, CloseTheirMonthUntilTheyAreDeleted)
{
    trip("14.1.2014", 400);
    invoice("20.1.2014", "500");
    standOn(1);
    bookCosts(records);
    EXPECT_THAT([&] { trip("31.1.2014", 5); }, ThrowsMessage<Error>(HasSubstr("31-01-2014 (włącznie) jest zamknięty")));
    trips.cancel();
    internal.tblDowWew.EnsureOpen();
    internal.tblDowWew.remove();
    EXPECT_TRUE(mayBookCosts(records)) << "shown at once";
    trip("31.1.2014", 5);
}

/// The documents behind it close the month, whose cost would be lost.
TEST_F(CostDocuments, WhoDeletesOneBeforeLaterOnesIsAsked)
{
    trip("14.1.2014", 400);
    trip("11.2.2014", 500);
    invoice("20.1.2014", "700");
    book(1);
    book(2);
    internal.tblDowWew.BeforeDeleteConfirmation = false;
    internal.tblDowWew.EnsureOpen();
    internal.tblDowWew.Locate("Nr dowodu", {"1/2014"});
    user.answer(Answer::No);
    EXPECT_THROW(internal.tblDowWew.remove(), AbortError);
    EXPECT_TRUE(user.take().contains("za późniejsze miesiące (luty). Dopóki ich nie usuniesz, kosztów za styczeń nie"));
    internal.tblDowWew.Locate("Nr dowodu", {"2/2014"});
    internal.tblDowWew.remove();
    internal.tblDowWew.remove();
    EXPECT_EQ(user.take(), "") << "the last one first";
}

TEST_F(CostDocuments, AreMadeOnceWhoeverAsks)
{
    trip("14.1.2014", 400);
    invoice("20.1.2014", "500");
    standOn(1);
    database().exec(R"(UPDATE firm."KOSPRZEB" SET "@IDowodu"=99 WHERE "Miesiac"=1)"); // another computer
    EXPECT_THROW(bookCosts(records), Error);
    EXPECT_EQ(count(), 0);
}
