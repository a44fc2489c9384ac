#include "base/clock.h"
#include "core/datamodule.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include <QDir>
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

/// Writes down what the table says, between the words of its owner, and vetoes one message.
struct Listener : TableWindow {
    void tableMessage(QzTable &table, TableMessage message) override
    {
        heard << QString::number(int(message));
        if (message == vetoed)
            table.veto();
    }
    QString take() { return std::exchange(heard, {}).join(' '); }

    QStringList heard;
    TableMessage vetoed{};
};

struct QzTableTest : testing::Test {
    QzTableTest() : groups("GRUPY")
    {
        groups.setOutTableName("grupy środków");
        groups.open();
        add("Auta");
        add("Meble");
        add("Żurawie");
        groups.Window = &window;
    }

    void add(const QString &name)
    {
        groups.append();
        groups["Nazwa"] = name;
        groups.post();
    }
    QString current() const { return groups["Nazwa"].asString(); }

    OpenDatabase db;
    Listener window;
    QzTable groups;
};

} // namespace

TEST_F(QzTableTest, TellsOwnerAndWindowInOneOrder)
{
    const auto note = [&](const char *step) { return [this, step] { window.heard << step; }; };
    groups.on.beforeInsert += note("beforeInsert");
    groups.on.newRecord += note("newRecord");
    groups.on.afterInsert += note("afterInsert");
    groups.on.beforeEdit += note("beforeEdit");
    groups.on.beforePost += note("beforePost");
    groups.on.afterPost += note("afterPost");
    groups.on.beforeCancel += note("beforeCancel");
    groups.on.beforeDelete += note("beforeDelete");
    groups.on.afterDelete += note("afterDelete");
    groups.inside.beforeWrite += note("beforeWrite");
    groups.inside.afterWrite += note("afterWrite");
    groups.inside.beforeDelete += note("inside");

    groups.insert();
    EXPECT_EQ(window.take(), "beforeInsert 1030 1040 newRecord 1036 afterInsert 1031 1041");
    groups["Nazwa"] = "Wózki";
    groups.post();
    EXPECT_EQ(window.take(), "beforePost 1026 beforeWrite afterWrite afterPost 1027");
    groups.edit();
    EXPECT_EQ(window.take(), "1032 beforeEdit 1033");
    groups.cancel();
    EXPECT_EQ(window.take(), "beforeCancel 1028 1029");
    groups.remove();
    EXPECT_EQ(window.take(), "1034 beforeDelete 1040 inside afterDelete 1035 1041");
    groups.first();
    EXPECT_EQ(window.take(), "1040 1041");
    groups.close();
    EXPECT_EQ(window.take(), "1038 1039");
    groups.open();
    EXPECT_EQ(window.take(), "1037 1041");

    groups.SetSilentFlags(true);
    groups.last();
    groups.edit();
    groups["Symbol"] = "X";
    groups.post();
    groups.remove();
    EXPECT_EQ(window.take(), "beforeWrite afterWrite inside");
}

TEST_F(QzTableTest, AVetoEndsTheStepAndKeepsTheRow)
{
    window.vetoed = TableMessage::BeforePost;
    groups.edit();
    groups["Nazwa"] = "Inne";
    EXPECT_THROW(groups.post(), AbortError);
    EXPECT_EQ(groups.state(), DatasetState::Edit);
    EXPECT_EQ(current(), "Inne");
    window.vetoed = TableMessage::BeforeDelete;
    groups.cancel();
    EXPECT_THROW(groups.remove(), AbortError);
    EXPECT_EQ(groups.recordCount(), 3);

    // Without a window there is nobody to veto, and an old veto does not last.
    groups.Window = nullptr;
    groups.AbortFlag = true;
    groups.remove();
    EXPECT_EQ(groups.recordCount(), 2);
}

TEST_F(QzTableTest, NobodyIsAskedWhileOthersWaitForTheFile)
{
    ScriptedMessages user;
    groups.edit();
    groups["Symbol"] = "X";
    groups.inside.afterWrite += [] { ConfirmMsg("Na pewno?"); };
    EXPECT_THROW(groups.post(), Error);
    user.answer(Answer::Yes);
    groups.inside.afterWrite.clear();
    groups.inside.afterWrite += [&] {
        WarningMsg("zmieniono");
        EXPECT_EQ(user.take(), "");
        EXPECT_TRUE(confirmBreak()); // of long work there
    };
    groups.post();
    EXPECT_EQ(user.take(), "? Przerwać operację?\nW zmieniono");
}

TEST_F(QzTableTest, ErrorsOfTheWindowAreShownAndDontStopTheTable)
{
    struct : TableWindow {
        void tableMessage(QzTable &, TableMessage) override { throw Error("okno się zacięło"); }
    } broken;
    ScriptedMessages user;
    groups.Window = &broken;
    groups.edit();
    EXPECT_EQ(groups.state(), DatasetState::Edit);
    EXPECT_EQ(user.take(), "E okno się zacięło\nE okno się zacięło");
    groups.Window = nullptr;
}

TEST_F(QzTableTest, StampsWhoCreatedAndWhoChanged)
{
    Clock::set(QDateTime({2024, 3, 5}, {12, 0}));
    OpenDatabase::setUser(7);
    add("Wózki");
    EXPECT_EQ(groups["@F7"].asInteger(), 7);
    EXPECT_EQ(groups["@F7DataCzas"].asDateTime(), Clock::now());
    EXPECT_TRUE(groups["@F6"].isNull());

    OpenDatabase::setUser(8);
    groups.edit();
    groups["Symbol"] = "W";
    groups.post();
    EXPECT_EQ(groups["@F7"].asInteger(), 7);
    EXPECT_EQ(groups["@F6"].asInteger(), 8);
    EXPECT_EQ(groups["@F6DataCzas"].asDateTime(), Clock::now());
    Clock::set({});
}

TEST_F(QzTableTest, RightsCountOnlyWhileTheyAreEnforced)
{
    groups.MayCreate = groups.MayEdit = groups.MayDelete = false;
    groups.edit();
    groups.cancel();
    groups.RightsEnforced = true;
    EXPECT_THAT([&] { groups.insert(); },
                ThrowsMessage<Error>(HasSubstr("Nie masz praw do tworzenia nowych pozycji (GRUPY ŚRODKÓW)")));
    EXPECT_THAT([&] { groups.edit(); }, ThrowsMessage<Error>(HasSubstr("Nie masz praw do poprawiania")));
    EXPECT_THAT([&] { groups.remove(); }, ThrowsMessage<Error>(HasSubstr("Nie masz praw do usuwania")));

    groups.MayEdit = groups.MayDelete = true;
    groups.MayEditOthers = groups.MayDeleteOthers = false;
    groups.edit(); // his own
    groups.cancel();
    OpenDatabase::setUser(2);
    ScriptedMessages user;
    EXPECT_THROW(groups.edit(), AbortError);
    EXPECT_THAT(user.take().toStdString(), HasSubstr("utworzonej przez innego użytkownika"));
    EXPECT_THROW(groups.remove(), Error);
    EXPECT_EQ(groups.recordCount(), 3);
}

TEST_F(QzTableTest, AsksWhereItIsToldTo)
{
    ScriptedMessages user{Answer::Cancel, Answer::No, Answer::No, Answer::Yes};
    groups.BeforePostConfirmation = groups.BeforeCancelConfirmation = true;
    groups.insert();
    groups["Nazwa"] = "Nowa";
    EXPECT_THROW(groups.post(), AbortError); // Cancel: goes on typing
    EXPECT_EQ(groups.state(), DatasetState::Insert);
    EXPECT_THROW(groups.post(), AbortError); // No: drops the row without a second question
    EXPECT_EQ(groups.state(), DatasetState::Browse);
    EXPECT_EQ(user.take(),
              "? Zatwierdzić nową pozycję w oknie GRUPY ŚRODKÓW?\n"
              "? Zatwierdzić nową pozycję w oknie GRUPY ŚRODKÓW?");
    groups.edit();
    EXPECT_THROW(groups.cancel(), AbortError);
    groups.cancel();
    EXPECT_EQ(user.take(),
              "? Zrezygnować ze zmian w oknie GRUPY ŚRODKÓW?\n? Zrezygnować ze zmian w oknie GRUPY ŚRODKÓW?");
    EXPECT_EQ(groups.recordCount(), 3);
}

TEST_F(QzTableTest, ARowThatSomebodyDeletedIsNotMistakenForTheNext)
{
    groups.first();
    database().exec(R"(DELETE FROM firm."GRUPY" WHERE "Nazwa"='Auta')");
    EXPECT_THAT([&] { groups.remove(); }, ThrowsMessage<Error>(HasSubstr("już nie ma")));
    EXPECT_EQ(groups.recordCount(), 2);
    groups.first();
    database().exec(R"(DELETE FROM firm."GRUPY" WHERE "Nazwa"='Meble')");
    EXPECT_THROW(groups.edit(), Error);
    EXPECT_EQ(groups.state(), DatasetState::Browse);
}

TEST_F(QzTableTest, ReturnsToItsRowAfterACancelAndAReopening)
{
    groups.Locate("Nazwa", {"Meble"});
    groups.insert();
    groups.cancel();
    EXPECT_EQ(current(), "Meble");
    groups.close();
    QzTable again("GRUPY");
    EXPECT_TRUE(again.EnsureOpen());
    EXPECT_FALSE(again.EnsureOpen());
    EXPECT_EQ(again["Nazwa"].asString(), "Meble");
}

TEST_F(QzTableTest, FollowsTheFirmAndItsSharedDictionaries)
{
    EXPECT_EQ(groups.recordCount(), 3);
    groups.close();
    db.setFirm(2);
    EXPECT_EQ(database().value("SELECT count(*) FROM " + groups.sqlName()), 0);
    groups.SetSilentFlags(true); // bulk work too finds the right firm
    groups.open();
    EXPECT_EQ(groups.recordCount(), 0);
    groups.close();

    QzTable contractors("KONTRAH"), contracts("KNTRKTKS");
    EXPECT_FALSE(contractors.Bin());
    database().exec(R"(INSERT INTO bin."FIRM"("@I","KontrGlobal","KontraktGlobal") VALUES(2,1,0))");
    EXPECT_TRUE(contractors.Bin());
    EXPECT_FALSE(contracts.Bin());
    contractors.EnsureOpen();
    EXPECT_EQ(contractors.databaseName(), database().installationFolder());
}

TEST_F(QzTableTest, ARowThatCanGetNoKeyIsRefused)
{
    groups.close();
    db.setFirm(2);
    groups.open();
    const QString counters = groups.databaseName() + "/lidvar.keys";
    QFile::remove(counters);
    QDir().mkdir(counters);
    EXPECT_THAT([&] { groups.append(); }, ThrowsMessage<Error>(HasSubstr("Nie można nadać klucza nowej pozycji")));
    EXPECT_EQ(groups.state(), DatasetState::Browse);
}

TEST_F(QzTableTest, AFailedOpeningNamesTheFile)
{
    QzTable table("NIEMA");
    EXPECT_THAT([&] { table.EnsureOpen(); }, ThrowsMessage<Error>(HasSubstr("Błąd otwarcia pliku: ")));
}

TEST_F(QzTableTest, RequiredFieldsAreNamedAsTheUserKnowsThem)
{
    groups.Window = nullptr;
    groups.insert();
    groups["Symbol"] = "X";
    EXPECT_THAT([&] { PostWithFieldCheck(groups); }, ThrowsMessage<Error>("Nieokreślone pole NAZWA"));
    EXPECT_EQ(groups.state(), DatasetState::Insert);
}

TEST_F(QzTableTest, ALockedRowCanBeTriedAgain)
{
    QzTable other("GRUPY");
    other.EnsureOpen();
    other.Locate("Nazwa", {"Auta"});
    other.edit();
    groups.first();
    ScriptedMessages user{Answer::Yes, Answer::No};
    EXPECT_THROW(EditWithRetry(groups, "Scalanie"), Error);
    const QString question = "? Nie można wykonać operacji \"Scalanie\" ze względu na wystąpienie błędu:\r\r"
                             "Pozycja zablokowana przez innego użytkownika\rTabela: GRUPY\rUżytkownik: USER1\r\r"
                             "Ponowić próbę?";
    EXPECT_EQ(user.take(), question + "\n" + question);
    other.cancel();
    EditWithRetry(groups);
    EXPECT_EQ(groups.state(), DatasetState::Edit);
}

TEST_F(QzTableTest, DeletesAllRowsThatItShowsWithoutTheWindow)
{
    groups.PushFilter("[Nazwa]<>'Meble'");
    window.take();
    groups.DeleteAll();
    EXPECT_EQ(window.take(), "1043 1044 1041");
    groups.PopFilter();
    EXPECT_EQ(groups.recordCount(), 1);
    groups.close();
    groups.DeleteAll();
    EXPECT_FALSE(groups.active());
    groups.open();
    EXPECT_TRUE(groups.isEmpty());

    add("Auta");
    add("Meble");
    int heard = 0;
    groups.on.beforeDelete += [&] { heard += !groups.isEmpty(); };
    groups.DeleteAll();
    EXPECT_EQ(heard, 2) << "once for each row";
    groups.on.beforeDelete.clear();

    add("Auta");
    add("Meble");
    groups.SetSilent(true); // all or nothing
    groups.inside.beforeDelete += [this] {
        if (current() == "Auta")
            throw Error("tego nie");
    };
    EXPECT_THROW(groups.DeleteAll(), Error);
    EXPECT_EQ(groups.recordCount(), 2);
    groups.inside.beforeDelete.clear();
    groups.DeleteAll();
    EXPECT_TRUE(groups.isEmpty());
}

TEST_F(QzTableTest, PaymentsGoOnlyWithTheirDocument)
{
    QzTable payments("PLATNOSC");
    payments.open();
    for (int i = 0; i < 102; ++i) {
        payments.append();
        payments["@IDoc"] = groups["@I"].asInteger();
        payments.post();
    }
    EXPECT_THAT([&] { payments.remove(); }, ThrowsMessage<Error>("Błąd usuwania płatności."));

    payments.setMaster(&groups, "@I", "@IDoc");
    ScriptedMessages user{Answer::Yes, Answer::Yes, Answer::Yes, Answer::No};
    EXPECT_THROW(payments.remove(), AbortError); // "Rezygnujesz z kasowania?" Yes
    payments.remove();
    payments.remove(); // asked once for a document
    EXPECT_EQ(payments.recordCount(), 100);
}

TEST_F(QzTableTest, KeepsTheUsersOwnOrder)
{
    database().exec(R"(CREATE TABLE firm."UKLAD"("@I" INTEGER PRIMARY KEY AUTOINCREMENT,"Nazwa" TEXT,"@J" INTEGER))");
    database().exec(R"(INSERT INTO firm."UKLAD"("Nazwa") VALUES('C'),('A'),('B'))");
    QzTable table("UKLAD");
    const auto order = [&] {
        QString names;
        for (table.first(); !table.eof(); table.next())
            names += table["Nazwa"].asString() + table["@J"].asString();
        return names;
    };
    table.open();
    EXPECT_EQ(order(), "A1B2C3");
    table.Locate("Nazwa", {"A"});
    table.insert();
    table["Nazwa"] = "X";
    table.post();
    EXPECT_EQ(order(), "A1X2B3C4");
    table.Locate("Nazwa", {"C"});
    table.edit();
    table["@J"] = 1;
    table.post();
    EXPECT_EQ(table["Nazwa"].asString(), "C");
    EXPECT_EQ(order(), "C1A2X3B4");
}

TEST_F(QzTableTest, CopiesARowButNotItsKeyAndUses)
{
    database().exec(R"(UPDATE firm."GRUPY" SET "@UC"=4, "Symbol"='S' WHERE "Nazwa"='Meble')");
    groups.Locate("Nazwa", {"Meble"});
    const int id = groups["@I"].asInteger();
    groups.storeBuffer();
    groups.FillFromBuffer = true;
    groups.insert();
    EXPECT_EQ(current(), "Meble");
    EXPECT_EQ(groups["Symbol"].asString(), "S");
    EXPECT_EQ(groups["@UC"].asInteger(), 0);
    EXPECT_GT(groups["@I"].asInteger(), id);
}

TEST_F(QzTableTest, ACopyTakesNoKeysIntoAnotherFirm)
{
    QzTable equipment("WYP");
    equipment.FillFromBuffer = true;
    equipment.open();
    equipment.append();
    EXPECT_FALSE(equipment.FillFromBuffer) << "nothing was copied: rules give the defaults";
    equipment["Nazwa"] = "Biurko";
    equipment["@IGrupa"] = groups["@I"].asInteger();
    equipment.post();
    equipment.storeBuffer();
    for (const int firm : {1, 2}) {
        equipment.close();
        groups.close();
        db.setFirm(firm);
        equipment.open();
        equipment.FillFromBuffer = true;
        equipment.append();
        EXPECT_EQ(equipment["Nazwa"].asString(), "Biurko");
        EXPECT_EQ(equipment["@IGrupa"].isNull(), firm == 2);
        equipment.cancel();
    }
}

/// Their keys stand in the tables of all firms, and name something else there, too.
TEST_F(QzTableTest, ACopyLeavesTheAccountsAndContractorsOfItsFirmBehind)
{
    groups.close();
    QzTable transfers("NPRZELEW");
    transfers.open();
    transfers.append();
    for (const char *key : {"@IBankAccZlec", "@IZleceniodawca"})
        transfers[key] = 3;
    transfers.storeBuffer();
    transfers.cancel();
    for (const int firm : {1, 2}) {
        transfers.close();
        db.setFirm(firm);
        database().placeInInstallation("KONTRAH", firm == 2); // which shares them with others
        transfers.open();
        transfers.FillFromBuffer = true;
        transfers.append();
        for (const char *key : {"@IBankAccZlec", "@IZleceniodawca"})
            EXPECT_EQ(transfers[key].asInteger(), firm == 1 ? 3 : 0) << key;
        transfers.cancel();
    }
}

TEST_F(QzTableTest, ModulesKnowTheirTables)
{
    struct Assets : DataModule {
        Assets() : DataModule("SrDM") { tblGroups.setOutTableName("Grupy środków"); }
        QzTable tblGroups{*this, "tblGroups", "GRUPY"};
    };
    QzTable &table = dataModule<Assets>().tblGroups;
    EXPECT_EQ(&dataModule<Assets>().tblGroups, &table);
    EXPECT_EQ(DataModules::find("srdm")->findTable("TBLGROUPS"), &table);
    EXPECT_EQ(DataModules::findTable("Grupy"), &table);
    table.EnsureOpen();
    EXPECT_EQ(DataModules::displayName(table.databaseName() + "/grupy"), "GRUPY ŚRODKÓW");
    table.edit();
    table["Symbol"] = "Z";
    DataModules::closeAllTables();
    EXPECT_FALSE(table.active());
    EXPECT_TRUE(groups.Locate("Symbol", {"Z"}));
}
