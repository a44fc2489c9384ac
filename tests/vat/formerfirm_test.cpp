// A firm that goes on with the business of another one, and what the books of that one still have for it.

#include "firms/firmfiles.h"
#include "support/booksfixture.h"
#include "vat/formerfirm.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

struct FormerFirm : BooksTest {
    FormerFirm()
    {
        setFirm("NIP", "113-219-12-33"); // as one may write it
        database().exec(
            R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","NIP") VALUES(2,'DĄB 2013','DANE.2','1132191233'))");
        MakeFirmFiles(2);
        former = database().schema(database().root() + "/DANE.2");
        declare(former, 2013, 8, 700);
        declare(former, 2013, 11, 1040);
    }
    static void declare(const QString &firm, int year, int month, int surplus)
    {
        database().exec(
            "INSERT INTO " + firm
                + R"(."VAT7"("@I","Rok","Miesiac","@VAT7K","V_do_przen","Closed") VALUES(?1*12+?2,?1,?2,1,?3,1))",
            {year, month, surplus});
    }
    static std::string asked(int month, Currency surplus = 0)
    {
        Vat7Row closing{.period = {2014, month, VatDeclaration::Quarterly}};
        closing.figures.Vz_poprz = surplus;
        return doubtsAboutFormerFirm(closing).join('|').toStdString();
    }
    QString former;
};

TEST_F(FormerFirm, CarriesItsSurplusIntoTheFirstDeclaration)
{
    declare("firm", 2014, 2, 0);
    EXPECT_THAT(asked(2), HasSubstr("(IV kwartał 2013), przenosi na następny okres 1 040,00 zł"));
    EXPECT_EQ(asked(2, 1040), "");
    EXPECT_EQ(asked(5), "");
    const auto setNumber = [](const char *number) {
        database().exec(R"(UPDATE bin."FIRM" SET "NIP"=?1 WHERE "@I"=1)", {number});
    };
    setNumber("5260250274");
    EXPECT_EQ(asked(2), "") << "another taxpayer";
    setNumber("1132191233");
    declare(former, 2014, 2, 0);
    EXPECT_EQ(asked(2), "") << "it goes on by itself";
}

TEST_F(FormerFirm, KeepsDocumentsThatBelongHere)
{
    declare("firm", 2014, 2, 0);
    const auto book = [&](int id, EntryKind kind, const char *number, const char *entered, int purpose, int vat) {
        const UsesCountedByHand here(database());
        database().exec("INSERT INTO " + former
                            + R"(."KSIEGA"("@I","Rodzaj","Nr dowodu","Data wpisu") VALUES(?1,?2,?3,?4))",
                        {id, int(kind), number, entered});
        database().exec("INSERT INTO " + former
                            + R"(."KSIEGVAT"("@I","@IKsiega","Cel","Vat","Data Vat") VALUES(?1,?1,?2,?3,?4))",
                        {id, purpose, vat, entered});
        database().exec(
            "INSERT INTO " + former
                + R"(."PLATNOSC"("@I","@IDoc","Rodzaj","ToPay","Termin") VALUES(?1,?1,?2,100,'2014-01-03'))",
            {id, kind == EntryKind::Purchase ? 1 : 0});
    };
    book(1, EntryKind::Purchase, "Z/77", "2013-12-20", 1, 1840); // 150 days after it was due: 2 June
    book(2, EntryKind::Sale, "FS/99", "2014-02-25", 0, 800);
    EXPECT_THAT(asked(2, 1040), HasSubstr("- FS/99 z 25-02-2014: 800,00 zł\r"));
    EXPECT_THAT(asked(5), HasSubstr("- Z/77 z 20-12-2013: 1 840,00 zł\r"));
    EXPECT_EQ(asked(8), "");

    const auto change = [&](const char *sql) { database().exec(QString(sql).arg(former)); };
    change(R"(INSERT INTO %1."PLATNOSC"("@I","@IDoc","Rodzaj","ToPay","Termin") VALUES(3,1,1,300,'2014-03-20'))");
    EXPECT_THAT(asked(5), HasSubstr("- Z/77 z 20-12-2013: 460,00 zł\r")) << "the rest is due later";
    EXPECT_THAT(asked(8), HasSubstr("- Z/77 z 20-12-2013: 1 380,00 zł\r"));
    change(R"(UPDATE %1."PLATNOSC" SET "Paid"="ToPay","Data"='2014-07-01' WHERE "@IDoc"=1)");
    EXPECT_THAT(asked(5), HasSubstr(": 460,00 zł\r"));
    EXPECT_THAT(asked(8), AllOf(HasSubstr(": 460,00 zł\r"), HasSubstr("odlicz go znów")));
}
