/*
 * Checks the helpers between windows and tables: refusing or asking about missing values, putting
 * several doubts into one question, cloning tables, guarding links between master and details, and
 * having a database to oneself. ScriptedMessages gives its answers in the order they were listed,
 * and take() returns what was shown since the last call. Messages are compared with their exact
 * Polish wording, so a changed text has to be changed here as well.
 */
#include "core/fieldhelpers.h"
#include "core/qztable.h"
#include "core/requiredvalues.h"
#include "core/soleuse.h"
#include "core/tablehelpers.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include <gtest/gtest.h>

TEST(RequiredValues, AreToldTogether)
{
    OpenDatabase open;
    QzTable cash("KASA");
    cash.setOutTableName("KASA");
    EXPECT_NO_THROW(refuseWithout(cash, {{"Data", true}}));
    try {
        // Each pair is a label and whether its value is there, so "Treść" must be missing from the
        // message.
        refuseWithout(cash, {{"Data", false}, {"Treść", true}, {"Kwota", false}});
        ADD_FAILURE() << "nothing was refused";
    } catch (const Error &error) {
        EXPECT_EQ(error.message, "Nieokreślone pola w oknie KASA:\r- Data\r- Kwota\r");
    }
    // The first answer lets askWithout() return, the second makes it throw.
    ScriptedMessages user{Answer::Yes, Answer::No};
    EXPECT_NO_THROW(askWithout("POZYCJI wpisu", {{"Kwota", false}}));
    EXPECT_EQ(user.take(), "? Nieokreślone pola w POZYCJI wpisu:\r- Kwota\r\r\rKontynuować?");
    EXPECT_EQ(user.byDefault, Answer::No);
    try {
        // "Od" is filled and "Nieznane" has no field in the table, so the third entry is where the
        // user is sent back to, ahead of "Do".
        askWithout(cash, {{"Od", true}, {"Nieznane", false}, {"Obrót Wn (+)", false}, {"Do", false}});
        ADD_FAILURE() << "he didn't confirm";
    } catch (const AbortError &goesBack) {
        EXPECT_EQ(goesBack.field, "Obrot_WN") << "the first that has a field, by its label";
    }
}

TEST(Doubts, AreAskedAboutInOneMessage)
{
    ScriptedMessages user{Answer::Yes, Answer::No};
    // With nothing but empty doubts no question is put, so the first answer is still there for the
    // next call.
    goOnDespite({"", ""});
    goOnDespite({"Brak remanentu:\r- DĄB\r\rWpisz go.", ""});
    EXPECT_EQ(user.take(), "? Brak remanentu:\r- DĄB\r\rWpisz go.\r\rKontynuować?");
    // Empty doubts are skipped before numbering: the third becomes number 2. Once numbered, a
    // doubt also loses its inner blank line, while a single one keeps it.
    EXPECT_THROW(goOnDespite({"Brak remanentu:\r- DĄB\r\rWpisz go.", "", "Brak odpisów."}), AbortError);
    EXPECT_EQ(user.take(), "? 1. Brak remanentu:\r- DĄB\rWpisz go.\r\r2. Brak odpisów.\r\rKontynuować?");
    EXPECT_EQ(user.byDefault, Answer::No);
}

TEST(TableHelpers, ACloneStandsOnTheSameRow)
{
    OpenDatabase open;
    QzTable firms("FIRM");
    firms.open();
    firms.append();
    firms["Nazwa"] = "Żółw";
    firms["RodzajPodatnika"] = firms["Ksiegowosc"] = 1;
    firms["KontrGlobal"] = true;
    firms.post();
    // Begins with another table, to show that cloning takes the name from the source.
    QzTable clone("WALUTY");
    OpenTableClone(firms, clone, ClonePosition::SameRow);
    EXPECT_EQ(clone.tableName(), "FIRM");
    EXPECT_EQ(clone["@I"].asInteger(), firms["@I"].asInteger());
    EXPECT_EQ(NextMaxPlusOne(firms.databaseName(), "FIRM", "@I"), firms["@I"].asInteger() + 1);
    open.setFirm(firms["@I"].asInteger());
    EXPECT_TRUE(GetFirmBoolean("KontrGlobal"));
}

TEST(TableHelpers, DetailsAreKnownByTheirMaster)
{
    const OpenDatabase open;
    database().exec("INSERT INTO firm.\"KASA\"(\"@I\") VALUES (1), (2)");
    // One item for the first report and two for the second, so the counts below tell which report
    // the clone follows.
    database().exec("INSERT INTO firm.\"KP\"(\"@IDoc\") VALUES (1), (2), (2)");
    QzTable reports("KASA"), items("KP"), clone("KP");
    reports.open();
    items.setMaster(&reports, "@I", "@IDoc");
    items.open();
    OpenTableClone(items, clone);
    EXPECT_EQ(clone.recordCount(), 1);
    // Moving the master is enough; the clone is not opened again.
    reports.last();
    EXPECT_EQ(clone.recordCount(), 2);

    items.last();
    CheckDeleteLinkage("KP", reports, items, "@IDoc");
    EXPECT_THROW(CheckDeleteLinkage("KP", reports, items, "@I"), Error) << "rows of another master";
    // The clone is not the master of these items, so the right column doesn't help.
    EXPECT_THROW(CheckDeleteLinkage("KP", clone, items, "@IDoc"), Error);
}

TEST(SoleUse, NamesTheOthers)
{
    const OpenDatabase open;
    {
        // Held until the closing brace; in that time even this program can't open the same folder
        // once more.
        const SoleUse alone;
        EXPECT_THROW(Database(open.folder()), Error) << "nobody can come meanwhile";
    }
    // A second Database over the same folder counts as another user, named by setUserName().
    Database other(open.folder());
    other.setUserName("EWA");
    try {
        const SoleUse alone;
        ADD_FAILURE() << "two work in it";
    } catch (const Error &error) {
        EXPECT_TRUE(error.message.contains("pracują użytkownicy:\r\n\r\nEWA\r\n\r\nPoproś")) << error.message;
    }
    // Still open, but no longer counted among those who work, so the next SoleUse succeeds.
    other.standBack();
    {
        const SoleUse alone;
    }

    // The program's own database is closed first, so that `back` can have the folder to itself and
    // openDatabase() is the one turned away.
    closeDatabase();
    Database back(open.folder());
    const AloneInDatabase alone(back);
    try {
        openDatabase(open.folder());
        ADD_FAILURE() << "somebody has it to himself";
    } catch (const Error &error) {
        EXPECT_TRUE(error.message.startsWith("Dostęp do bazy danych zablokowany")) << error.message;
    }
}
