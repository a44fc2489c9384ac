/*
 * Checks how VAT-UE and VAT-UEK declarations are put together from the database, before any
 * printing. The fixture stores a firm, one contractor, three deliveries and a VAT-7 for April;
 * make opens the VAT7 table and has vatUeOf build the declaration for a quarter or a chosen month.
 * The tests change the stored rows between calls and compare the sums, the signer and the
 * messages.
 */
#include "print/forms/vat/vatuesource.h"

#include "base/errors.h"
#include "engine/table.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"

namespace {

/// A partnership that files VAT-7 for April 2013, with a delivery in each month of the quarter.
struct VatUeSource : testing::Test {
    VatUeSource()
    {
        database().exec(R"(INSERT INTO bin."URZSKARB" ("@I","Nazwa","Kod") VALUES (7,'Wola','1449'))");
        storeUncounted(R"(INSERT INTO bin."FIRM" ("@I","Nazwa","RodzajPodatnika","@IUrzad") VALUES (1,'ŻABA',1,7))");
        database().exec(R"(INSERT INTO firm."KONTRAH" ("@I","Skrot","Kraj","Nip") VALUES (1,'DE',17,'DE 111'))");
        // The net amounts are 400, 500 and 600, so the quarter comes to 1500 and a sum shows which
        // months went in.
        for (int month = 4; month <= 6; ++month) {
            storeUncounted(
                QString(R"(INSERT INTO firm."KSIEGA" ("@I","Nr dowodu","Rodzaj","@IKontrah") VALUES (%1,%1,2,1))")
                    .arg(month));
            database().exec(R"(INSERT INTO firm."KSIEGVAT" ("@I","@IKsiega","Rodzaj","Data Vat","Netto","UE")
                               VALUES (next_key('firm','KSIEGVAT'),?1,1,?2,?3,0))",
                            {month, QDate(2013, month, 10), month * 100});
        }
        // June has no declaration at first, so the quarter lacks the one that should sign it.
        addVat7(4, "Anna");
    }
    // The month is given from 1 and stored from 0, as the VAT7 table keeps it.
    static void addVat7(int month, const char *name)
    {
        database().exec(R"(INSERT INTO firm."VAT7" ("@I","Rok","Miesiac","Imie") VALUES (?1,2013,?1-1,?2))",
                        {month, name});
    }
    static Declaration make(std::optional<int> month = {})
    {
        // The table is opened anew on each call, so a declaration added since the last one is
        // seen. No month means the whole quarter.
        Table declarations(database(), "VAT7");
        declarations.open();
        return vatUeOf(declarations, month);
    }
    // Members are built before the body of the constructor runs, so the database is open when the
    // rows are inserted.
    OpenDatabase open;
    ScriptedMessages user;
};

} // namespace

TEST_F(VatUeSource, CoversTheQuarterAndIsSignedAsItsLastMonth)
{
    const Declaration without = make();
    // All three deliveries belong to one contractor and are summed into one entry. April's signer
    // is taken with a warning until June's declaration exists.
    EXPECT_EQ(without.eu.summaries.value(0).net, 1500_zl);
    EXPECT_EQ(without.row["Imie"].asString(), "Anna");
    EXPECT_EQ(user.take(), "W Brak ostatniego miesiąca kwartału.");
    addVat7(6, "Ewa");
    EXPECT_EQ(make().row["Imie"].asString(), "Ewa");
    EXPECT_EQ(user.take(), "");
}

TEST_F(VatUeSource, ACorrectionNamesItsContractorsByNumber)
{
    Table declarations(database(), "VAT7");
    declarations.open();
    const auto check = [&](const char *number) {
        // The new contractor gets the number under test. \"DE\" is a country prefix with nothing
        // after it, so it must be refused, and the message names the new amount, 7 zł.
        const EuCorrection correction{EuTransaction::Delivery, EuContractor{17, number}, {17, "DE 1"}, 5_zl, 7_zl};
        try {
            checkEuNumbers(vatUekOf(declarations, {correction}, "1/2013"));
        } catch (const Error &error) {
            return error.message;
        }
        return QString();
    };
    EXPECT_EQ(check("DE 2"), "");
    EXPECT_EQ(check("DE"), "Brak numeru VAT UE kontrahenta: korekta kwoty 7,00 zł, kraj DE");
}

TEST_F(VatUeSource, CoversTheMonthThatWasChosen)
{
    database().exec(R"(UPDATE bin."FIRM" SET "UEMiesieczny"=1)");
    // The month counts from 1 here, so 5 is May with its 500. No VAT-7 is stored for May, so
    // April's signer is used, this time without a warning.
    const Declaration may = make(5);
    EXPECT_EQ(may.eu.month, 5);
    EXPECT_EQ(may.eu.summaries.value(0).net, 500_zl);
    EXPECT_EQ(may.row["Imie"].asString(), "Anna");
    EXPECT_EQ(user.take(), "");
    EXPECT_THROW(make(), Error) << "no month was chosen";
    // Monthly filing now begins in July 2013, after the quarter from April to June, so a call
    // without a month is valid again and warns of the missing June.
    database().exec(R"(UPDATE bin."FIRM" SET "UEMiesiecznyOd"='2013-07-01')");
    EXPECT_EQ(make().eu.month, std::nullopt) << "that quarter was declared as a whole";
    EXPECT_EQ(user.take(), "W Brak ostatniego miesiąca kwartału.");
}

TEST_F(VatUeSource, HasNoQuartersSince2017)
{
    database().exec(R"(UPDATE firm."VAT7" SET "Rok"=2020)");
    // Keeps the text from the fifth character on, so 2013-05-10 becomes 2020-05-10 and the
    // deliveries stay in their months.
    database().exec(R"(UPDATE firm."KSIEGVAT" SET "Data Vat"='2020'||substr("Data Vat",5))");
    EXPECT_EQ(make(5).eu.summaries.value(0).net, 500_zl) << "whatever the firm's card says";
    EXPECT_EQ(user.take(), "");
}
