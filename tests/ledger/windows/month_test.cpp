// A month of a firm, typed as its bookkeeper does and compared with figures reckoned by hand.

#include "ledger/windows/ledgerwindow.h"

namespace {

struct Month : LedgerWindow {
    Month()
    {
        addEuro();
        storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(3,2,'2014-03-07',4.2))");
        storeUncounted(
            R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","UE") VALUES(8,'MÜLLER',14,2,1))");
    }

    /// The head of a document of March 2014, up to its positions.
    void head(const char *kind, const char *number, const char *contractor, const char *day, const char *total)
    {
        begin(kind);
        const QString date = QString(day) + "-03-2014";
        fill({number, contractor, "", ""});
        goTo("Data wpisu");
        type(date);
        press(Qt::Key_Return);
        goTo("Kwota brutto");
        fill({total});
    }
    void tick(const char *mark) { static_cast<QAbstractButton *>(window.Pozycja->findChild<QWidget *>(mark))->click(); }
    void post()
    {
        EXPECT_TRUE(window.OKBtn->hasFocus()) << "the whole amount is booked";
        picture(window, "ledger-month-" + entries["Nr dowodu"].asString().replace('/', '-'));
        press(Qt::Key_PageDown, Qt::AltModifier);
        EXPECT_FALSE(entries.isEditing());
    }
    std::string entry(const char *number) const
    {
        return stored(QString(R"(SELECT "Lp","Przychod","Rozchod","VatToPay","Do zaplaty" FROM firm."KSIEGA"
                                 WHERE "Nr dowodu"='%1')")
                          .arg(number));
    }
    std::string vat(const char *number) const
    {
        return stored(QString(R"(SELECT v."Rodzaj",v."Netto",v."Vat",v."Cel",v."Data Vat" FROM firm."KSIEGVAT" v
                                 JOIN firm."KSIEGA" k ON k."@I"=v."@IKsiega" WHERE k."Nr dowodu"='%1' ORDER BY v."@I")")
                          .arg(number));
    }
};

} // namespace

TEST_F(Month, StandsInLedgerRegistersAndPayments)
{
    head("S", "S/1", "JEŻ", "03", "1770");
    fill({"7", "23", "1000"});
    fill({"", "8", "500"});
    post();
    EXPECT_EQ(entry("S/1"), "1 1500 - 270 1770");
    EXPECT_EQ(vat("S/1"), "1 1000 230 - 2014-03-03\n1 500 40 - 2014-03-03");

    head("Z", "Z/1", "JEŻ", "04", "492");
    fill({"10", "23", "400", ""});
    post();
    EXPECT_EQ(entry("Z/1"), "2 - 400 92 -492");
    EXPECT_EQ(vat("Z/1"), "0 400 92 1 2014-03-04");

    // 1000 EUR at 4.20, the rate of the day before; the VAT is paid in zł
    head("S", "S/2", "MÜLLER", "10", "1000");
    fill({"7", "23", "1000", ""});
    post();
    EXPECT_EQ(entry("S/2"), "3 4200 - 966 5166");
    EXPECT_EQ(vat("S/2"), "1 4200 966 - 2014-03-10");

    head("Z", "Z/1K", "JEŻ", "11", "-123");
    fill({"10", "23", "-100", ""});
    post();
    EXPECT_EQ(entry("Z/1K"), "4 - -100 -23 123");

    // The fuel of a car: its VAT isn't deducted but a cost
    head("Z", "Z/2", "JEŻ", "12", "123");
    fill({"13", "23", "100", "bp"});
    post();
    EXPECT_EQ(entry("Z/2"), "5 - 123 23 -123");
    EXPECT_EQ(vat("Z/2"), "0 100 23 3 2014-03-12");

    user.answer(Answer::No); // an internal invoice
    head("B", "B/1", "JEŻ", "13", "300");
    fill({"10", "23", "300", ""});
    post();
    EXPECT_EQ(entry("B/1"), "6 - 300 69 -300");

    // 100 EUR at 4.20
    user.answer(Answer::No);
    head("N", "N/1", "MÜLLER", "10", "100");
    fill({"10", "23", "100", "", "", ""});
    post();
    EXPECT_EQ(entry("N/1"), "4 - 420 96.6 -420");
}
