#include "assets/assets.h"
#include "assets/writeofftext.h"

using testing::HasSubstr;
using testing::ThrowsMessage;

TEST_F(Assets, AMonthTakesAlongWhatIsMissingBeforeIt)
{
    addAsset();
    goToMonth(2014, 4);
    user.answer(Answer::Yes);
    user.answer(Answer::Yes);
    EXPECT_TRUE(module.WriteOffAsset(BothTracks));
    EXPECT_EQ(user.take(),
              "? Dokonać odpisu za miesiąc KWIECIEŃ 2014 dla środka PRASA?\n"
              "? Wykonanie odpisu dla środka PRASA za miesiąc KWIECIEŃ 2014 spowoduje uzupełnienie "
              "wszystkich brakujących odpisów za poprzednie miesiące. Kontynuować?");
    EXPECT_EQ(shown(201401, 201405),
              "201401 0.00 done 0.00; 201402 200.00 done 200.00; 201403 200.00 done 200.00; "
              "201404 200.00 done 200.00; 201405 200.00");
    EXPECT_EQ(assets["Dotychczasowy odpis"].asCurrency(), 600);
    EXPECT_EQ(assets["Wsp amortyzacji %"].asCurrency(), 5);
    EXPECT_EQ(assets["Ostatni odpis"].asDate(), day("30.4.2014"));
    EXPECT_EQ(assets["AktualnyOdpis"].asCurrency(), 600);
    EXPECT_FALSE(module.WriteOffAsset(BothTracks)) << "once is enough";
}

TEST_F(Assets, RemovingAMonthRemovesTheLaterOnes)
{
    addAsset();
    goToMonth(2014, 4);
    user.answer(Answer::Yes);
    typeInto("Amortyzacja", 200);
    user.take();
    goToMonth(2014, 2);
    user.answer(Answer::No);
    typeInto("Amortyzacja", {});
    EXPECT_EQ(user.take(),
              "? Usunięcie odpisu dla środka PRASA za miesiąc LUTY 2014 spowoduje usunięcie wszystkich "
              "odpisów wykonanych w następnych miesiącach. Kontynuować?");
    EXPECT_EQ(shown(201402, 201402), "201402 200.00 done 200.00");
    user.answer(Answer::Yes);
    typeInto("Amortyzacja", {});
    EXPECT_EQ(shown(201401, 201403), "201401 0.00 done 0.00; 201402 200.00; 201403 200.00");
    EXPECT_EQ(assets["Dotychczasowy odpis P"].asCurrency(), 0);
}

TEST_F(Assets, ATypedPlanStaysAndTheRestFollows)
{
    addAsset(2400); // 40.00 a month
    goToMonth(2014, 3);
    typeInto("Plan", 0);
    EXPECT_EQ(shown(201402, 201404), "201402 40.00; 201403 0.00; 201404 40.00");
    EXPECT_EQ(assets["Data zamortyzowania"].asDate(), day("28.2.2019"));
    operations.edit();
    operations["Wartosc"] = 4800;
    operations.post();
    EXPECT_EQ(shown(201402, 201404), "201402 80.00; 201403 0.00; 201404 80.00");
    goToMonth(2014, 3);
    typeInto("Plan", {});
    EXPECT_EQ(shown(201403, 201403), "201403 80.00");

    goToMonth(2019, 1);
    const Currency last = months["Plan"].asCurrency();
    months.edit();
    months["Plan"] = last + Currency::fromGrosze(1);
    EXPECT_THROW(months.post(), AbortError);
    EXPECT_EQ(user.take(), "W Plan nie może przekroczyć planowanej wartości aktualnej (80,00)");
    months.cancel();
    goToMonth(2014, 2);
    typeInto("Amortyzacja", 80);
    months.edit();
    months["Plan"] = 10;
    EXPECT_THROW(months.post(), Error);
    months.cancel();
}

TEST_F(Assets, WriteOffsOfAMonthAreRemovedForAll)
{
    for (const char *name : {"Prasa", "Tokarka"}) {
        addAsset(12000, name);
        goToMonth(2014, 3);
        user.answer(Answer::Yes);
        typeInto("Amortyzacja", 200);
    }
    user.take();
    user.answer(Answer::Yes);
    user.answer(Answer::No);
    module.UndoMonthWriteOffs(assets, {2014, 2}, InTax);
    EXPECT_THAT(user.take().toStdString(), HasSubstr("TOKARKA"));
    EXPECT_EQ(column(assets, "Dotychczasowy odpis"), QStringList({"0", "400"}));
}

TEST_F(Assets, AMonthOfAllIsWrittenOffOnce)
{
    addAsset();
    addAsset(6000, "Wózek");
    user.take();
    module.WriteOffMonth(assets, {2014, 2});
    EXPECT_EQ(column(assets, "Dotychczasowy odpis"), QStringList({"200", "100"}));
    module.WriteOffMonth(assets, {2014, 2});
    EXPECT_EQ(user.take(), "I Za miesiąc LUTY 2014 nie ma już odpisów do wykonania.");
}

TEST(WriteOffText, ShowsTheMonthAsATable)
{
    BookMonth month;
    PlanMonth &balance = month.tracks[BalanceTrack];
    balance = {.month = {2014, 3}, .writtenOff = 200};
    balance.valueBefore = balance.value = 12000;
    balance.ofYear = 400;
    balance.depreciation = 400;
    EXPECT_EQ(WriteOffDescription("741/1", "Prasa", month, false).replace('\r', '\n').toStdString(),
              R"(Numer ewidencyjny: 741/1
            Nazwa: Prasa
                -----------------------
                |Amortyzacja| Wartość |
                |-----------|---------|
              BO|     200,00|12.000,00|
     Zwiększenie|       0,00|     0,00|
    Zmniejszenie|       0,00|     0,00|
Odpis miesięczny|     200,00|         |
              BZ|     400,00|12.000,00|
Wsp. amortyzacji|       3,33|         |
Wartość księgowa|           |11.600,00|
                -----------------------
)");
}
