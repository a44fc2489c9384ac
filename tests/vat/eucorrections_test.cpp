#include "vat/eucorrections.h"

#include "support/booksfixture.h"

TEST_F(BooksTest, CorrectionsOfVatUeAreKeptForTheirPeriod)
{
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Kraj","Nip") VALUES(8,'BERLIN',?1,'DE123'))", {4});
    const QList<KnownEuContractor> known = euContractors();
    ASSERT_EQ(known.size(), 1);
    const EuCorrection delivery{EuTransaction::Delivery, known[0].contractor, {2, "CZ9"}, 100, 150, true};
    const EuCorrection service{.kind = EuTransaction::Service, .after = 7};
    storeEuCorrections(2012, 5, {service, delivery});
    storeEuCorrections(2012, 8, {service});
    storeEuCorrections(2012, 5, {service, delivery}); // once more

    const QList<EuCorrection> stored = storedEuCorrections(2012, 5);
    ASSERT_EQ(stored.size(), 2);
    EXPECT_EQ(stored[0].contractor->nip, "DE123");
    EXPECT_EQ(stored[0].contractorBefore.country, 2);
    EXPECT_EQ(stored[0].before, Currency(100));
    EXPECT_EQ(stored[0].after, 150);
    EXPECT_TRUE(stored[0].triangular);
    EXPECT_FALSE(stored[1].contractor);
    EXPECT_FALSE(stored[1].before);
    EXPECT_EQ(storedEuCorrections(2012, 8).size(), 1);

    storeUncounted(R"(UPDATE firm."KONTRAH" SET "Kraj"=NULL WHERE "@I"=8)");
    storeEuCorrections(2012, 5, stored); // as the window does, before it tells of the missing country
    ASSERT_TRUE(storedEuCorrections(2012, 5)[0].contractor) << "his card still says who he is";
    EXPECT_EQ(storedEuCorrections(2012, 5)[0].contractor->nip, "DE123");
}
