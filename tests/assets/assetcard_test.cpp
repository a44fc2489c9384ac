/*
 * Checks the card of a fixed asset: what it fills in by itself, what it refuses or asks about, and
 * the write-off plan that comes of it. The tests assign fields of the assets table as a user
 * would, post the row, and then read the related operations and months or the messages collected
 * by the user object. Answers are queued before the step that asks, and take() fetches the
 * messages so far, so a later check sees just the new ones. After a refused post the card is still
 * being edited, and a test must correct or cancel it before going on. Most amounts rest on a rate
 * of 20% a year for kind 741.
 */
#include "assets/assets.h"
#include "support/uncounted.h"

using testing::HasSubstr;
using testing::ThrowsMessage;

TEST_F(Assets, ANewOneIsAcceptedAndPlannedAsItIsStored)
{
    addAsset();
    EXPECT_EQ(operations.recordCount(), 1);
    EXPECT_EQ(operations["Numer dokumentu"].asString(), "OT/1");
    EXPECT_EQ(assets["Status"].displayText(), "Przyjęty");
    EXPECT_EQ(assets["Nr ewidencyjny"].asString(), "741/1");
    EXPECT_EQ(assets["Odpis miesieczny"].asCurrency(), 200);
    // 12000 × 20% / 12 = 200 a month, so the value lasts 60 months.
    EXPECT_EQ(assets["Planowany odpis"].asCurrency(), 12000);
    EXPECT_EQ(assets["Czas eksploatacji"].asInteger(), 60);
    EXPECT_EQ(assets["Data zamortyzowania P"].asDate(), day("31.1.2019"));
    EXPECT_EQ(assets["Wartosc ksiegowa P"].asCurrency(), 12000);
    // The month of acceptance has a row of its own with nothing written off, and 60 follow from
    // February 2014 to January 2019.
    EXPECT_EQ(months.recordCount(), 61);
    EXPECT_EQ(shown(201401, 201402), "201401 0.00; 201402 200.00");
    EXPECT_EQ(user.take(), "");
}

TEST_F(Assets, BothTracksAreOneUntilTheyAreKeptSeparately)
{
    assets.append();
    assets["Nazwa"] = "Samochód\r\nosobowy";
    assets["@I_KST"] = 741;
    EXPECT_EQ(assets["Skrot"].asString(), "Samochód");
    EXPECT_EQ(assets["Stawka % P"].asFloat(), 20);
    assets["Wartosc poczatkowa"] = 200000;
    EXPECT_EQ(assets["Wartosc poczatkowa P"].asCurrency(), 200000);
    // Until this mark is set the tax track copies the value, as the line above shows; from here on
    // its value can differ.
    assets["Oddzielna amortyzacja"] = true;
    assets["Wartosc poczatkowa P"] = 150000; // what may be a cost of a car
    assets.post();
    EXPECT_EQ(assets["Odpis miesieczny"].asCurrency(), 3333.33_zl);
    EXPECT_EQ(assets["Odpis miesieczny P"].asCurrency(), 2500);
    goToMonth(2019, 1);
    // The last month takes what rounding left over: 60 × 3333.33 = 199999.80, so 0.20 is added to
    // 3333.33. The tax track divides evenly, 150000 / 60 = 2500.
    EXPECT_EQ(months["Plan"].asCurrency(), 3333.53_zl);
    EXPECT_EQ(months["Plan P"].asCurrency(), 2500);
}

TEST_F(Assets, ATypedRateStaysUnlessItsUserAgrees)
{
    database().exec(R"(INSERT INTO bin."RKST"("@I","@I_GRUPY","@I_PODGRUPY","@RODZAJ","Rodzaj","Stawka%")
                       VALUES(11,0,1,1,'Grunty',0))");
    assets.append();
    // As long as no rate was typed, it follows the kind without a question, even down to 0.
    for (const auto &[kind, rate] : {std::pair{741, 20.0}, {11, 0.0}, {491, 30.0}}) {
        assets["@I_KST"] = kind;
        EXPECT_EQ(assets["Stawka % P"].asFloat(), rate);
    }
    EXPECT_EQ(user.take(), "");
    assets["Stawka %"] = 12.5;
    // The second pass assigns 741 once more and the question returns, since the refusal kept the
    // typed 12.5.
    for (const auto &[answer, rate] : {std::pair{Answer::No, 12.5}, {Answer::Yes, 20.0}}) {
        user.answer(answer);
        assets["@I_KST"] = 741;
        EXPECT_EQ(user.take(), "? Wpisano stawkę 12,5%, a dla tego rodzaju KŚT jest to 20%. Zmienić wpisaną stawkę?");
        EXPECT_EQ(assets["Stawka %"].asFloat(), rate);
    }
    assets.cancel();
}

TEST_F(Assets, OneWithoutAValueHasNoPlanAndSaysSo)
{
    // Without a value the monthly write-off is 0.00. The card is stored all the same, with a
    // warning and no months.
    addAsset(0);
    EXPECT_EQ(user.take(),
              "W Plan amortyzacji środka trwałego PRASA nie może być utworzony.\r\nOdpis miesięczny dla "
              "amortyzacji wynosi 0,00.");
    EXPECT_EQ(months.recordCount(), 0);
}

TEST_F(Assets, AsksForWhatTheCardLacks)
{
    assets.append();
    // A missing name is refused outright, while the other gaps below only raise a question that
    // the user may wave through. The short name isn't listed there any more, because it is filled
    // in from the name.
    EXPECT_THAT([&] { assets.post(); }, ThrowsMessage<Error>(HasSubstr("- Nazwa\r- Skrót")));
    assets["Nazwa"] = "Licencja";
    assets["Metoda"] = int(DepreciationMethod::Declining);
    user.answer(Answer::No);
    EXPECT_THROW(assets.post(), AbortError);
    EXPECT_EQ(user.take(),
              "? Nieokreślone pola w oknie ŚRODKI TRWAŁE:\r- KŚT\r- Wartość początkowa\r- Stawka %\r\r\rKontynuować?");
    // With this set, the missing KŚT is no longer asked about and the inventory number begins with
    // W instead of a kind.
    assets["Rodzaj"] = 1;
    assets["Wartosc poczatkowa"] = 5000;
    assets["Stawka %"] = 50.0;
    EXPECT_EQ(assets["Nr ewidencyjny"].asString(), "W/1");
    EXPECT_THAT([&] { assets.post(); },
                ThrowsMessage<Error>("Dla metody Degresywna współczynnik powinien być większy od 1."));
    // Just above the limit of 1, which itself is refused.
    assets["Wspolczynnik"] = 1.01;
    assets.post();

    assets.edit();
    // The method is checked against the kind at posting, and that check too is a question: No
    // aborts the post.
    assets["Metoda"] = int(DepreciationMethod::Declining30);
    assets["@I_KST"] = 741;
    user.answer(Answer::No);
    EXPECT_THROW(assets.post(), AbortError);
    EXPECT_THAT(user.take().toStdString(), HasSubstr("? Metodę Degresywna 30% można stosować tylko dla środków"));
}

TEST_F(Assets, MethodAndPeriodicityStayOnceSomethingIsWrittenOff)
{
    addAsset();
    assets.edit();
    assets["Odpisy"] = int(Periodicity::Quarterly);
    assets.post();
    // A quarter's write-off falls in its last month. The first quarter has only February and March
    // to cover, 2 × 200 = 400, the second a full 600.
    EXPECT_EQ(shown(201401, 201406), "201401 0.00; 201402; 201403 400.00; 201404; 201405; 201406 600.00");
    goToMonth(2014, 3);
    // Once an amount stands in a month, the periodicity is fixed; other fields, such as the
    // status, can still be changed.
    typeInto("Amortyzacja", 400);
    assets.edit();
    assets["Odpisy"] = int(Periodicity::Monthly);
    EXPECT_THAT([&] { assets.post(); },
                ThrowsMessage<Error>("Nie można zmienić częstości odpisów, ponieważ dokonano już odpisów."));
    assets.cancel();
    assets.edit();
    assets["Status"] = 3;
    assets.post();
    EXPECT_EQ(assets["Status"].displayText(), "Nieużytkowany");
}

TEST_F(Assets, PartsOfASetFollowItsMainPart)
{
    database().exec(
        R"(INSERT INTO firm."GRUPY"("@I","Symbol","Nazwa","@UC") VALUES(1,'A','Biuro',0),(2,'B','Hala',0))");
    module.tblGrupy.refresh();
    addAsset(12000, "Komputer");
    assets.edit();
    assets["@I_Grupy"] = 1;
    // In these cards 1 marks the main part of a set and 2 a further part. Parts are tied to the
    // main one by a common serial number, so there can be just one main part for each number.
    assets["Komplet"] = 1;
    assets.post();
    EXPECT_EQ(assets["Nr ewidencyjny"].asString(), "741/A/1");

    assets.append();
    assets["Nazwa"] = "Monitor";
    assets["@I_KST"] = 741;
    assets["Nr kolejny"] = 7;
    EXPECT_THAT([&] { assets["Komplet"] = 2; },
                ThrowsMessage<Error>("Nie znaleziono głównego elementu kompletu o numerze kolejnym 7."));
    assets["Nr kolejny"] = 1;
    EXPECT_THAT([&] { assets["Komplet"] = 1; },
                ThrowsMessage<Error>("Główny element kompletu o numerze kolejnym 1 już istnieje."));
    assets["Komplet"] = 2;
    EXPECT_EQ(assets["@I_Grupy"].asInteger(), 1) << "and its number tells it at once";
    assets.post();
    EXPECT_EQ(assets["Grupa"].asString(), "A/Biuro");
    // Drops the message about the shared number, which is expected here.
    user.take(); // both have one number

    assets.Locate("Skrot", {"Komputer"});
    // The main part can't go while others depend on it.
    EXPECT_THAT([&] { assets.remove(); }, ThrowsMessage<Error>("Najpierw usuń elementy składowe tego kompletu."));
    assets.edit();
    // A new group and number on the main part must reach the monitor as well, though only the
    // computer's card is edited.
    assets["@I_Grupy"] = 2;
    assets["Nr kolejny"] = 5;
    assets.post();
    EXPECT_EQ(column(assets, "Nr kolejny"), QStringList({"5", "5"}));
    EXPECT_EQ(column(assets, "@I_Grupy"), QStringList({"2", "2"}));
    // The group's counter started at 0 and now has both cards.
    EXPECT_EQ(database().value(R"(SELECT "@UC" FROM firm."GRUPY" WHERE "@I"=2)").toInt(), 2);
}

TEST_F(Assets, OneIsDeletedWithAllThatBelongsToIt)
{
    addAsset();
    documents.append();
    documents["Nr dowodu"] = "FV 1";
    documents.post();
    assets.remove();
    // Nothing may be left in the tables of operations, months and documents either, not only in
    // that of the assets.
    for (const char *table : {"ST", "OPERACST", "AMORTST", "DOKST", "OPERDOK"})
        EXPECT_EQ(database().value(QString("SELECT count(*) FROM firm.\"%1\"").arg(table)).toInt(), 0) << table;
}

TEST_F(Assets, WhoDeletesOneHearsOfDocumentsThatStillHoldItsWriteOffs)
{
    addAsset(12000, "Waga");
    addAsset(12000, "Prasa");
    // February makes one document for both assets and March one for each, so Prasa is in two: the
    // joint one and its own.
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::OneEach);
    for (int answer = 0; answer < 2; ++answer)
        user.answer(Answer::Yes);
    // Undoing February's write-off leaves its document in place, which is why the question below
    // still speaks of 2.
    module.UndoAssetWriteOff({2014, 2}, BothTracks);
    user.take();
    user.answer(Answer::No);
    EXPECT_THROW(assets.remove(), AbortError);
    EXPECT_EQ(user.take(), "? Dla środka Prasa utworzono 2 dowodów wewnętrznych z odpisami. Na pewno usunąć?");
    // With the documents gone there is nothing to warn about, and the same removal passes without
    // a word.
    storeUncounted(R"(DELETE FROM firm."DOWWEW")");
    assets.remove();
    EXPECT_EQ(user.take(), "");
}

TEST_F(Assets, ACopyOfASoldAssetBeginsItsOwnLife)
{
    addAsset();
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::None);
    addOperation(OperationKind::Liquidation, day("28.2.2014"));
    assets.storeBuffer();
    // The flag is on only around append(), so just this one row is filled from the buffer.
    assets.FillFromBuffer = true;
    assets.append();
    assets.FillFromBuffer = false;
    // The copy takes over neither the status nor the last write-off of the liquidated asset.
    // Posting accepts it anew, with the next number and a plan from the start.
    EXPECT_EQ(assets["Status"].displayText(), "Przygotowywany");
    EXPECT_TRUE(assets["Ostatni odpis"].isNull());
    assets.post();
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(column(assets, "Nr ewidencyjny"), QStringList({"741/1", "741/2"}));
    EXPECT_EQ(shown(201401, 201402), "201401 0.00; 201402 200.00");
}

TEST_F(Assets, ACopyIsWrittenOffAsItsOriginal)
{
    assets.append();
    assets["Nazwa"] = "Prasa";
    assets["@I_KST"] = 741;
    assets["Metoda"] = int(DepreciationMethod::Declining);
    assets["Wspolczynnik"] = 2;
    assets["Oddzielna amortyzacja"] = true;
    assets["Wartosc poczatkowa"] = 12000;
    assets["Wspolczynnik P"] = 1.5;
    assets.post();
    assets.storeBuffer();
    assets.FillFromBuffer = true;
    assets.append();
    assets.FillFromBuffer = false;
    assets.post();
    // Both rows must hold the same amount, so the copy's own factors were taken over for each
    // track: 12000 × 20% × 2 / 12 = 400, and with 1.5 it is 300.
    for (const char *amount : {"Odpis miesieczny", "Odpis miesieczny P"})
        EXPECT_EQ(column(assets, amount), QStringList(2, assets[amount].asString()));
    EXPECT_EQ(assets["Odpis miesieczny"].asCurrency(), 400);
    EXPECT_EQ(assets["Odpis miesieczny P"].asCurrency(), 300);
}

TEST_F(Assets, ATaxTrackOfItsOwnHasTheValueUnlessAnotherIsTyped)
{
    // Zero stands for a tax value that isn't typed. The mark is set before the value here, and the
    // tax track must still end up with 200000 when the row is posted.
    for (const Currency typed : {Currency(), 150000_zl}) {
        assets.append();
        assets["Oddzielna amortyzacja"] = true;
        assets["Nazwa"] = "Samochód";
        assets["@I_KST"] = 741;
        assets["Wartosc poczatkowa"] = 200000;
        if (!typed.isZero())
            assets["Wartosc poczatkowa P"] = typed;
        assets.post();
        EXPECT_EQ(assets["Wartosc zaktualizowana P"].asCurrency(), typed.isZero() ? 200000_zl : typed);
    }
}

/// The mark is set and taken off by one key.
TEST_F(Assets, ATaxTrackOfItsOwnComesBackWithItsMark)
{
    assets.append();
    assets["Nazwa"] = "Samochód";
    assets["Wartosc poczatkowa"] = 200000;
    assets["Oddzielna amortyzacja"] = true;
    assets["Wartosc poczatkowa P"] = 150000;
    // Off and on again: the typed 150000 has to return, not the 200000 of the other track.
    for (const bool separate : {false, true})
        assets["Oddzielna amortyzacja"] = separate;
    EXPECT_EQ(assets["Wartosc poczatkowa P"].asCurrency(), 150000);
    assets.cancel();
}
