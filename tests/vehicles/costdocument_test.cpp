#include "internal/ksdm.h"
#include "vehicles/costdocument.h"
#include "vehicles/fixture.h"
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

struct CostDocuments : VehicleTest {
    CostDocuments() { database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Ksiegowosc") VALUES(1,'Młyn',0))"); }

    void standOn(int month) { months.Locate("Miesiac", {month}); }
    int count() const { return database().value(R"(SELECT count(*) FROM firm."DOWWEW")").toInt(); }

    TKsDM &internal = dataModule<TKsDM>();
};

} // namespace

TEST_F(CostDocuments, HoldTheCostOfTheirMonth)
{
    trip("14.1.2014", 400);
    trip("11.2.2014", 500);
    invoice("20.1.2014", "500");
    standOn(1);
    ASSERT_TRUE(MayBookCosts(records));
    BookCosts(records);
    EXPECT_EQ(months["Nr Dowodu"].asString(), "1/2014");
    EXPECT_FALSE(MayBookCosts(records));
    standOn(2);
    const int document = BookCosts(records);
    standOn(3);
    EXPECT_FALSE(MayBookCosts(records)) << "it costs nothing";

    internal.tblDowWew.EnsureOpen();
    ASSERT_TRUE(internal.tblDowWew.Locate("@I", {document}));
    EXPECT_EQ(internal.tblDowWew["Data"].asDate(), day("28.2.2014"));
    EXPECT_EQ(internal.tblDowWew["Kwota"].asCurrency(), -165.68_zl);
    EXPECT_EQ(internal.tblDowWew["Zdarzenie2"].asString(), "za miesiąc Luty 2014");
    EXPECT_EQ(PositionsOfDocument(document), std::vector({InternalPosition{13, 165.68_zl}}));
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

TEST_F(CostDocuments, CloseTheirMonthUntilTheyAreDeleted)
{
    trip("14.1.2014", 400);
    invoice("20.1.2014", "500");
    standOn(1);
    BookCosts(records);
    EXPECT_THAT([&] { trip("31.1.2014", 5); }, ThrowsMessage<Error>(HasSubstr("31-01-2014 (włącznie) jest zamknięty")));
    trips.cancel();
    internal.tblDowWew.EnsureOpen();
    internal.tblDowWew.remove();
    EXPECT_TRUE(MayBookCosts(records)) << "shown at once";
    trip("31.1.2014", 5);
}

TEST_F(CostDocuments, AreMadeOnceWhoeverAsks)
{
    trip("14.1.2014", 400);
    invoice("20.1.2014", "500");
    standOn(1);
    database().exec(R"(UPDATE firm."KOSPRZEB" SET "@IDowodu"=99 WHERE "Miesiac"=1)"); // another computer
    EXPECT_THROW(BookCosts(records), Error);
    EXPECT_EQ(count(), 0);
}
