#include "vat/eusummaries.h"

#include "core/opendatabase.h"
#include "support/open_database.h"
#include <gtest/gtest.h>

namespace {

struct EuBooks : testing::Test {
    EuBooks()
    {
        contractor(1, 17, "DE 111");
        contractor(2, 17, "DE 111"); // the same firm, entered twice
        contractor(3, 8, "FR 222");
    }
    void contractor(int key, int country, const char *nip)
    {
        database().exec(R"(INSERT INTO firm."KONTRAH" ("@I","Skrot","Kraj","Nip") VALUES (?1,?4,?2,?3))",
                        {key, country, nip, QString::number(key)});
    }
    void enter(int kind, int contractor, QDate date, double net, int eu = 0)
    {
        const int key = ++entries;
        storeUncounted(
            QString(R"(INSERT INTO firm."KSIEGA" ("@I","Nr dowodu","Rodzaj","@IKontrah") VALUES (%1,%1,%2,%3))")
                .arg(key)
                .arg(kind)
                .arg(contractor));
        database().exec(R"(INSERT INTO firm."KSIEGVAT" ("@I","@IKsiega","Rodzaj","Data Vat","Netto","UE")
                           VALUES (next_key('firm','KSIEGVAT'),?1,1,?2,?3,?4))",
                        {key, date, net, eu});
    }
    static QString summaries(const DeclarationPeriod &period)
    {
        QStringList rows;
        for (const EuSummary &row : euSummariesOf(period))
            rows << QString("%1 %2 %3 %4")
                        .arg(QLatin1Char("DAS"[int(row.kind)]))
                        .arg(row.contractor.country.value_or(-1))
                        .arg(row.contractor.nip, row.net.value_or(0).toString(0));
        return rows.join(", ");
    }
    OpenDatabase open;
    int entries = 0;
};

} // namespace

TEST_F(EuBooks, AreSummedByVatNumberAndKind)
{
    enter(2, 1, {2013, 4, 1}, 100);
    enter(2, 2, {2013, 5, 31}, 20);
    enter(2, 3, {2013, 6, 30}, 7);
    enter(6, 1, {2013, 5, 1}, 5);
    enter(4, 3, {2013, 5, 2}, 3);
    enter(4, 3, {2013, 5, 2}, 900, 1); // outside the EU
    enter(1, 1, {2013, 5, 2}, 900); // a sale at home
    enter(2, 1, {2013, 7, 1}, 900); // the next quarter
    EXPECT_EQ(summaries({2013, 5, VatDeclaration::Quarterly}),
              "D 17 DE 111 120, D 8 FR 222 7, S 8 FR 222 3, A 17 DE 111 5");
    EXPECT_EQ(summaries({2013, 4}), "D 17 DE 111 20, S 8 FR 222 3, A 17 DE 111 5");
}

TEST_F(EuBooks, JoinANumberTypedInTwoWaysAndNameWhoHasNone)
{
    contractor(4, 17, "de111");
    contractor(5, 17, "1-11");
    contractor(6, 8, "111");
    contractor(7, 17, "");
    contractor(8, 17, "DE");
    for (int who : {1, 4, 5, 6, 7, 8})
        enter(2, who, {2013, 4, 1}, 10 + who);
    EXPECT_EQ(summaries({2013, 3}), "D 17  35, D 17 1-11 40, D 8 111 16");
    EXPECT_EQ(euContractorsWithoutNumber({2013, 3}), (QStringList{"7", "8"}));
}

/// Before 2010 services were not declared.
TEST_F(EuBooks, LeaveOutServicesBefore2010)
{
    enter(4, 3, {2009, 12, 31}, 3);
    enter(6, 3, {2009, 12, 31}, 4);
    EXPECT_EQ(summaries({2009, 11, VatDeclaration::Quarterly}), "A 8 FR 222 4");
}
