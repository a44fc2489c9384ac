#include "support/booksfixture.h"
#include "vat/leftstock.h"
#include <gmock/gmock.h>

TEST_F(BooksTest, GoodsThatAreLeftWhenVatEndsAreTold)
{
    database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","Do","EnableVat")
                       VALUES(1,1,'2014-01-01','2014-10-31',1),(2,1,'2014-11-01',NULL,0))");
    const auto told = [](int month, Currency typed = {}) {
        Vat7Row closing{.period = {2014, month}};
        closing.figures.Vs_spis = typed;
        return doubtAboutLeftStock(closing).toStdString();
    };
    EXPECT_EQ(told(9), "") << "nobody took stock";
    storeUncounted(
        R"(INSERT INTO firm."KSIEGA"("@I","Rodzaj","Data wpisu") VALUES(1,12,'2014-09-30'),(2,12,'2014-10-31'))");
    storeUncounted(
        R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Kolumna","Netto") VALUES(1,1,17,700),(2,2,17,9000))");
    EXPECT_THAT(told(9),
                testing::HasSubstr("Od 01-11-2014 firma nie jest już płatnikiem VAT, a według remanentu z "
                                   "31-10-2014 zostały jej towary za 9 000,00 zł."));
    EXPECT_EQ(told(9, 2070), "");
    EXPECT_EQ(told(8), "");
    storeUncounted(R"(UPDATE firm."KSIEGPOZ" SET "Netto"=0)");
    EXPECT_EQ(told(9), "") << "all is sold";
}
