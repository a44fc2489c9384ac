#include "pit/statements.h"

#include "pit/forecast.h"
#include "pit/owner_fixture.h"
#include <gmock/gmock.h>

TEST_F(OwnerYear, StatementsTellWhereTheIncomeCameFrom)
{
    addFirm(1, Books::Ledger);
    addFirm(2, Books::Ledger, true);
    addShare(1, 100, "1.1.2021");
    addShare(2, 50, "1.1.2021");
    book(1, "10.1.2021", {{7, "10000"}, {13, "12000"}});
    book(2, "31.1.2021", {{7, "2000"}});
    book(2, "1.2.2021", {{7, "800"}});
    TaxYear year(owner, TaxKind::Pit5, 2021);
    year.gather();
    exec(R"(UPDATE bin."PIT5" SET "L0_zdrowotne"=100,"Podatek_zagr"=("Miesiac"+1)*7)");

    const Declaration february = advanceDeclaration(TaxYear(owner, TaxKind::Pit5, 2021).rows()[1]);
    ASSERT_EQ(february.businesses.size(), 2u);
    EXPECT_EQ(february.businesses[0].periods[0].loss, 2000);
    EXPECT_EQ(february.businesses[1].periods[0].income, 1400);
    EXPECT_EQ(february.businesses[1].periods[0].share, 50);
    EXPECT_TRUE(february.rentals.empty());
    EXPECT_EQ(february.rowBefore["Podatek_zagr"].asCurrency(), 7);
    EXPECT_EQ(february.taxDue.healthInsurance, 200);
}

TEST_F(OwnerYear, TheForecastTakesTheLastMonthWithIncome)
{
    insert(R"("OWNERS"("@I","Nazwisko","Imię") VALUES(2,'Ćma','Ewa'),(3,'Nowy','Adam'))");
    const auto settle = [](int owner, int year, int month, int income, int loss = 0, bool closed = true) {
        insert(QString(R"("PIT5"("@I","@IOwner","Rok","Miesiac","R_dochod","R_strata","Closed")
                          VALUES((SELECT count(*)+1 FROM bin."PIT5"),%1,%2,%3,%4,%5,%6))")
                   .arg(owner)
                   .arg(year)
                   .arg(month)
                   .arg(income)
                   .arg(loss)
                   .arg(closed));
    };
    settle(1, 2019, 5, 400);
    settle(1, 2019, 11, 1000);
    settle(1, 2020, 5, 600);
    settle(1, 2020, 6, 0);
    settle(1, 2020, 7, 900, 0, false);
    settle(2, 2020, 11, 0, 50);

    ForecastYears years{.base = 2019, .forecast = 2021};
    const auto owners = incomeForForecast(years, false);
    ASSERT_EQ(owners.size(), 2u) << "who settled nothing has no line";
    EXPECT_EQ(owners[0].name, "Ćma Ewa");
    EXPECT_EQ(owners[0].last, -50);
    EXPECT_EQ(owners[1].base, 1000);
    EXPECT_EQ(owners[1].last, 600);
    EXPECT_EQ(owners[1].months, 6);
    EXPECT_EQ(owners[1].before, 400);
    EXPECT_EQ(owners[1].wholeBefore, 1000);
    EXPECT_EQ(years.forecastScale.procent1, 10);
    EXPECT_TRUE(incomeForForecast(years, true).empty());
}
