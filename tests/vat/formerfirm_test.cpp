// The first declaration of a firm that goes on with the business of another one.

#include "firms/firmfiles.h"
#include "support/booksfixture.h"
#include "vat/formerfirm.h"

TEST_F(BooksTest, TheFirstDeclarationIsAskedForTheSurplusOfTheFormerFirm)
{
    setFirm("NIP", "113-219-12-33"); // as one may write it
    database().exec(
        R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","NIP") VALUES(2,'DĄB 2013','DANE.2','1132191233'))");
    MakeFirmFiles(2);
    const QString former = database().schema(database().root() + "/DANE.2") + R"(."VAT7")";
    const auto add = [](const QString &table, int year, int month, int surplus) {
        database().exec("INSERT INTO " + table
                            + R"(("@I","Rok","Miesiac","@VAT7K","V_do_przen") VALUES(?1*12+?2,?1,?2,1,?3))",
                        {year, month, surplus});
    };
    add(former, 2013, 8, 700);
    add(former, 2013, 11, 1040);
    add(R"(firm."VAT7")", 2014, 2, 0);
    Vat7Row first{.period = {2014, 2, VatDeclaration::Quarterly}};
    const QString told = questionAboutFormerFirm(first);
    EXPECT_TRUE(told.contains("DĄB 2013") && told.contains("IV kwartał 2013") && told.contains("1 040,00 zł"))
        << told.toStdString();
    EXPECT_EQ(questionAboutFormerFirm({.period = {2014, 5, VatDeclaration::Quarterly}}), "");
    EXPECT_EQ(questionAboutFormerFirm({.period = {2013, 11, VatDeclaration::Quarterly}}), "") << "it went on";
    first.figures.Vz_poprz = 1040;
    EXPECT_EQ(questionAboutFormerFirm(first), "");
    first.figures.Vz_poprz = 0;
    database().exec(R"(UPDATE bin."FIRM" SET "NIP"='5260250274' WHERE "@I"=1)");
    EXPECT_EQ(questionAboutFormerFirm(first), "") << "another taxpayer";
}
