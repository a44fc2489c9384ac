#include "assets/assets.h"
#include "core/settings.h"

/// As an earlier program left them: no row for the month of the acceptance, and months that stand there twice.
TEST_F(Assets, OldPlansAreRenewedOnce)
{
    addAsset();
    goToMonth(2014, 3);
    user.answer(Answer::Yes);
    typeInto("Amortyzacja", 200);
    database().exec(R"(DELETE FROM firm."AMORTST" WHERE "Miesiac"=1 AND "Rok"=2014)");
    for (const auto &[month, amount] : {std::pair{2, 200}, std::pair{3, 50}}) // the same again, and a further write-off
        database().exec(
            R"(INSERT INTO firm."AMORTST"("@I","@I_ST","Rok","Miesiac","Plan","Amortyzacja","Plan P","Amortyzacja P",
                           "Stawka %","Stawka % P") VALUES(next_key('firm','AMORTST'),?1,2014,?2,200,?3,200,?3,20,20))",
            {assets["@I"].asInteger(), month, amount});
    assets.close();
    ProgIniWriteBool(session().firm().section(), u"CheckAmortBoZw", false);
    assets.open();
    months.refresh();
    EXPECT_EQ(shown(201401, 201404),
              "201401 0.00 done 0.00; 201402 200.00 done 200.00; 201403 200.00 done 250.00; 201404 200.00");
    EXPECT_EQ(assets["Dotychczasowy odpis"].asCurrency(), 450);
    EXPECT_TRUE(ProgIniReadBool(session().firm().section(), u"CheckAmortBoZw"));
}

TEST_F(Assets, ARenewedPlanLeavesPrintedDocumentsAsTheyAre)
{
    addAsset();
    user.answer(Answer::Yes);
    addOperation(OperationKind::Liquidation, day("20.2.2014"));
    database().exec(R"(UPDATE firm."ST" SET "Dotychczasowy odpis"=500)"); // an earlier program reckoned otherwise
    database().exec(R"(UPDATE firm."OPERACST" SET "WartoscSprz"=11500 WHERE "Rodzaj"=6)");
    AssetBook(assets["@I"].asInteger()).renew();
    operations.refresh();
    EXPECT_EQ(column(operations, "WartoscSprz"), QStringList({"", "11500"}));
}
