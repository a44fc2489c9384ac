/*
 * Exercises the table of correction notes without its window: defaults on a new note, numbering,
 * copying between firms, questions before posting and data taken from the ledger. The fixture sets
 * the working year to 2014 and stores firm 1 and contractor 3; write() posts a complete note,
 * while the other tests append one and look at the fields filled in. Notes are left by cancel()
 * unless their number is being checked. Answers are queued before the call that asks.
 */
#include "contractors/kdm.h"
#include "data/dm.h"
#include "ledger/dtmksiega.h"
#include "notes/correctionnotes.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/rows.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

struct Notes : testing::Test {
    Notes()
    {
        WorkDates dates;
        dates.date = day("31.12.2014");
        dates.year = 2014;
        session().setDates(dates);
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","NazwaPelna","NIP")
                           VALUES(1,'Młyn','Młyn s.c. 00-950 Warszawa','526-000-12-46'))");
        database().exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Dane","Nip") VALUES(3,'JEŻ','Jeż S.A.','1'))");
        notes.EnsureOpen();
        notes.BeforePostConfirmation = false;
    }

    // Fills the seller, the document's number and both its dates, the fields that posting would
    // ask about, and a wrong text unlike the right one. If post() throws, the note stays open with
    // its values, and the caller can correct and post it.
    void write(const char *date, const char *wrong = "błędna")
    {
        notes.append();
        notes["Data"] = day(date);
        notes["@IKontrahent"] = 3;
        notes["@IAdresat"] = 3;
        notes["NumerDoc"] = "F 1";
        notes["DataDoc"] = day("1.5.2014");
        notes["DataSp"] = day("1.5.2014");
        notes["Bledna"] = wrong;
        notes.post();
    }

    // Opened before the module below is fetched, since members are initialised in the order they
    // are declared.
    OpenDatabase db;
    ScriptedMessages user;
    CorrectionNotes &module = dataModule<CorrectionNotes>();
    QzTable &notes = module.NotyKoT;
};

} // namespace

TEST_F(Notes, PastedInAnotherFirmNameThatFirmAsTheBuyer)
{
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","NazwaPelna") VALUES(2,'Tartak','Tartak, 81-700 Sopot'))");
    write("1.6.2014");
    // One copy serves both rounds: it is taken in firm 1 and outlives the change of firm.
    module.copyNote();
    // In firm 1 the copied wrong text stays. In firm 2 the buyer becomes Tartak, and the wrong
    // text is replaced by that firm's data as well; the seller is the same in both.
    for (const auto &[firm, buyer, wrong] :
         {std::tuple{1, "Młyn s.c. 00-950 Warszawa", "błędna"}, {2, "Tartak, 81-700 Sopot", "Tartak, 81-700 Sopot"}}) {
        notes.close();
        db.setFirm(firm);
        notes.open();
        notes.FillFromBuffer = true;
        notes.append();
        EXPECT_EQ(notes["Dane"].asString(), buyer);
        EXPECT_EQ(notes["Bledna"].asString(), wrong);
        EXPECT_EQ(notes["Sprzedawca"].asString(), "Jeż S.A.");
        notes.cancel();
        notes.FillFromBuffer = false;
    }
}

TEST_F(Notes, AreNumberedInTheirYear)
{
    // Numbers 1 and 2 of 2014 are taken, so the first note written gets 3. The one of 2015 starts
    // from 1, and going back to December 2014 continues with 4.
    database().exec(R"(INSERT INTO firm."NOTYKO"("@I","Data","@Nr") VALUES(1,'2014-05-06',1),(2,'2014-09-01',2))");
    notes.refresh();
    for (const auto &[date, number] :
         {std::pair{"31.12.2014", "3/14/Nk"}, {"2.1.2015", "1/15/Nk"}, {"30.12.2014", "4/14/Nk"}}) {
        write(date);
        EXPECT_EQ(notes["Numer"].asString(), number);
    }
    notes.edit(); // a note that was issued keeps its number, whatever the firm has chosen since
    NoteSettings settings = NoteSettings::ofFirm();
    settings.numbering.pattern = "NK/#/RRRR";
    // From now on a note may not be dated before the latest one, here 1/15/Nk of 2 January 2015.
    settings.chronological = true;
    settings.store();
    notes["Poprawna"] = "inna";
    notes.post();
    EXPECT_EQ(notes["Numer"].asString(), "4/14/Nk");

    try {
        write("1.1.2015");
        FAIL() << "a note of a later date was issued";
    } catch (const Error &error) {
        EXPECT_EQ(error.message,
                  "Nie można wystawić noty z datą 01-01-2015, bo została już wystawiona nota nr 1/15/Nk z późniejszą "
                  "datą (02-01-2015).");
    }
    // The refused note is still being edited. The same day as the latest note is allowed, and the
    // new pattern gives NK/2/2015, the second of that year.
    notes["Data"] = day("2.1.2015");
    notes.post();
    EXPECT_EQ(notes["Numer"].asString(), "NK/2/2015");
}

TEST_F(Notes, BeginWithTheFirmAndAskAboutWhatIsMissing)
{
    notes.append();
    EXPECT_EQ(notes["Dane"].asString(), "Młyn s.c. 00-950 Warszawa");
    EXPECT_EQ(notes["Poprawna"].asString(), "Młyn s.c. 00-950 Warszawa\r\nNIP: 526-000-12-46");
    // Just the addressee is chosen, so the seller is still empty and heads the list of missing
    // fields.
    notes["@IAdresat"] = 3;
    EXPECT_EQ(notes["AdresatDane"].asString(), "Jeż S.A.");
    // Yes passes the question about empty fields, No stops at the one about equal texts, and
    // nothing is posted.
    user.answer(Answer::Yes);
    user.answer(Answer::No);
    EXPECT_THROW(notes.post(), AbortError);
    EXPECT_EQ(user.take(),
              "? Nieokreślone pola w oknie NOTY KORYGUJĄCE:\r- Sprzedawca\r- Numer korygowanego dokumentu\r- Data "
              "wystawienia korygowanego dokumentu\r- Data sprzedaży\r\r\rKontynuować?\n"
              "? Treść korygowana i prawidłowa są jednakowe. Kontynuować?");
    notes.cancel();
}

TEST_F(Notes, TakeOverTheLedgersCurrentPurchase)
{
    const UsesCountedByHand uncounted(database());
    // The three dates differ, so that a mix-up shows: the note must take the issue date, 1
    // December, and the sale date, 30 November, not the entry date of 3 December.
    database().exec(
        R"(INSERT INTO firm."KSIEGA"("@I","Rodzaj","Nr dowodu","Data wpisu","Data wystawienia","Data sprzedazy","@IKontrah")
                       VALUES(7,5,'FZ 9','2014-12-03','2014-12-01','2014-11-30',3))");
    // An earlier note for entry 7 calls up the warning, which names its number.
    database().exec(R"(INSERT INTO firm."NOTYKO"("@I","@IDoc","Numer") VALUES(1,7,'1/14/Nk'))");
    dataModule<TdtmKsiega>().tblKsiega.EnsureOpen();
    // Makes append() offer the current ledger entry; the table opened above holds just entry 7.
    module.ForLedgerEntry = true;
    user.answer(Answer::Yes);
    notes.append();
    EXPECT_EQ(user.take(),
              "? Podstawić dane bieżącego dokumentu?\nW Do tego dokumentu wystawiono już notę korygującą \r\n"
              "nr: 1/14/Nk");
    EXPECT_EQ(notes["Sprzedawca"].asString(), "Jeż S.A.");
    EXPECT_EQ(notes["NumerDoc"].asString(), "FZ 9");
    EXPECT_EQ(notes["DataDoc"].asDate(), day("1.12.2014"));
    EXPECT_EQ(notes["DataSp"].asDate(), day("30.11.2014"));
    notes.cancel();
}
