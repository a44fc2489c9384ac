// An internal document as its user types it.

#include "core/program.h"
#include "data/closingdates.h"
#include "internal/internalfixture.h"
#include "internal/posting.h"
#include "ledger/booking.h"
#include "support/colleague.h"
#include "support/cutoff.h"
#include "support/searches.h"

using testing::HasSubstr;

struct TypedDocumentTest : InternalTest {
    TypedDocumentTest() { documents.tblDowWew.EnsureOpen(); }
    void begin(QDate date)
    {
        document.append();
        document["Data"] = date;
        document["Tresc"] = "Rozliczenie";
    }
    void add(int column, Currency amount, const char *description = "")
    {
        positions.append();
        positions["@IKolumna"] = column;
        positions["Kwota"] = amount;
        positions["Opis"] = description;
        positions.post();
    }
    std::string numbers() { return stored(R"(SELECT "Nr dowodu" FROM firm."DOWWEW" ORDER BY "@I")"); }

    QzTable &document = documents.tblDowWew, &positions = documents.tblDWPoz;
};

TEST_F(TypedDocumentTest, FollowsItsPositionsIntoTheLedgerAndBack)
{
    entry(EntryKind::Sale, "FS 1", {2014, 3, 3}, 7, {{"Lp", 1}});
    entry(EntryKind::Sale, "FS 2", {2014, 3, 5}, 7, {{"Lp", 2}});
    begin({2014, 3, 4});
    add(7, 100);
    add(13, 30, "paliwo");
    add(13, 12.345_zl);
    EXPECT_EQ(document["Kwota"].asCurrency(), 57.65_zl);
    document.post();
    const StoredInternalDocument made{document["@I"].asInteger()};
    EXPECT_EQ(this->InternalTest::document(made), "1/2014 2014-03-04 0 57.65 różne / 7 100 / 13 30 paliwo / 13 12.35");
    EXPECT_EQ(document["JestOpisWPozycjach"].asBoolean(), true);

    EXPECT_EQ(booked(made.id), "11 2014-03-04 1/2014 2 100 42.35 57.65: 7 100\n13 30\n13 12.35");
    EXPECT_EQ(document["Lp"].asInteger(), 2) << "shown at once";
    EXPECT_EQ(stored(R"(SELECT "Lp","Nr dowodu" FROM firm."KSIEGA" ORDER BY "Lp")"), "1 FS 1\n2 1/2014\n3 FS 2");
    EXPECT_THROW(positions.edit(), AbortError) << "what is in the ledger stands";
    EXPECT_THROW(document.remove(), Error);

    open();
    entries.Locate("@I", {document["@I_KSIEGI"].asInteger()});
    entries.remove();
    document.refresh();
    EXPECT_TRUE(document["Lp"].isNull());
    EXPECT_EQ(booked(made.id), "11 2014-03-04 1/2014 2 100 42.35 57.65: 7 100\n13 30\n13 12.35");
}

TEST_F(TypedDocumentTest, HasTheNextNumberOfItsYear)
{
    const auto store = [this](QDate date, int number = 0) {
        begin(date);
        if (number > 0)
            document["Nr kolejny"] = number;
        add(13, 1);
        document.post();
    };
    store({2014, 1, 5});
    store({2014, 1, 6}, 5);
    store({2014, 1, 7});
    store({2013, 12, 30}, 6);
    EXPECT_EQ(numbers(), "1/2014\n5/2014\n6/2014\n6/2013");
    document.edit();
    document["Data"] = QDate(2014, 2, 1); // where 6 is taken
    EXPECT_EQ(document["Nr dowodu"].asString(), "7/2014");
    document["Data"] = QDate(2013, 2, 1);
    EXPECT_EQ(document["Nr dowodu"].asString(), "7/2013");
    document["Nr kolejny"] = 6;
    document.post();

    begin({2014, 3, 1});
    EXPECT_EQ(document["Nr dowodu"].asString(), "7/2014");
    storeInternalDocument({.date = {2014, 3, 1}, .positions = {{13, 5}}}); // somebody else takes it
    add(13, 1);
    document.post();
    EXPECT_EQ(document["Nr dowodu"].asString(), "8/2014");
    begin({2014, 3, 2});
    document["Nr kolejny"] = 5;
    add(13, 1);
    EXPECT_EQ(refusal([this] { document.post(); }), "Numer 5 już istnieje.");
    document["Nr kolejny"].clear();
    EXPECT_EQ(document["Nr dowodu"].asString(), "9/2014");
    document.post();
}

TEST_F(TypedDocumentTest, TellsAClosedMonthAtOnce)
{
    WorkDates dates = session().dates();
    dates.generalClose = dates.date;
    session().setDates(dates);
    const auto tells = [this] { return user.take().contains("(włącznie) jest zamknięty"); };
    document.append();
    EXPECT_EQ(document["Data"].asDate(), dates.date.addDays(1));
    EXPECT_FALSE(tells());
    document["Data"] = dates.date;
    EXPECT_TRUE(tells());
    document.cancel();
}

TEST_F(TypedDocumentTest, AsksForWhatIsMissing)
{
    document.append();
    user.answer(Answer::No);
    EXPECT_THROW(document.post(), AbortError);
    EXPECT_EQ(user.take(), "? Nieokreślone pola w oknie DOWODY WEWNĘTRZNE:\r- Treść\r- Kwota\r\r\rKontynuować?");
    EXPECT_EQ(refusal([this] { add(8, 10); }), "Nie można wybrać kolumny dotyczącej rejestru vat.");
    positions.cancel();
    positions.append();
    EXPECT_EQ(refusal([this] { positions.post(); }),
              "Nieokreślone pola w POZYCJI dowodu wewnętrznego:\r- Kwota\r- Kolumna\r");
    positions.cancel();
    add(13, 10);
    document.cancel();
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."DWPOZ")"), "0") << "a new document goes with its positions";
}

TEST_F(TypedDocumentTest, KeepsThePositionsThatTheProgramMade)
{
    const auto made =
        storeInternalDocument({.kind = InternalKind::BadDebts, .date = {2014, 3, 1}, .positions = {{13, 5}}});
    document.Locate("@I", {made.id});
    EXPECT_THAT(refusal([this] { positions.append(); }), HasSubstr("nie można dodawać nowych pozycji"));
    documents.KindPositionsLocked = true;
    EXPECT_THROW(positions.remove(), AbortError);
    EXPECT_FALSE(document.isEditing());
    documents.KindPositionsLocked = false;
    positions.edit();
    positions["Opis"] = "uwaga";
    positions.post();
    EXPECT_THROW(document.cancel(), Error) << "they are stored already";
    document.post();
}

TEST_F(TypedDocumentTest, IsGivenUpOnceItsMonthIsClosed)
{
    begin({2014, 3, 4});
    add(13, 30, "paliwo");
    storeUncounted(R"(INSERT INTO firm."KNTRKTKS"("@I","Kontrakt") VALUES(4,'DOM'))");
    add(13, 20, "olej");
    positions.edit();
    positions["@IKontrakt"] = 4;
    positions.post();
    document.post();
    const auto all = [] {
        return stored(R"(SELECT "@UC" FROM firm."KNTRKTKS")") + '\n'
            + stored(R"(SELECT "Nr dowodu","Kwota","Kolumna","JestOpisWPozycjach" FROM firm."DOWWEW")") + '\n'
            + stored(R"(SELECT * FROM firm."DWPOZ" ORDER BY "@I")");
    };
    const std::string before = all();
    const auto changes = {+[](TypedDocumentTest &t) { t.positions.remove(); },
                          +[](TypedDocumentTest &t) {
                              t.positions.edit();
                              t.positions["Kwota"] = 50;
                              t.positions.post();
                          },
                          +[](TypedDocumentTest &t) { t.add(7, 5); }};
    positions.BeforeDeleteConfirmation = false;
    for (const auto change : changes) {
        positions.first();
        change(*this);
        EXPECT_THROW(document.cancel(), Error) << "it can be stored";
        database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"='2014-03-31')");
        followClosingDates(); // as the program does every now and then
        EXPECT_THROW(document.post(), Error);
        EXPECT_NE(all(), before);
        document.cancel();
        EXPECT_EQ(all(), before);
        EXPECT_EQ(document["Kwota"].asCurrency(), -50);
        EXPECT_EQ(positions.recordCount(), 2);
        database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"=NULL)");
        followClosingDates();
    }
    begin({2014, 3, 5});
    add(13, 1);
    database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"='2014-03-31')");
    EXPECT_THROW(document.post(), Error);
    document.cancel();
    EXPECT_EQ(all(), before);
}

TEST_F(TypedDocumentTest, GivenUpNamesNoContractThatAColleagueDeletesMeanwhile)
{
    storeUncounted(R"(INSERT INTO firm."KNTRKTKS"("@I","Kontrakt") VALUES(4,'DOM'))");
    begin({2014, 3, 4});
    add(13, 30);
    const auto setContract = [&](const QVariant &contract) {
        positions.edit();
        positions["@IKontrakt"].setValue(contract);
        positions.post();
    };
    setContract(4);
    document.post();
    setContract({});
    database().exec(R"(DELETE FROM firm."KNTRKTKS")");
    database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"='2014-03-31')"); // else it could be stored
    followClosingDates();
    document.cancel();
    EXPECT_EQ(stored(R"(SELECT "Kwota","@IKontrakt" FROM firm."DWPOZ")"), "30 -");
}

TEST_F(TypedDocumentTest, IsBookedWithoutAContractThatWasDeletedMeanwhile)
{
    storeUncounted(R"(INSERT INTO firm."KNTRKTKS"("@I","Kontrakt") VALUES(4,'DOM'),(5,'LAS'))");
    begin({2014, 3, 4});
    for (const int contract : {4, 5}) {
        add(13, 30);
        positions.edit();
        positions["@IKontrakt"] = contract;
        positions.post();
    }
    document.post();
    database().exec(R"(DELETE FROM firm."KNTRKTKS" WHERE "@I"=4)");
    bookInternalDocument(document["@I"].asInteger());
    EXPECT_EQ(stored(R"(SELECT "@IKontrakt" FROM firm."KSIEGPOZ" ORDER BY "@I")"), "-\n5");
}

TEST_F(TypedDocumentTest, IsNotBookedWhileAColleagueCorrectsIt)
{
    begin({2014, 3, 4});
    add(13, 30, "paliwo");
    add(13, 20, "olej");
    document.post();
    const int id = document["@I"].asInteger();
    workBeside(
        [id](const auto &) {
            auto &his = dataModule<TKsDM>();
            his.tblDowWew.EnsureOpen();
            his.tblDowWew.Locate("@I", {id});
            his.tblDWPoz.BeforeDeleteConfirmation = false;
            his.tblDWPoz.remove();
        },
        [id](const auto &wait) {
            wait();
            EXPECT_THAT(refusal([id] { bookInternalDocument(id); }), HasSubstr("User: USER2"));
        });
}

/// Its entry would stay, and the same cost could be booked again.
TEST_F(TypedDocumentTest, IsNotDeletedWhenAColleagueBookedItDuringTheQuestion)
{
    const int id =
        storeInternalDocument(
            {.kind = InternalKind::FarmPurchases, .date = {2014, 3, 31}, .content = "Vat RR", .positions = {{13, 70}}})
            .id;
    workBeside([id](const auto &) { bookInternalDocument(id); },
               [&](const auto &wait) {
                   QzTable &document = dataModule<TKsDM>().tblDowWew;
                   document.EnsureOpen();
                   document.Locate("@I", {id});
                   document.BeforeDeleteConfirmation = false;
                   struct Asked : AgreeingUser {
                       std::function<void()> meanwhile;
                       Answer confirm(const QString &question, Buttons, Answer) override
                       {
                           if (question.startsWith("Usunięcie dowodu"))
                               meanwhile();
                           return Answer::Yes;
                       }
                   } asked;
                   asked.meanwhile = wait;
                   EXPECT_THAT(refusal([&] { document.remove(); }), HasSubstr("zaksięgował tymczasem"));
                   EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."DOWWEW")"), "1");
               });
}

using DocumentCutOff = CutOff;

/// Half of its positions would stand in the ledger.
TEST_F(DocumentCutOff, IsNotBookedWhileItsTypistMayComeBack)
{
    OtherProcess elsewhere([this](const OtherProcess::Line &office) {
        office.await();
        openBooksAs(2);
        EXPECT_THAT([] { bookInternalDocument(1); },
                    testing::ThrowsMessage<Error>(HasSubstr("Dowód wewnętrzny nr 1/2014 wpisywał ktoś")));
        if (HasFailure())
            throw Error("not as expected");
    });
    openBooksAs(1);
    makeBookkeepersFirm();
    QzTable &document = dataModule<TKsDM>().tblDowWew, &positions = dataModule<TKsDM>().tblDWPoz;
    document.EnsureOpen();
    document.BeforePostConfirmation = positions.BeforeDeleteConfirmation = false;
    document.append();
    document["Data"] = QDate(2014, 3, 4);
    document["Tresc"] = "Rozliczenie";
    for (const int column : {7, 13}) {
        positions.append();
        positions["@IKolumna"] = column;
        positions["Kwota"] = 10 * column;
        positions.post();
    }
    document.post();
    document.edit();
    positions.remove();
    breakOwnLine();
    elsewhere.tell();
    EXPECT_TRUE(elsewhere.finished());
}

TEST_F(TypedDocumentTest, ACopyHasItsPositionsAndIsNotBooked)
{
    begin({2014, 3, 4});
    add(13, 30, "paliwo");
    document.post();
    bookInternalDocument(document["@I"].asInteger());
    const auto paste = [this] {
        document.FillFromBuffer = true;
        document.append();
        document.FillFromBuffer = false;
        document.post();
    };
    documents.copyDocument();
    paste();
    EXPECT_EQ(stored(R"(SELECT "Nr dowodu","Kwota","Lp","@I_KSIEGI" FROM firm."DOWWEW" ORDER BY "@I")"),
              "1/2014 -30 1 1\n2/2014 -30 - -");
    EXPECT_EQ(stored(R"(SELECT "Kwota","Opis" FROM firm."DWPOZ" ORDER BY "@I")"), "30 paliwo\n30 paliwo");
    documents.copyDocument();
    document.BeforeDeleteConfirmation = false;
    document.remove(); // to have it in another month, or in another firm
    paste();
    EXPECT_EQ(stored(R"(SELECT "Kwota","Opis" FROM firm."DWPOZ" ORDER BY "@I")"), "30 paliwo\n30 paliwo");
    setFirm("Ksiegowosc", 1); // its books have no such column
    documents.copyDocument();
    user.answer(Answer::Yes); // without an amount
    paste();
    EXPECT_EQ(stored(R"(SELECT "Kwota","Opis" FROM firm."DWPOZ" ORDER BY "@I")"), "30 paliwo\n30 paliwo");
}

TEST_F(TypedDocumentTest, OfACostThatALumpSumDoesNotCountTheLedgerHasNoNumber)
{
    setFirm("Ksiegowosc", 1);
    const auto made = storeInternalDocument({.date = {2014, 1, 31}, .positions = {{16, 123.45_zl}}});
    EXPECT_EQ(this->InternalTest::document(made), "1/2014 2014-01-31 0 -123.45 Pz - pozost.zakupy / 16 123.45");
    EXPECT_EQ(booked(made.id), "11 2014-01-31 1/2014 - - 123.45 -123.45: 16 123.45");
}

TEST_F(TypedDocumentTest, FollowsTheNumberOfItsEntry)
{
    const auto made = storeInternalDocument({.date = {2014, 3, 5}, .positions = {{13, 5}}});
    bookInternalDocument(made.id);
    bookEntry({.entered = {2014, 3, 1}, .number = "DW", .positions = {{13, 50}}});
    EXPECT_EQ(stored(R"(SELECT "Lp" FROM firm."DOWWEW")"), "2");
}

TEST_F(TypedDocumentTest, NothingIsHalfBooked)
{
    const auto made = storeInternalDocument({.date = {2014, 3, 1}, .positions = {{13, 5}}});
    BooksTest::begin(EntryKind::Sale, {2014, 3, 5});
    EXPECT_EQ(refusal([&] { bookInternalDocument(made.id); }),
              "Nie można zaksięgować dowodu wewnętrznego nr 1/2014, ponieważ okno KSIĘGA PRZYCHODÓW I ROZCHODÓW jest w "
              "trybie edycji.");
    entries.cancel();
    {
        Transaction together(database(), database().firmFolder());
        bookInternalDocument(made.id); // and what belongs to it fails
    }
    EXPECT_EQ(stored(R"(SELECT "@I_KSIEGI","Lp" FROM firm."DOWWEW")"), "- -");
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."KSIEGA")"), "0");
    database().exec(R"(UPDATE firm."DOWWEW" SET "Lp"=5)");
    EXPECT_THAT(refusal([&] { bookInternalDocument(made.id); }), HasSubstr("ręcznie określono pole LP"));
}

/// Whatever window they began from.
TEST_F(TypedDocumentTest, WhoMayAddNoneMakesAndBooksNone)
{
    const auto made = storeInternalDocument({.date = {2014, 3, 1}, .positions = {{13, 5}}});
    const auto restore = qScopeGuard([] { program().applyTableRights = {}; });
    program().applyTableRights = [](QzTable &asked) { asked.MayCreate = asked.tableName() != "DOWWEW"; };
    EXPECT_THAT(refusal([] { eventNamed("Amortyzacja"); }), HasSubstr("(DOWODY WEWNĘTRZNE)"));
    program().applyTableRights = [](QzTable &asked) { asked.MayCreate = asked.tableName() != "KSIEGA"; };
    EXPECT_THAT(refusal([&] { bookInternalDocument(made.id); }), HasSubstr("(KSIĘGA PRZYCHODÓW I ROZCHODÓW)"));
}

/// Users' filters and statements ask for it.
TEST_F(InternalTest, EntriesWithoutTheirMonthGetIt)
{
    entry(EntryKind::Sale, "FS 1", {2014, 3, 31}, 7);
    entry(EntryKind::Sale, "FS 2", {2014, 12, 1}, 7, {{"@Miesiac", 11}});
    entry(EntryKind::Sale, "FS 3", {}, 7);
    documents.tblDowWew.EnsureOpen();
    EXPECT_EQ(stored(R"(SELECT "@Miesiac" FROM firm."KSIEGA" ORDER BY "@I")"), "3\n11\n-");
}

TEST_F(TypedDocumentTest, HasItsDate)
{
    storeInternalDocument({.date = {2014, 3, 1}, .positions = {{13, 5}}});
    document.refresh();
    document.edit();
    document["Data"].clear();
    EXPECT_THROW(document.post(), Error);
    document.cancel();
    EXPECT_EQ(stored(R"(SELECT "Data" FROM firm."DOWWEW")"), "2014-03-01");
}

TEST_F(TypedDocumentTest, TellsWhenTheMonthOfItsVehicleIsGone)
{
    const auto costs = [](const char *description) {
        return storeInternalDocument({.kind = InternalKind::VehicleCosts,
                                      .date = {2014, 3, 31},
                                      .description = description,
                                      .content = "Koszty",
                                      .positions = {{13, 100}}})
            .id;
    };
    const int linked = costs("ma swój miesiąc"), lost = costs("został sam");
    insert("KOSPRZEB", {{"@ISamochodu", 1}, {"Rok", 2014}, {"Miesiac", 3}, {"@IDowodu", linked}});
    EXPECT_GT(searchAllFields(document), 20);
    document.BeforeDeleteConfirmation = false;
    for (const auto &[id, told] :
         {std::pair{linked, ""}, {lost, "I DW powiązany %1 z nieistniejącym wpisem w KosztPrzeb."}}) {
        document.Locate("@I", {id});
        document.edit();
        document["Zdarzenie2"] = "za marzec";
        document.post();
        EXPECT_EQ(user.take(), QString(told).replace("%1", "jest"));
        document.remove();
        EXPECT_EQ(user.take(), QString(told).replace("%1", "był"));
    }
}
