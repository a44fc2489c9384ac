#include "pit/annual.h"

#include "firms/dtmowners.h"
#include "pit/forecast.h"
#include "pit/owner_fixture.h"
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

class AnnualReturn : public OwnerYear {
protected:
    AnnualReturn()
    {
        setToday("15.1.2022");
        insert(R"("PITTYPE"("@I","@IOwner","Od","Pit5L") VALUES(1,1,'2020-01-01',1))");
        addFirm(1, Books::Ledger);
        addFirm(2, Books::Ledger, true);
        addShare(1, 100, "1.1.2021");
        addShare(2, 50, "1.1.2021", "30.6.2021");
        addShare(2, 25, "1.7.2021");
        book(1, "10.1.2021", {{7, "10000"}});
        book(1, "10.12.2021", {{7, "1000"}});
        book(2, "10.2.2021", {{7, "4000"}, {13, "1000"}});
        book(2, "10.8.2021", {{7, "2000"}});
    }
};

} // namespace

TEST_F(AnnualReturn, TellsAdvancesAndFirmsOfTheYear)
{
    TaxYear year(owner, TaxKind::Pit5L, 2021);
    year.gather();
    const Row december = year.rows().last();
    EXPECT_EQ(amounts(year, "Z_miesiac"), "1900.00 285.00 0.00 0.00 0.00 0.00 0.00 95.00 0.00 0.00 0.00 190.00");
    const Declaration first = annualDeclaration(december);
    EXPECT_EQ(first.options.advances, (Advances{2470, 190, 2470}));
    EXPECT_EQ(first.taxpayer.surname, "Żak");
    EXPECT_EQ(first.months[7]->advance, 95);
    ASSERT_EQ(first.businesses.size() + first.partnerships.size(), 2u);
    EXPECT_EQ(pitbPartnership(first.partnerships[0]).ownIncome, 2000) << "half of 3000, a quarter of 2000";

    // What the owner states is kept, until it is what the books say.
    keepStatedAdvances(year, december, {2280, 0, 2470});
    EXPECT_EQ(statedAdvances(year, december), (Advances{2280, 0, 2470}));
    exec(R"(UPDATE bin."PIT5" SET "Z_suma"="Z_suma"+5)");
    year.recalculate(12);
    EXPECT_EQ(statedAdvances(year, december), (Advances{2280, 0, 2475})) << "what was not stated follows the books";
}

TEST_F(AnnualReturn, ListsTheFirmsOfTheLumpSum)
{
    insert(R"("OWNERS"("@I","Nazwisko","Imię") VALUES(2,'Lis','Ewa'),(3,'Ćma','Jan'),(4,'Były','Piotr'))");
    addFirm(5, Books::LumpSum);
    addFirm(6, Books::LumpSum, true);
    addFirm(7, Books::RentalAtLumpSum);
    for (int firm = 5; firm <= 7; ++firm)
        addShare(firm, firm == 6 ? 40 : 100, "1.1.2021");
    insert(R"("PRZYCH"("@I","@IOwner","@IFirma") VALUES(97,2,6),(98,3,6),(99,4,6))");
    insert(R"("UDZIAL"("@I","@IPrzych","Od","Do","Udzial")
              VALUES(97,97,'2020-05-01',NULL,30),(98,98,'2021-12-31',NULL,30),(99,99,'2019-01-01','2020-12-31',30))");
    book(6, "10.5.2021", {{2, "1000"}});
    book(7, "10.5.2021", {{19, "10"}});
    TaxYear year(owner, TaxKind::Pit28, 2021);
    year.gather();
    const Pit28Sources sources = annualDeclaration(year.rows().last()).lumpSum;
    EXPECT_EQ(sources.businesses.size(), 1u) << "also one that earned nothing";
    ASSERT_EQ(sources.partnerships.size(), 1u);
    EXPECT_EQ(GetPit28BData(sources.partnerships[0]).ownRevenue, 400);
    QStringList partners;
    for (const Pit28Partner &partner : sources.partnerships[0].partners)
        partners << partner.surname;
    EXPECT_EQ(partners.join(' '), "Ćma Lis") << "not who left the year before";
    EXPECT_TRUE(sources.rental);
}

TEST_F(AnnualReturn, TheSimplifiedAdvanceIsTheCheaperOne)
{
    TaxYear(owner, TaxKind::Pit5L, 2021).gather();
    const FixedAdvance advance = fixedAdvanceFor(owner, 2021, 2023);
    EXPECT_EQ(advance.amount.toString(), "108.3333") << "a twelfth of 10 %, not of 19 %";
    EXPECT_FALSE(advance.linear);
    EXPECT_THAT([&] { fixedAdvanceFor(owner, 2019, 2023); }, ThrowsMessage<Error>(HasSubstr("za rok 2019")));

    DM().OwnerT.EnsureOpen();
    checkTaxPeriods(owner, 2023);
    setFixedAdvance(2023, advance);
    EXPECT_EQ(column("PITTYPE", "Do"), "2022-12-31 ");
    EXPECT_EQ(column("PITTYPE", "KwotaUpr"), " 108.3333");
    EXPECT_THAT([&] { checkTaxPeriods(owner, 2022); }, ThrowsMessage<Error>(HasSubstr("dotyczący roku 2022")));
}
