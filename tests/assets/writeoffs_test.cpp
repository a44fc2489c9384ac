/*
 * Exercises monthly write-offs of assets: planning them, recording them, booking them as internal
 * documents and taking them back. A test adds assets, queues the user's replies with
 * `user.answer`, then calls `module` or edits the datasets; the replies are consumed in the order
 * in which the questions come. `user.take()` returns the texts put to the user so far and empties
 * them, so leftovers have to be taken before an exact comparison. `goToMonth` selects the row that
 * `months` and `typeInto` then work on. Results are read as text: `shown` gives month, plan and,
 * after "done", the amount written off, while `shownDocuments` gives date, column and amount of
 * what was booked.
 */
#include "assets/assets.h"
#include "assets/writeofftext.h"
#include "core/typedrows.h"
#include "internal/generated.h"
#include "internal/ksdm.h"
#include "internal/posting.h"
#include "support/agreeing_user.h"

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;
using testing::ThrowsMessage;

TEST_F(Assets, AMonthTakesAlongWhatIsMissingBeforeIt)
{
    addAsset();
    goToMonth(2014, 4);
    // The replies match the three questions below in order: write off April, fill in the missing
    // months, create documents. The last No keeps the write-offs but makes no document.
    for (const Answer answer : {Answer::Yes, Answer::Yes, Answer::No})
        user.answer(answer);
    EXPECT_EQ(module.WriteOffAsset(BothTracks), 0);
    EXPECT_EQ(user.take(),
              "? Dokonać odpisu za miesiąc KWIECIEŃ 2014 dla środka PRASA?\n"
              "? Wykonanie odpisu dla środka PRASA za miesiąc KWIECIEŃ 2014 spowoduje uzupełnienie "
              "wszystkich brakujących odpisów za poprzednie miesiące. Kontynuować?\n"
              "? Utworzyć dowód wewnętrzny z odpisem za miesiąc KWIECIEŃ 2014? Powstaną też dowody za LUTY 2014 "
              "- MARZEC 2014. Do księgi wpisze je potem „Księguj” w oknie Dowody wewnętrzne.");
    EXPECT_EQ(shown(201401, 201405),
              "201401 0.00 done 0.00; 201402 200.00 done 200.00; 201403 200.00 done 200.00; "
              "201404 200.00 done 200.00; 201405 200.00");
    // February to April at 200.00 each make 600, which is 5% of the 12000 cost. January counts as
    // done with 0.00 and adds nothing.
    EXPECT_EQ(assets["Dotychczasowy odpis"].asCurrency(), 600);
    EXPECT_EQ(assets["Wsp amortyzacji %"].asCurrency(), 5);
    EXPECT_EQ(assets["Ostatni odpis"].asDate(), day("30.4.2014"));
    EXPECT_EQ(assets["AktualnyOdpis"].asCurrency(), 600);
    user.answer(Answer::No);
    EXPECT_FALSE(module.WriteOffAsset(BothTracks)) << "once is enough";
}

/// An asset of former years is listed with the first ones: their books have its cost already.
TEST_F(Assets, YearsBeforeTheBooksGetNoDocuments)
{
    // The work date goes back before the asset is added, so that its plan begins before 2014 and
    // has months that the books don't cover.
    WorkDates dates = session().dates();
    dates.date = {2012, 5, 10};
    session().setDates(dates);
    addAsset();
    // Only the second entry has a cost in "Rozchod", so the books count from 2014. The entry of
    // 2013-12-31 has none and must not pull the start back to 2013.
    storeUncounted(
        R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Rozchod") VALUES(1,'2013-12-31',NULL),(2,'2014-02-03',5))");
    const auto documentsOf = [this](int month) {
        goToMonth(2014, month);
        // Three replies cover the same three questions as for a single asset: the write-off, the
        // missing months and the documents.
        for (int times = 0; times < 3; ++times)
            user.answer(Answer::Yes);
        module.WriteOffAsset(BothTracks);
        return database().select(R"(SELECT min("Data"),count(*) FROM firm."DOWWEW")").value(0);
    };
    // The earliest document is of January 2014 and there are two, for January and February,
    // although the run also wrote off the months before them.
    EXPECT_EQ(documentsOf(2), QVariantList({"2014-01-31", 2}));
    // December 2013 is written off with 200 all the same; it just gets no document. The
    // `goToMonth` check keeps a missing row from being read as another month's amount.
    EXPECT_EQ(goToMonth(2013, 12) ? months["Amortyzacja"].asCurrency() : 0, 200);
    EXPECT_EQ(user.take().count("2012"), 0);
}

// Write-offs have to stay without gaps, so clearing one month also clears the later ones, after a
// question. No leaves February done; Yes removes February to April.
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
    // January loses its "done 0.00" as well. A month with a zero amount must not stay behind as
    // the last one closed, or "Ostatni odpis" would not be null.
    EXPECT_EQ(shown(201401, 201403), "201401 0.00; 201402 200.00; 201403 200.00");
    EXPECT_TRUE(assets["Ostatni odpis"].isNull()) << "nothing is closed any more";
    EXPECT_EQ(assets["Dotychczasowy odpis P"].asCurrency(), 0);
}

// A correction of -6000 leaves 6000 to write off in all. At 200.00 a month, 52 months up to May
// 2018 would already come to 10400, so the plan has to take the correction into account before its
// date. The loop runs over 59 months, and those past the 6000 must add nothing.
TEST_F(Assets, ACorrectionToComeLowersWhatIsWrittenOffBeforeIt)
{
    addAsset(12000); // 200.00 a month
    addOperation(OperationKind::Correction, day("15.6.2018"), -6000);
    for (TRokMiesiac month{2014, 2}; month <= TRokMiesiac{2018, 12}; month.NextMonth())
        module.writeOffMonth(assets, month, WriteOffDocuments::None);
    EXPECT_EQ(assets["Dotychczasowy odpis"].asCurrency(), 6000);
    EXPECT_TRUE(assets["Zamortyzowany"].asBoolean());
    user.take();
}

// A plan typed by the user is kept apart from what the plan can show at the moment. Operations
// that leave no room for it hide it, and undoing them brings it back unchanged; only the user's
// own clearing ends it.
TEST_F(Assets, ATypedPlanOutlivesWhatLeftNoRoomForIt)
{
    addAsset();
    for (const auto &[month, plan] : {std::pair{6, 0}, {8, 5000}}) {
        goToMonth(2014, month);
        typeInto("Plan", plan);
    }
    const std::string typed = shown(201405, 201408);
    EXPECT_EQ(typed, "201405 200.00; 201406 0.00; 201407 200.00; 201408 5000.00");
    // Removes the operation added last and returns the plan as it then stands, ready to compare
    // with `typed`.
    const auto undo = [&] {
        operations.last();
        operations.remove();
        return shown(201405, 201408);
    };
    user.answer(Answer::Yes); // for a sale without a price
    user.answer(Answer::Yes); // and without a write-off
    addOperation(OperationKind::Sale, day("5.3.2014"));
    EXPECT_EQ(shown(201405, 201408), "");
    EXPECT_EQ(undo(), typed);
    // Of 12000 only 1000 is left, so the 5000 typed for August cannot fit.
    addOperation(OperationKind::Correction, day("5.5.2014"), -11000);
    EXPECT_NE(shown(201405, 201408), typed);
    EXPECT_EQ(undo(), typed);
    // August doesn't end a quarter, so a quarterly plan gives it no amount of its own. The typed
    // 5000 still shows, and once it is cleared the month is left without any plan.
    assets.edit();
    assets["Odpisy"] = int(Periodicity::Quarterly);
    assets.post();
    EXPECT_EQ(shown(201408, 201408), "201408 5000.00") << "another periodicity";
    goToMonth(2014, 8);
    typeInto("Plan", {});
    EXPECT_EQ(shown(201408, 201408), "201408") << "taken back by the user";
    user.take();
}

TEST_F(Assets, ATypedPlanStaysAndTheRestFollows)
{
    addAsset(2400); // 40.00 a month
    goToMonth(2014, 3);
    typeInto("Plan", 0);
    EXPECT_EQ(shown(201402, 201404), "201402 40.00; 201403 0.00; 201404 40.00");
    // The plan needs 60 months of 40.00 to reach 2400. From February 2014 that ends in January
    // 2019; the March set to zero pushes it one month further, to February 2019.
    EXPECT_EQ(assets["Data zamortyzowania"].asDate(), day("28.2.2019"));
    // Doubling the cost doubles the computed months to 80.00, but the typed zero of March stays
    // until it is cleared.
    operations.edit();
    operations["Wartosc"] = 4800;
    operations.post();
    EXPECT_EQ(shown(201402, 201404), "201402 80.00; 201403 0.00; 201404 80.00");
    goToMonth(2014, 3);
    typeInto("Plan", {});
    EXPECT_EQ(shown(201403, 201403), "201403 80.00");

    // With March planned again, 60 months of 80.00 end in January 2019. One grosz more than the
    // 80.00 left for that last month is refused. `AbortError` comes with a text already shown to
    // the user, hence the check through `user.take()`; a plain `Error` carries its text itself.
    goToMonth(2019, 1);
    const Currency last = months["Plan"].asCurrency();
    months.edit();
    months["Plan"] = last + Currency::fromGrosze(1);
    EXPECT_THROW(months.post(), AbortError);
    EXPECT_EQ(user.take(), "W Plan nie może przekroczyć planowanej wartości aktualnej (80,00)");
    months.cancel();
    // Once February is written off, its plan can't be changed any more.
    goToMonth(2014, 2);
    typeInto("Amortyzacja", 80);
    months.edit();
    months["Plan"] = 10;
    EXPECT_THROW(months.post(), Error);
    months.cancel();
}

// All 60 months are written off first, so the whole 300 is used up. Retyping February can then
// take at most its own 5.00, as the other 59 months hold 295; 5.01 would go over the cost.
TEST_F(Assets, NothingTypedWritesOffMoreThanThereIs)
{
    addAsset(300); // 5.00 a month
    user.answer(Answer::Yes);
    module.writeOffMonth(assets, {2019, 1}, WriteOffDocuments::None);
    user.take();
    goToMonth(2014, 2);
    months.edit();
    months["Amortyzacja"] = 5.01_zl;
    EXPECT_THROW(months.post(), AbortError);
    EXPECT_EQ(user.take(), "W Odpis nie może przekroczyć planowanej wartości aktualnej (5,00)");
    months.cancel();
    // With 4 instead of 5 the write-offs come to 299. The 1.00 left over gets a new month after
    // the end of the plan, February 2019, instead of being lost.
    typeInto("Amortyzacja", 4);
    EXPECT_EQ(assets["Wartosc ksiegowa"].asCurrency(), 1);
    EXPECT_EQ(shown(201902, 202012), "201902 1.00") << "the rest gets a month of its own";
}

// The write-off made in March stands for the whole quarter. A plan typed into February afterwards
// would change what March was computed from, so a month is locked as soon as a later one is
// written off, even if it has no amounts itself.
TEST_F(Assets, AQuarterThatIsWrittenOffKeepsItsPlan)
{
    assets.append();
    assets["Nazwa"] = "Prasa";
    assets["@I_KST"] = 741;
    assets["Wartosc poczatkowa"] = 12000;
    assets["Odpisy"] = 1;
    assets.post();
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::None);
    goToMonth(2014, 2); // has no plan, and no write-off
    months.edit();
    months["Plan"] = 100;
    EXPECT_THAT([&] { months.post(); },
                ThrowsMessage<Error>("Nie można zmienić planu miesiąca, po którym dokonano już odpisów."));
    months.cancel();
}

// Undoing February for all assets takes March along: two months of 200 turn each 400 into 0. The
// question counts 2 assets, not 3, because the one without write-offs has nothing to lose.
// Answering No returns normally and changes nothing.
TEST_F(Assets, WriteOffsOfAMonthAreRemovedForAll)
{
    for (const char *name : {"Prasa", "Tokarka"}) {
        addAsset(12000, name);
        goToMonth(2014, 3);
        user.answer(Answer::Yes);
        typeInto("Amortyzacja", 200);
    }
    addAsset(6000, "Wózek"); // without write-offs
    user.take();
    for (const Answer answer : {Answer::No, Answer::Yes}) {
        user.answer(answer);
        module.UndoMonthWriteOffs(assets, {2014, 2}, InTax);
        EXPECT_EQ(user.take(),
                  "? Usuwasz odpisy za LUTY 2014 dla WSZYSTKICH środków (2).\r"
                  "Usunięte zostaną także wszystkie odpisy wykonane w następnych miesiącach. Kontynuować?");
        EXPECT_EQ(column(assets, "Dotychczasowy odpis"),
                  answer == Answer::No ? QStringList({"400", "400", "0"}) : QStringList({"0", "0", "0"}));
    }
}

namespace {

// Returns one row per document position, not per document, ordered by date and then by key. The
// size equals the number of documents only as long as each has a single position, and a document
// without positions doesn't appear.
QList<QVariantList> internalDocuments()
{
    return database().select(R"(SELECT "d"."Data","p"."@IKolumna","p"."Kwota" FROM firm."DOWWEW" AS "d"
                                JOIN firm."DWPOZ" AS "p" ON "p"."@IDW"="d"."@I" ORDER BY "d"."Data","d"."@I")");
}

// Joins the rows as "date column amount", for example "2014-02-28 13 400.00". The amount goes
// through `Currency` so that it always has two decimals.
std::string shownDocuments()
{
    QStringList texts;
    for (const QVariantList &row : internalDocuments())
        texts << row[0].toString() + ' ' + row[1].toString() + ' ' + Currency::fromDouble(row[2].toDouble()).toString();
    return texts.join("; ").toStdString();
}

} // namespace

TEST_F(Assets, AMonthOfAllIsBookedOnce)
{
    for (const char *name : {"Prasa", "Tokarka"})
        addAsset(12000, name);
    // An asset worth nothing must not add to the document: the joint 400.00 is 200.00 for each of
    // the other two.
    addAsset(0, "Grunt");
    user.take();
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    EXPECT_EQ(shownDocuments(), "2014-02-28 13 400.00");
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    EXPECT_EQ(user.take(), "I Za miesiąc LUTY 2014 nie ma już odpisów do wykonania.");
    EXPECT_EQ(internalDocuments().size(), 1);

    // The new asset has 100.00 a month and alone lacks February, so that month gets a second
    // document of 100.00 only. March then gives one document for each asset, which makes five in
    // all.
    addAsset(6000, "Wózek");
    user.answer(Answer::Yes); // February is missing
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::OneEach);
    EXPECT_EQ(shownDocuments(),
              "2014-02-28 13 400.00; 2014-02-28 13 100.00; 2014-03-31 13 200.00; 2014-03-31 13 200.00; "
              "2014-03-31 13 100.00");

    // Writing off and booking are separate steps. The second run for April finds the amounts done
    // but not booked and makes one document of 200 + 200 + 100 = 500.00.
    module.writeOffMonth(assets, {2014, 4}, WriteOffDocuments::None);
    module.writeOffMonth(assets, {2014, 4}, WriteOffDocuments::Joint);
    EXPECT_THAT(shownDocuments(), HasSubstr("2014-04-30 13 500.00")) << "what had no document yet";
    EXPECT_EQ(internalDocuments().size(), 6);
}

// The user refuses to fill in February, so nothing is done. The run must not go on to say that
// there is nothing left to write off, because there is.
TEST_F(Assets, WhatItsUserLeavesForLaterIsStillToBeDone)
{
    addAsset();
    user.take();
    user.answer(Answer::No);
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::Joint);
    EXPECT_THAT(user.take().toStdString(),
                testing::AllOf(HasSubstr("brakujących odpisów"), Not(HasSubstr("nie ma już"))));
}

TEST_F(Assets, ADeletedDocumentLeavesTheWriteOffToBeBookedAgain)
{
    addAsset();
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    // Books the document in the ledger and keeps the key of the entry, to check that the write-off
    // arrives there as a cost of 200 in column 13.
    const int entry = bookInternalDocument(database().value(R"(SELECT "@I" FROM firm."DOWWEW")").toInt());
    const QVariantList booked =
        database().select(R"(SELECT "Kolumna","Netto" FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1)", {entry}).value(0);
    EXPECT_EQ(booked, QVariantList({13, 200})) << "a cost of the ledger";

    // The document is detached from its ledger entry before it is removed. The write-off itself
    // survives, still "done 200.00", and only lacks a document, so the next joint run creates one
    // again. `months` has to be refreshed because the change was made in another table.
    database().exec(R"(UPDATE firm."DOWWEW" SET "@I_KSIEGI"=NULL)");
    QzTable &dowwew = dataModule<TKsDM>().tblDowWew;
    dowwew.EnsureOpen();
    dowwew.remove();
    months.refresh();
    EXPECT_EQ(shown(201402, 201402), "201402 200.00 done 200.00");
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    EXPECT_EQ(internalDocuments().size(), 1);
}

TEST_F(Assets, ABookedWriteOffIsToldBeforeItGoes)
{
    addAsset();
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    goToMonth(2014, 2);
    const QString number = months["Nr dowodu"].asString();
    // An amount that a document holds can't be overwritten in place; it has to be undone first,
    // which asks the user.
    months.edit();
    months["Amortyzacja"] = 100;
    EXPECT_THAT([&] { months.post(); }, ThrowsMessage<Error>(HasSubstr("jest ujęty na dowodzie")));
    months.cancel();
    // This Yes is queued for the successful undo further down. The attempt in the closed period
    // throws before it asks anything, so the reply is still there afterwards and `user.take()`
    // shows a single question.
    user.answer(Answer::Yes);
    WorkDates dates = session().dates();
    dates.generalClose = QDate(2014, 2, 28);
    session().setDates(dates);
    EXPECT_THROW(module.UndoAssetWriteOff({2014, 2}, BothTracks), Error) << "its cost stands in closed books";
    dates.generalClose = {};
    session().setDates(dates);
    module.UndoAssetWriteOff({2014, 2}, BothTracks);
    EXPECT_EQ(user.take(),
              "? Chcesz usunąć odpis, który jest już ujęty na dowodzie wewnętrznym nr " + number
                  + ". \rUsunięcie odpisu nie spowoduje modyfikacji tego dowodu. Kontynuować?");
    // Undoing clears the write-off and its link to the document but leaves the document, as the
    // question said.
    EXPECT_EQ(shown(201402, 201402), "201402 200.00");
    EXPECT_TRUE(months["Nr dowodu"].isNull());
    EXPECT_EQ(internalDocuments().size(), 1);
}

TEST_F(Assets, AClearedWriteOffForgetsItsDocument)
{
    addAsset();
    user.answer(Answer::Yes);
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::Joint);
    goToMonth(2014, 2);
    // Two replies, because clearing February both takes March along and touches write-offs that
    // are on documents.
    user.answer(Answer::Yes);
    user.answer(Answer::Yes);
    typeInto("Amortyzacja", {});
    EXPECT_TRUE(months["Nr dowodu"].isNull()) << "what is written off now may be another amount";
    typeInto("Amortyzacja", 150);
    EXPECT_EQ(shown(201402, 201403), "201402 200.00 done 150.00; 201403 200.00");
}

// In a closed period a write-off with a document can't be removed at all: both the grid and the
// undo for all assets throw. One without a document has no cost in the books, so closing only
// leads to a question, where No aborts and Yes removes it.
TEST_F(Assets, AClosedMonthKeepsWhatItsDocumentsBook)
{
    addAsset();
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    closeUpTo("31.3.2014");
    goToMonth(2014, 2);
    months.edit();
    months["Amortyzacja"].clear();
    EXPECT_THAT([&] { months.post(); }, ThrowsMessage<Error>(HasSubstr("jest zamknięty")));
    months.cancel();
    EXPECT_THROW(module.UndoMonthWriteOffs(assets, {2014, 2}, BothTracks), Error);

    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::None); // an asset entered late catches up so
    user.take();
    for (const Answer answer : {Answer::No, Answer::Yes}) {
        user.answer(answer);
        if (answer == Answer::No)
            EXPECT_THROW(module.UndoAssetWriteOff({2014, 3}, BothTracks), AbortError);
        else
            module.UndoAssetWriteOff({2014, 3}, BothTracks);
        EXPECT_EQ(user.take(),
                  "? Nie powinieneś usuwać tej pozycji.\rOkres do daty 31-03-2014 (włącznie) jest zamknięty. "
                  "Kontynuować?");
        EXPECT_EQ(shown(201403, 201403), answer == Answer::No ? "201403 200.00 done 200.00" : "201403 200.00");
    }
}

// The second asset lacks February and March, whose documents would fall into the closed period.
// The whole run for April is refused, with the asset and its months named, and no document is made
// for the other asset either: the count stays at 2.
TEST_F(Assets, AnAssetThatLacksAClosedMonthIsNamedWithAWayOut)
{
    addAsset();
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::Joint);
    addAsset(6000, "Wózek");
    closeUpTo("31.3.2014");
    user.answer(Answer::Yes);
    EXPECT_THAT(
        [&] {
            module.writeOffMonth(assets, {2014, 4}, WriteOffDocuments::Joint);
        },
        ThrowsMessage<Error>(
            "Nie można utworzyć dowodów wewnętrznych z odpisami za miesiące okresu zamkniętego do 31-03-2014 "
            "(włącznie):\r- WÓZEK (LUTY 2014 - MARZEC 2014)\r\rZmień datę zamknięcia (F12) albo wykonaj "
            "najpierw odpisy za miesiąc MARZEC 2014 bez dowodów."));
    EXPECT_EQ(internalDocuments().size(), 2);

    // This is the way out that the message describes: catch up to March without documents, then
    // book April as usual, 200 + 100 = 300.00.
    user.answer(Answer::Yes);
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::None);
    module.writeOffMonth(assets, {2014, 4}, WriteOffDocuments::Joint);
    EXPECT_THAT(shownDocuments(), HasSubstr("2014-04-30 13 300.00"));
}

TEST_F(Assets, WhatIsStillInADocumentIsNotBookedTwiceUnasked)
{
    for (const char *name : {"Prasa", "Tokarka"})
        addAsset(12000, name);
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    // Undoes one asset's February and writes it off again without a document. The amount is then
    // unlinked, although document 1/2014 still holds it.
    const auto takeBack = [this] {
        goToMonth(2014, 2);
        user.answer(Answer::Yes);
        module.UndoAssetWriteOff({2014, 2}, BothTracks);
        module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::None);
        user.take();
    };
    // Yes leaves the amount on document 1/2014, so February stays at 400.00 and is not booked a
    // second time; March gets its own 400.00.
    takeBack();
    user.answer(Answer::Yes);
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::Joint);
    EXPECT_EQ(user.take(),
              "? Odpisy, które wykonujesz ponownie, są nadal ujęte na dowodach wewnętrznych:\r- nr 1/2014 za LUTY "
              "2014\rNowy dowód zaliczyłby je do kosztów drugi raz. Pozostawić je na tych dowodach?");
    EXPECT_EQ(user.byDefault, Answer::Yes);
    EXPECT_EQ(shownDocuments(), "2014-02-28 13 400.00; 2014-03-31 13 400.00");

    // One more reply than the first time, as March is now written off too and goes with February.
    user.answer(Answer::Yes); // March goes, too
    takeBack();
    QzTable &dowwew = dataModule<TKsDM>().tblDowWew;
    dowwew.EnsureOpen();
    dowwew.Locate("Nr dowodu", {"1/2014"});
    dowwew.remove();
    user.take();
    // With the document removed nothing can be booked twice, so no question comes. The new
    // document holds February of both assets, 400.00 again.
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    EXPECT_EQ(user.take(), "") << "the document is gone";
    EXPECT_THAT(shownDocuments(), StartsWith("2014-02-28 13 400.00; "));
}

// A write-off done again is linked back to the document that still holds its amount, whether that
// document is joint or of one asset. The list of documents stays as it was, and the later run for
// April finds nothing without a document.
TEST_F(Assets, AWriteOffDoneAgainBelongsToTheDocumentThatHoldsIt)
{
    for (const char *name : {"Prasa", "Tokarka"})
        addAsset(12000, name);
    for (const auto &[month, kind] :
         {std::pair(2, WriteOffDocuments::Joint), std::pair(3, WriteOffDocuments::OneEach)}) {
        module.writeOffMonth(assets, {2014, month}, kind);
        const std::string before = shownDocuments();
        goToMonth(2014, month);
        const QString number = months["Nr dowodu"].asString();
        EXPECT_NE(number, "");
        user.answer(Answer::Yes);
        module.UndoAssetWriteOff({2014, month}, BothTracks);
        // The name or the inventory number changes in between, so finding the document again can't
        // depend on the texts that were put into it.
        assets.edit();
        assets[month == 2 ? "Nazwa" : "Nr ewidencyjny"] = "inaczej";
        assets.post();
        user.take();
        goToMonth(2014, month);
        user.answer(Answer::Yes);
        user.answer(Answer::Yes);
        module.WriteOffAsset(BothTracks);
        EXPECT_THAT(user.take().toStdString(),
                    HasSubstr(("są nadal ujęte na dowodach wewnętrznych:\r- nr " + number + " za ").toStdString()));
        goToMonth(2014, month);
        EXPECT_EQ(months["Nr dowodu"].asString(), number);
        EXPECT_EQ(shownDocuments(), before);
    }
    module.writeOffMonth(assets, {2014, 4}, WriteOffDocuments::Joint);
    EXPECT_EQ(user.take(), "") << "no earlier month lacks its document";
}

/// By mistake it was a one-off for a while.
TEST_F(Assets, AMonthThatWasNotPlannedForAWhileRemembersItsDocument)
{
    addAsset();
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    user.answer(Answer::Yes);
    module.UndoMonthWriteOffs(assets, {2014, 2}, BothTracks);
    const auto choose = [&](DepreciationMethod method) {
        assets.edit();
        assets["Metoda"] = int(method);
        assets.post();
    };
    // As a one-off the asset has no row for February 2014 any more, yet the link between that
    // month and its document has to outlast the row. Refusing the question about the document
    // stops the removal of the asset.
    choose(DepreciationMethod::OneOff);
    EXPECT_FALSE(goToMonth(2014, 2));
    user.take();
    user.answer(Answer::No);
    EXPECT_THROW(assets.remove(), AbortError) << "its document isn't forgotten, either";
    EXPECT_TRUE(user.take().contains("utworzono 1 dowodów wewnętrznych"));
    choose(DepreciationMethod::StraightLine);
    // Back on the straight-line plan, February is recognised as held by 1/2014. Yes leaves it
    // there, so there is still just one document of 200.00.
    user.answer(Answer::Yes);
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    EXPECT_TRUE(user.take().contains("są nadal ujęte na dowodach wewnętrznych:\r- nr 1/2014"));
    EXPECT_EQ(shownDocuments(), "2014-02-28 13 200.00");
}

/// Left there, the difference would be no cost.
TEST_F(Assets, AWriteOffDoneAgainWithAnotherAmountLeavesItsDocument)
{
    addAsset();
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    goToMonth(2014, 2);
    user.answer(Answer::Yes);
    module.UndoAssetWriteOff({2014, 2}, BothTracks);
    goToMonth(2014, 2);
    // The new plan of 150 no longer matches the 200.00 on document 1/2014, so the write-off can't
    // simply be linked to it again. No aborts before anything is booked; Yes adds a document of
    // 150.00 and leaves the old one as it is.
    months.edit();
    months["Plan"] = 150;
    months.post();
    user.take();
    for (const Answer answer : {Answer::No, Answer::Yes}) {
        user.answer(answer);
        if (answer == Answer::No)
            EXPECT_THROW(module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint), AbortError);
        else
            module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
        EXPECT_TRUE(user.take().contains("mają teraz inną kwotę niż na swoich dowodach wewnętrznych:\r- nr 1/2014"));
        EXPECT_EQ(shownDocuments(),
                  answer == Answer::No ? "2014-02-28 13 200.00" : "2014-02-28 13 200.00; 2014-02-28 13 150.00");
    }
}

TEST_F(Assets, AWriteOffWhoseCostWasCancelledGetsANewDocument)
{
    addAsset();
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    goToMonth(2014, 2);
    user.answer(Answer::Yes);
    module.UndoAssetWriteOff({2014, 2}, BothTracks);
    // The -200 in the same column cancels the first document, so booking the month again is right
    // this time: 200 - 200 + 200 leaves a cost of 200. The write-off is then linked to the third
    // document, and the run for March has nothing to ask.
    storeInternalDocument({.date = {2014, 2, 28}, .positions = {{13, -200}}});
    user.answer(Answer::No); // the first document doesn't make it a cost any more
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::Joint);
    EXPECT_EQ(shownDocuments(), "2014-02-28 13 200.00; 2014-02-28 13 -200.00; 2014-02-28 13 200.00");
    goToMonth(2014, 2);
    EXPECT_EQ(months["Nr dowodu"].asString(), "3/2014");
    user.take();
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::Joint);
    EXPECT_EQ(user.take(), "");
}

// Write-offs made without documents are offered by a later run that books. The sum in the question
// is 2 × 200,00 = 400,00. After No only April is booked, but the offer comes again.
TEST_F(Assets, WhatEarlierRunsLeftOutIsOffered)
{
    const QString question = "? Wcześniejsze odpisy (LUTY 2014 - MARZEC 2014) na kwotę 400,00 nie są ujęte na żadnym "
                             "dowodzie wewnętrznym.\rJeżeli zaksięgowano je inaczej, nowe dowody zaliczyłyby je do "
                             "kosztów drugi raz.\rUtworzyć dowody także za te miesiące?";
    addAsset();
    user.answer(Answer::Yes);
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::None);
    user.take();
    user.answer(Answer::No);
    module.writeOffMonth(assets, {2014, 4}, WriteOffDocuments::Joint);
    EXPECT_EQ(user.take(), question);
    EXPECT_EQ(shownDocuments(), "2014-04-30 13 200.00");
    goToMonth(2014, 4);
    user.answer(Answer::Yes);
    // April is already written off and booked, so this call has only the earlier months to deal
    // with. It returns true and adds one document for each of them.
    EXPECT_TRUE(module.WriteOffAsset(BothTracks));
    EXPECT_EQ(user.take(), question) << "the month itself is done";
    EXPECT_EQ(shownDocuments(), "2014-02-28 13 200.00; 2014-03-31 13 200.00; 2014-04-30 13 200.00");
}

TEST_F(Assets, ARunThatBeganInAYearOffersWhatThatYearLeftOut)
{
    // The entry makes the books begin in 2014. The run for January 2015 also fills in May to
    // December 2014, and because it starts in that year it offers the February and March left out
    // there.
    storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Rozchod") VALUES(1,'2014-01-02',5))");
    addAsset();
    user.answer(Answer::Yes);
    module.writeOffMonth(assets, {2014, 3}, WriteOffDocuments::None);
    user.answer(Answer::No);
    module.writeOffMonth(assets, {2014, 4}, WriteOffDocuments::Joint);
    user.take();
    user.answer(Answer::Yes);
    user.answer(Answer::Yes);
    module.writeOffMonth(assets, {2015, 1}, WriteOffDocuments::Joint);
    EXPECT_THAT(user.take().toStdString(), HasSubstr("Wcześniejsze odpisy (LUTY 2014 - MARZEC 2014)"));
    EXPECT_THAT(shownDocuments(), StartsWith("2014-02-28 13 200.00; 2014-03-31 13 200.00; "));
}

TEST_F(Assets, WhatCameOverWithoutDocumentsIsLeftAlone)
{
    storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Rozchod") VALUES(1,'2014-01-02',5))");
    addAsset();
    user.answer(Answer::Yes);
    // All of 2014 is written off without documents. The user declines them once, in the run for
    // January 2015; the run for February, which lies wholly in 2015, must not bring them up again.
    module.writeOffMonth(assets, {2014, 12}, WriteOffDocuments::None);
    user.answer(Answer::No); // asked once
    module.writeOffMonth(assets, {2015, 1}, WriteOffDocuments::Joint);
    user.take();
    module.writeOffMonth(assets, {2015, 2}, WriteOffDocuments::Joint);
    EXPECT_EQ(user.take(), "");
}

TEST_F(Assets, TheLastMonthOfAPlanIsNotForgotten)
{
    storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Rozchod") VALUES(1,'2014-01-02',5))");
    addAsset(300); // 5.00 a month until January 2019
    user.answer(Answer::Yes);
    module.writeOffMonth(assets, {2018, 12}, WriteOffDocuments::None);
    user.take();
    user.answer(Answer::Yes);
    user.answer(Answer::No); // documents of the years before
    // February 2019 is past the end of the plan, but January 2019 is still open. The run has to
    // pick it up and date the document by the month written off, not by the month asked for.
    module.writeOffMonth(assets, {2019, 2}, WriteOffDocuments::Joint);
    EXPECT_EQ(shownDocuments(), "2019-01-31 13 5.00");
}

TEST_F(Assets, WhatWasBoughtAfterLastDecembersRunIsWrittenOffInThisOne)
{
    assets.append();
    assets["Nazwa"] = "Wiertarka";
    assets["@I_KST"] = 741;
    assets["Metoda"] = int(DepreciationMethod::OneOff);
    assets["Data przyjecia"] = day("30.12.2014");
    assets["Wartosc poczatkowa"] = 2400;
    assets.post();
    // The single write-off of 2400 belongs to December 2014, a year before the month of the run.
    // It must be caught up all the same, although no month of 2015 has a plan.
    user.answer(Answer::Yes); // December is missing
    module.writeOffMonth(assets, {2015, 12}, WriteOffDocuments::None);
    EXPECT_EQ(assets["Dotychczasowy odpis"].asCurrency(), 2400);
    user.take();
}

TEST_F(Assets, OnlyTheCostOfASeparateTrackIsBooked)
{
    assets.append();
    assets["Nazwa"] = "Samochód";
    assets["@I_KST"] = 741;
    assets["Wartosc poczatkowa"] = 200000;
    assets["Oddzielna amortyzacja"] = true;
    assets["Wartosc poczatkowa P"] = 150000;
    assets.post();
    // The tax value gives 150000 / 60 = 2500.00 a month, and only that is booked as a cost; the
    // larger balance value doesn't show in the document's amount.
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::OneEach);
    EXPECT_EQ(shownDocuments(), "2014-02-28 13 2500.00");
    const auto number = [this] {
        goToMonth(2014, 2);
        return months["Nr dowodu"].asString();
    };
    EXPECT_EQ(number(), "1/2014");
    user.answer(Answer::Yes);
    // Undoing the tax track alone is enough to drop the document number, since the document holds
    // the tax amount.
    module.UndoAssetWriteOff({2014, 2}, InTax);
    EXPECT_EQ(number(), "") << "what is written off now may be another amount";
    const QString text = database().value(R"(SELECT "Tresc" FROM firm."DOWWEW")").toString();
    EXPECT_THAT(text.toStdString(), HasSubstr("PODATKOWO:"));
}

// The description of a document is rewritten when an operation it describes is corrected: 12000 +
// 36000 = 48.000,00 becomes 12000 + 3600 = 15.600,00. A text that the user has typed over is left
// alone, so the later change to 4800 doesn't touch it.
TEST_F(Assets, ADocumentFollowsTheValueThatIsPutRight)
{
    addAsset();
    addOperation(OperationKind::Improvement, {2014, 2, 28}, 36000); // ten times too much
    module.writeOffMonth(assets, {2014, 2}, WriteOffDocuments::OneEach);
    const auto textAfter = [this](Currency value) {
        user.answer(Answer::Yes); // the month is written off
        operations.edit();
        operations["Wartosc"] = value;
        operations.post();
        return database().value(R"(SELECT "Tresc" FROM firm."DOWWEW")").toString().toStdString();
    };
    EXPECT_THAT(textAfter(3600), testing::AllOf(HasSubstr("|15.600,00|"), testing::Not(HasSubstr("48.000,00"))));
    database().exec(R"(UPDATE firm."DOWWEW" SET "Tresc"='wpisane')");
    EXPECT_EQ(textAfter(4800), "wpisane");
}

TEST_F(Assets, TheCostOfATrackIsBookedWhenTheOtherHasNoPlan)
{
    assets.append();
    assets["Nazwa"] = "Wiertarka";
    assets["@I_KST"] = 741;
    assets["Wartosc poczatkowa"] = 2400;
    assets["Oddzielna amortyzacja"] = true;
    assets["Metoda"] = int(DepreciationMethod::OneOff); // by the books at once, for taxes in five years
    assets.post();
    // January has only the one-off in the balance track, which is no tax cost and gives no
    // document. February and March each book 2400 / 60 = 40.00 for taxes, though the balance track
    // has no plan left by then.
    for (const int month : {1, 2, 3})
        module.writeOffMonth(assets, {2014, month}, WriteOffDocuments::Joint);
    EXPECT_EQ(shownDocuments(), "2014-02-28 13 40.00; 2014-03-31 13 40.00");
}

// The opening depreciation is the closing one less this month's write-off: 400 - 200 = 200,00. The
// rate is 400 / 12000 = 3,33% and the book value 12000 - 400 = 11.600,00. Lines are separated by a
// carriage return, replaced here so that the result can be compared with a raw string.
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

TEST_F(Assets, AWriteOffThatAColleagueBooksMeanwhileKeepsTheAmountOfItsDocument)
{
    // Stands in for a colleague who works while a question is open: the override links March to a
    // document before it answers Yes. The link has to be checked again after the question, or the
    // 500 would differ from the amount already on the document.
    struct Asked : AgreeingUser { // whether February is written off, too
        Answer confirm(const QString &, Buttons, Answer) override
        {
            database().exec(R"(UPDATE firm."AMORTST" SET "@I_NR_DOWODU"=1 WHERE "Miesiac"=3)");
            return Answer::Yes;
        }
    };
    addAsset();
    ASSERT_TRUE(goToMonth(2014, 3));
    const Asked asked;
    EXPECT_THAT([this] { typeInto("Amortyzacja", 500); },
                testing::ThrowsMessage<Error>(testing::HasSubstr("Inny użytkownik ujął tymczasem")));
}

TEST_F(Assets, AWriteOffStaysThatAColleagueBooksOrClosesDuringTheQuestion)
{
    // Runs the statement in `meanwhile` while the question is open, so each case below can choose
    // what the colleague changes.
    struct Asked : AgreeingUser { // whether later ones go, too
        Answer confirm(const QString &, Buttons, Answer) override
        {
            database().exec(meanwhile);
            return Answer::Yes;
        }
        QString meanwhile;
    } asked;
    addAsset();
    goToMonth(2014, 3);
    module.writeOffMonth(assets, {2014, 4}, WriteOffDocuments::None);
    const auto all = shown(201402, 201404);
    // Tries the three ways of removing March: for one asset, for all assets and by clearing the
    // field. Each has to throw with `why` and leave every month as it was. `months.cancel()` ends
    // the edit left open by the third way. The updates then reset the links and the closing date
    // for the next attempt; as all write-offs were made without documents, no real link is lost.
    const auto refused = [&](const char *why) {
        for (const std::function<void()> &undo :
             std::initializer_list<std::function<void()>>{[&] {
                                                              module.UndoAssetWriteOff({2014, 3}, BothTracks);
                                                          },
                                                          [&] {
                                                              module.UndoMonthWriteOffs(assets, {2014, 3}, BothTracks);
                                                          },
                                                          [&] {
                                                              goToMonth(2014, 3);
                                                              typeInto("Amortyzacja", {});
                                                          }}) {
            EXPECT_THAT(undo, testing::ThrowsMessage<Error>(HasSubstr(why)));
            months.cancel();
            EXPECT_EQ(shown(201402, 201404), all);
            database().exec(R"(UPDATE firm."AMORTST" SET "@I_NR_DOWODU"=NULL)");
            database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"=NULL)");
        }
    };
    // The colleague books April, not March. Removing March would take April along, so the check
    // has to cover the later months too.
    asked.meanwhile = R"(UPDATE firm."AMORTST" SET "@I_NR_DOWODU"=1 WHERE "Miesiac"=4)";
    refused("Inny użytkownik ujął tymczasem");
    asked.meanwhile = R"(UPDATE bin."FIRM" SET "CloseDate"='2014-03-31')";
    refused("Inny użytkownik zamknął tymczasem");
    // Closing only up to February doesn't concern March, so this time the removal goes through.
    asked.meanwhile = R"(UPDATE bin."FIRM" SET "CloseDate"='2014-02-28')";
    module.UndoAssetWriteOff({2014, 3}, BothTracks);
    EXPECT_THAT(shown(201402, 201404), Not(HasSubstr("201403 200.00 done")));
}
