// Assets that were sold while the VAT of their purchase could still change.

#include "support/booksfixture.h"
#include "vat/soldassets.h"

/// Bought in March 2014 for 20 000 zł and 4 600 zł of VAT, which was deducted by a share of 85 %; sold in August 2015.
struct SoldAssets : BooksTest {
    // DOKST ties the asset to both invoices: each of its rows names a KSIEGA entry and an OPERACST
    // operation. The initial value of 20 690 zł is the net 20 000 plus 690, the 15 % of the VAT
    // that was not deducted. The purchase also has a VAT row of 23 zł with Rodzaj 0, which must
    // stay out of the amounts expected below.
    SoldAssets()
    {
        for (const char *sql : {
                 R"(INSERT INTO firm."VAT7"("@I","Rok","Miesiac","Udzial_so") VALUES(1,2014,2,85))",
                 R"(INSERT INTO firm."KSIEGA"("@I","Rodzaj") VALUES(1,1),(2,0))",
                 R"(INSERT INTO firm."KSIEGVAT"("@IKsiega","Rodzaj","Vat%","Cel","Netto","Vat","Data Vat")
                    VALUES(1,2,10,2,20000,4600,'2014-03-10'),(1,0,10,2,100,23,'2014-03-10'),
                          (2,1,10,NULL,9000,2070,'2015-08-20'))",
                 R"(INSERT INTO bin."RKST"("@I","@I_GRUPY") VALUES(491,4),(110,1))",
                 R"(INSERT INTO firm."ST"("@I","Nazwa","Skrot","Data przyjecia","Wartosc poczatkowa","@I_KST")
                    VALUES(1,'Refraktor','REFRAKTOR','2014-03-12',20690,491))",
                 R"(INSERT INTO firm."OPERACST"("@I","@I_ST","Rodzaj","Data") VALUES(1,1,0,'2014-03-12'),
                                                                                 (2,1,7,'2015-08-20'))",
                 R"(INSERT INTO firm."DOKST"("@I","@I_ST","Rodzaj","@I_KSIEGI","@I_OPERACJI","Kwota","@Kwota ksiegi")
                    VALUES(1,1,0,1,1,20000,20000),(2,1,1,2,2,9000,9000))",
             })
            storeUncounted(sql);
    }
};

TEST_F(SoldAssets, TheirCorrectionBelongsToTheMonthOfTheSale)
{
    // Months count from 0, so 7 is August.
    const DeclarationPeriod august{2015, 7};
    // A case is a change, the statement that undoes it and the expected text. At first 4 600 × 4/5
    // = 3 680 zł is open to correction: a taxed sale gives back the 15 % not deducted, 552, and an
    // exempt one takes away the 85 % deducted, 3 128. Group 1 has ten years: 4 600 × 9/10 × 15 % =
    // 621. If 5 000 of the invoice's 20 000 belong to the asset, a quarter remains, 138. The last
    // three expect nothing: a value of exactly 15 000, a period over before 2015, and a full
    // deduction followed by a taxed sale.
    for (const auto &[change, back, told] : std::initializer_list<std::array<const char *, 3>>{
             {"", "", "552,00 zł (sprzedaż opodatkowana, odliczono 85%, pozostało lat: 4 z 5)"},
             {R"("KSIEGVAT" SET "Vat%"=1 WHERE "@IKsiega"=2)", R"("KSIEGVAT" SET "Vat%"=10 WHERE "@IKsiega"=2)",
              "-3 128,00 zł (sprzedaż zwolniona, odliczono 85%, pozostało lat: 4 z 5)"},
             {R"("KSIEGVAT" SET "Vat%"=1,"Cel"=1 WHERE "@IKsiega"<3)",
              R"("KSIEGVAT" SET "Vat%"=10,"Cel"=2 WHERE "@IKsiega"<3)",
              "-3 680,00 zł (sprzedaż zwolniona, odliczono 100%, pozostało lat: 4 z 5)"},
             {R"("ST" SET "@I_KST"=110)", R"("ST" SET "@I_KST"=491)",
              "621,00 zł (sprzedaż opodatkowana, odliczono 85%, pozostało lat: 9 z 10)"},
             {R"("DOKST" SET "Kwota"=5000 WHERE "@I"=1)", R"("DOKST" SET "Kwota"=20000 WHERE "@I"=1)",
              "138,00 zł (sprzedaż opodatkowana, odliczono 85%, pozostało lat: 4 z 5)"},
             {R"("ST" SET "Wartosc poczatkowa"=15000)", R"("ST" SET "Wartosc poczatkowa"=20690)", ""},
             {R"("ST" SET "Data przyjecia"='2010-12-31')", R"("ST" SET "Data przyjecia"='2014-03-12')", ""},
             {R"("KSIEGVAT" SET "Cel"=1 WHERE "@IKsiega"=1)", R"("KSIEGVAT" SET "Cel"=2 WHERE "@IKsiega"=1)", ""},
         }) {
        if (*change)
            storeUncounted(QString("UPDATE firm.") + change);
        // section() gives an empty string when the asset has no line, which is what the cases with
        // "" rely on. EXPECT_EQ lets a failed case go on to its undo statement.
        EXPECT_EQ(doubtAboutSoldAssets(soldAssets(august), {.period = august})
                      .section("\r- REFRAKTOR: ", 1)
                      .section("\r", 0, 0),
                  told);
        // The cases share one database, so each must leave it as the next one expects it.
        if (*back)
            storeUncounted(QString("UPDATE firm.") + back);
    }
    EXPECT_TRUE(soldAssets({2015, 6}).empty());
    // Not every sale is among the documents of its asset.
    for (const char *sql : {R"(DELETE FROM firm."DOKST" WHERE "@I"=2)",
                            R"(UPDATE firm."KSIEGA" SET "Data wpisu"='2015-08-20' WHERE "@I"=2)",
                            R"(UPDATE firm."KSIEGVAT" SET "Vat%"=1 WHERE "@IKsiega"=2)",
                            R"(UPDATE firm."OPERACST" SET "WartoscSprz"=9000 WHERE "@I"=2)"})
        storeUncounted(sql);
    // Without its DOKST row the sale must still be found: entry 2 now has the day of the
    // operation, and its net equals WartoscSprz. Its rate then makes the sale exempt.
    EXPECT_FALSE(soldAssets(august).front().isTaxed);
    // An exempt sale called for -3 128 above, yet 552 is enough to silence the doubt: a correction
    // already entered is not compared with the computed one.
    Vat7Row corrected{.period = august};
    corrected.figures.Vz_kor_st = 552;
    EXPECT_EQ(doubtAboutSoldAssets(soldAssets(august), corrected), "");
}
