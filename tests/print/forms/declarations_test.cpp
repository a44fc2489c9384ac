/*
 * Follows a tax declaration from the database to its printout. The fixture stores a firm with its
 * tax office, owner and VAT declaration; print() opens the table anew and gathers a Declaration
 * from it, and PrintDeclaration writes the form. Because print() reads the database each time, a
 * test can change rows between two calls and compare. Messages to the user collect in user until
 * take() fetches them.
 */
#include "print/forms/declarations.h"

#include "base/errors.h"
#include "engine/table.h"
#include "print/forms/vat/vatsource.h"
#include "sample.h"
#include "support/formreading.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include <algorithm>

namespace {

/// Firm 1 of the tax office 7, owned by Jan Kowalski, and its declaration for the second quarter of 2014.
struct VatSource : testing::Test {
    VatSource()
    {
        database().exec(R"(INSERT INTO bin."URZSKARB" ("@I","Nazwa","Nazwa 1","Nazwa 2","Kod")
                           VALUES (7,'Wola','Urząd Skarbowy','Warszawa-Wola','1449'))");
        storeUncounted(R"(INSERT INTO bin."FIRM" ("@I","Nazwa","RodzajPodatnika","@IUrzad") VALUES (1,'ŻABA',0,7))");
        database().exec(R"(INSERT INTO bin."OWNERS" ("@I","Nazwisko","Imię","NIP") VALUES (5,'Kowalski','Jan','525'))");
        storeUncounted(R"(INSERT INTO bin."PRZYCH" ("@I","@IOwner","@IFirma") VALUES (1,5,1))");
        // Months count from 0, so 5 is June, and with "@VAT7K" set the declaration covers April to
        // June. The printout's name therefore says 2014-06.
        database().exec(R"(INSERT INTO firm."VAT7" ("@I","Rok","Miesiac","@VAT7K","S_22") VALUES (1,2014,5,1,1234.5))");
    }
    // Adds one correction to the sale with this number. The sale itself is stored only on the
    // first call, so calling again with the same number gives it a second correction. The net is
    // negative, as a correction takes the sale back.
    void sell(int number, QDate corrected, double net)
    {
        if (database().value(R"(SELECT 1 FROM firm."KSIEGA" WHERE "@I"=?1)", {number}).isNull())
            database().exec(R"(INSERT INTO firm."KSIEGA" ("@I","Nr dowodu","Rodzaj") VALUES (?1,?2,1))",
                            {number, QString::number(number)});
        database().exec(R"(INSERT INTO firm."KSIEGVAT" ("@I","@IKsiega","Rodzaj","Data Vat","Netto","Vat","Debt")
                           VALUES (next_key('firm','KSIEGVAT'),?1,1,?2,?3,?4,1))",
                        {number, corrected, net, net * 0.23});
    }
    Declaration print(int code = 220) const
    {
        Table declarations(database(), "VAT7");
        declarations.open();
        return vatPrintOf(declarations, code, true);
    }
    OpenDatabase open;
    ScriptedMessages user;
};

} // namespace

TEST(PrintDeclaration, ChoosesTheForm)
{
    // The title's first word names the form and its edition, so it shows which one was chosen for
    // the code and the data.
    const auto title = [](int code, const Declaration &data) {
        Printout printout(code);
        PrintDeclaration(printout, data, -1);
        EXPECT_TRUE(printout.firstFile().endsWith("00011.htm")) << printout.firstFile();
        return printout.documents()[0].pages[0].title.section(' ', 0, 0);
    };
    EXPECT_EQ(title(219, samplePrint(219, sampleVatRow(2013, 2))), "VAT-7(13)");
    EXPECT_EQ(title(220, {}), "VAT-7K(8)");
    EXPECT_EQ(title(258, {}), "VAT-12(2)");
    EXPECT_EQ(title(253, samplePitPrint(2013)), "PIT-36L(9)");
    EXPECT_EQ(title(257, {}), "PIT/B(13)");
}

TEST_F(VatSource, NamesTheTaxpayer)
{
    const Declaration filled = print();
    EXPECT_EQ(filled.taxpayer.surname, "Kowalski");
    EXPECT_EQ(filled.taxpayer.taxOffice, "Wola");
    EXPECT_EQ(filled.taxpayer.taxOfficeCode, "1449");
    EXPECT_EQ(filled.row["S_22"].asCurrency(), 1234.5_zl);
    EXPECT_EQ(filled.row["S_razem"].asCurrency(), 1234.5_zl) << "no column keeps the total";
    EXPECT_TRUE(filled.options.correction);
    Printout printout(220);
    PrintDeclaration(printout, filled);
    EXPECT_EQ(printout.documentName(0), "VAT-7K 2014-06 ŻABA") << "what its file is called";
    // The owner was stored without a PESEL. That brings a warning, but the form is still printed.
    EXPECT_EQ(user.take(), "W Nieokreślony PESEL właściciela.");

    database().exec(R"(UPDATE bin."FIRM" SET "@USFullName"=1)");
    EXPECT_EQ(print().taxpayer.taxOffice, "Urząd Skarbowy Warszawa-Wola");
    EXPECT_EQ(user.take(), "");
    // A missing tax office leaves the name empty and warns, whereas a missing owner, below, stops
    // the work with an Error.
    storeUncounted(R"(UPDATE bin."FIRM" SET "@IUrzad"=NULL)");
    EXPECT_EQ(print().taxpayer.taxOffice, "");
    EXPECT_EQ(user.take(), "W Nieokreślony urząd skarbowy");

    storeUncounted(R"(DELETE FROM bin."OWNERS")");
    EXPECT_THROW(print(), Error);
    database().exec(R"(UPDATE bin."FIRM" SET "RodzajPodatnika"=1)"); // a partnership needs none
    EXPECT_EQ(print().taxpayer.shortName, "ŻABA");
}

/// Eight unpaid sales fit on a notice. Several corrections of a sale are one.
TEST_F(VatSource, CountsTheNoticesOfUnpaidSales)
{
    EXPECT_EQ(print().VatZdPageCount(), 0);
    for (int number = 1; number <= 8; ++number)
        sell(number, {2014, 4, 1}, -100);
    // Sale 8 gets a second correction on the last day of the quarter and stays one sale, while
    // sale 9 falls one day after it. That leaves eight sales and one notice; sale 10 is the ninth
    // and needs a second one.
    sell(8, {2014, 6, 30}, -50);
    sell(9, {2014, 7, 1}, -100); // the next quarter
    EXPECT_EQ(print().VatZdPageCount(), 1);
    sell(10, {2014, 6, 30}, -100);
    EXPECT_EQ(print().VatZdPageCount(), 2);
    const std::vector<UnpaidSale> sales = print().unpaidSales;
    const UnpaidSale sale = *std::ranges::find(sales, "8", &UnpaidSale::number);
    // The two corrections of -100 and -50 are added and their sign is turned, which gives 150 net
    // and 150 * 0.23 = 34.50 VAT.
    EXPECT_EQ(sale.net, 150_zl) << sale.number;
    EXPECT_EQ(sale.vat, 34.5_zl);
    EXPECT_EQ(sale.buyer, "");
    database().exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Dane") VALUES(7,'WĄŻ','Wąż, Łódź'))"); // typed later
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "@IKontrah"=7)");
    // The notice takes the buyer's full "Dane", not the short "Skrot".
    EXPECT_EQ(print().unpaidSales.front().buyer, "Wąż, Łódź");
    database().exec(R"(UPDATE firm."VAT7" SET "@VAT7K"=0)"); // June alone
    // Only sales 8 and 10 have a correction in June, so one notice is enough.
    EXPECT_EQ(print(219).VatZdPageCount(), 1);
}
