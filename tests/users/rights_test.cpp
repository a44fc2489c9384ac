/*
 * Checks what a user may do, from the group he belongs to down to each guarded table. Tests create
 * a group with addGroup(), log user 7 on to it with workIn(), and then ask groupAllows() for a
 * single right or on() for a table. A group's row in RIGHTS holds its switches and level, and its
 * lines in TBRIGHTS hold the rights and filter of each guarded table. A change counts once the
 * group is posted, so posting comes before workIn().
 */
#include "core/sharedfiles.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "users/rdm.h"
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

class Rights : public testing::Test {
protected:
    Rights() { groups.open(); }

    int addGroup(const QString &name, const std::function<void()> &settings = {})
    {
        groups.append();
        groups["NAZWA"] = name;
        // Runs between append and post, so the settings are stored together with the new row. They
        // come after the name and may replace it.
        if (settings)
            settings();
        groups.post();
        return groups["@I"].asInteger();
    }
    /// User 7 logs on; 0 is no group.
    void workIn(int group)
    {
        // The user's row is replaced, so a test can move him from group to group by calling this
        // again.
        storeUncounted(R"(DELETE FROM bin."USERS" WHERE "@I"=7)");
        storeUncounted(R"(INSERT INTO bin."USERS"("@I","Nazwa","@IRights") VALUES(7,'JAN',?1))", {group});
        OpenDatabase::setUser(7);
    }
    /// "edit create remove editOthers removeOthers filter" of the logged-on user.
    static QString on(const QString &table)
    {
        // Rights are kept under a name of their own, such as KONTRAHENCI for the table KONTRAH. A
        // missing right shows as a hyphen and the filter follows without a gap: "ECD--" may change
        // and delete his own rows but not those of others, and "-----[@I]<0" has no right and sees
        // no row.
        const TableRights r = tableRightsOf(rightsNameOf(table));
        QString letters;
        for (const auto &[has, letter] : {std::pair(r.edit, 'E'), std::pair(r.create, 'C'), std::pair(r.remove, 'D'),
                                          std::pair(r.editOthers, 'e'), std::pair(r.removeOthers, 'd')})
            letters += has ? QChar(letter) : QChar('-');
        return letters + r.filter;
    }

    // The order matters: the database has to be open before the module's tables are used, and
    // groups refers to a table inside rights.
    OpenDatabase db;
    ScriptedMessages user;
    TRDM &rights = dataModule<TRDM>();
    QzTable &groups = rights.RightsT;
};

} // namespace

TEST_F(Rights, ACopiedGroupHasTheRightsOfItsModel)
{
    const int model = addGroup("Biuro", [&] { groups["GO_ST"] = false; });
    // Written straight to the table, so the model differs from a fresh group in its lines too, not
    // just in its own row.
    database().exec(R"(UPDATE bin."TBRIGHTS" SET "F"=1,"FILTR"='[Staly]=True' WHERE "@I_WZOR"=?1 AND "TABLENAME"=?2)",
                    {model, rightsNameOf("KONTRAH")});
    // The model is still the current row, so it is what the buffer takes and what the next append
    // is filled from. Its lines in TBRIGHTS have to come along, which the filter on KONTRAH
    // proves.
    groups.storeBuffer();
    groups.FillFromBuffer = true;
    const int copy = addGroup("Biuro 2", [&] { groups["NAZWA"] = "Biuro 2"; });
    workIn(copy);
    EXPECT_EQ(on("ST"), "-----[@I]<0");
    EXPECT_EQ(on("KONTRAH"), "ECDed[Staly]=True");
}

TEST_F(Rights, ANewDatabaseHasAdministratorsWithEveryRight)
{
    EXPECT_EQ(groups.recordCount(), 1);
    EXPECT_EQ(groups["NAZWA"].asString(), "Administratorzy");
    workIn(groups["@I"].asInteger());
    for (const char *right : {"GO_KS", "NA_GU", "KAS_ModyfZamk", "Otwieranie", "KO_ROZRACH", "PRZELEWY"})
        EXPECT_TRUE(groupAllows(right)) << right;
    // The exception among the names asked here: administrators don't have it set.
    EXPECT_FALSE(groupAllows("OnlyUserDocs"));
    for (const QString &table : guardedTables())
        EXPECT_EQ(on(table), "ECDed") << table;
    // An unknown name is an error and not a refusal, so a misspelt right can't pass for a missing
    // one.
    EXPECT_THROW(groupAllows("GO_KSS"), Error);
}

TEST_F(Rights, WhoHasNoGroupHasNoRight)
{
    // User 7 first has no group at all, then the number of a group that doesn't exist. Both must
    // end in a refusal.
    for (const int group : {0, 99}) {
        workIn(group);
        EXPECT_FALSE(groupAllows("GO_KS"));
        EXPECT_EQ(on("KONTRAH"), "-----[@I]<0");
        EXPECT_EQ(on("BANK"), "-----[@I]<0") << "not guarded, but there is no group";
    }
    OpenDatabase::setUser(8); // not in USERS
    EXPECT_FALSE(groupAllows("GO_KS"));
    EXPECT_EQ(on("KONTRAH"), "-----[@I]<0");
}

TEST_F(Rights, TablesFollowTheModuleSwitchAndTheLevel)
{
    // A switch that is off closes its table even at the highest level: GO_KS hides KSIEGPOZ, but
    // leaves KONTRAH open. Below that the level decides: Enter allows new rows and changes to
    // one's own, View allows looking, with no filter. TRASY and KASA stay open although GO_SAM and
    // GO_KAS are off.
    const struct {
        AccessLevel level;
        const char *right;
        bool value;
        const char *table;
        const char *expected;
    } cases[]{
        {AccessLevel::Correct, "GO_KS", false, "KSIEGPOZ", "-----[@I]<0"},
        {AccessLevel::Correct, "GO_KS", false, "KONTRAH", "ECDed"},
        {AccessLevel::Enter, "GO_KO", true, "KONTRAH", "ECD--"},
        {AccessLevel::View, "GO_KO", true, "KONTRAH", "-----"},
        {AccessLevel::Correct, "GO_SAM", false, "SAM", "-----[@I]<0"},
        {AccessLevel::Enter, "GO_SAM", false, "TRASY", "ECD--"},
        {AccessLevel::Correct, "GO_KAS", false, "KASA", "ECDed"},
    };
    for (const auto &c : cases) {
        // The position in the array, 0 to 6, keeps the group names apart, as a name already in use
        // may be refused.
        groups.Locate("@I", {addGroup(QString("Grupa %1").arg(&c - cases))});
        groups.edit();
        // This column holds the level as a number, unlike the switches beside it, which are true
        // or false.
        groups["PRZELEWY"] = int(c.level);
        groups[c.right] = c.value;
        groups.post();
        workIn(groups["@I"].asInteger());
        EXPECT_EQ(on(c.table), c.expected) << c.right << " at level " << int(c.level);
    }
}

TEST_F(Rights, WhatBelongsToARowIsChangedWithIt)
{
    QzTable contractors("KONTRAH"), accounts("KONTAB");
    // Makes the accounts part of a contractor, so the right to change them has to come from the
    // contractor's current row and its creator.
    contractors.ownDetails(accounts, "@IKontr");
    contractors.open();
    const auto mayChangeAccounts = [&](AccessLevel level, int creator) {
        storeUncounted("DELETE FROM " + contractors.sqlName());
        // "@F7" takes the creator. With 7 the row belongs to the user who logs on below, with 3 to
        // somebody else. The refresh afterwards makes this row the current one.
        database().exec("INSERT INTO " + contractors.sqlName() + R"(("@I","Skrot","@F7") VALUES(1,'X',?1))", {creator});
        contractors.refresh();
        workIn(addGroup(QString("Grupa %1 %2").arg(int(level)).arg(creator), [&] {
            groups["PRZELEWY"] = int(level);
            // Works out the single rights from the level, so it has to come after the level is set
            // and before the group is posted.
            rights.SetAccessRights();
        }));
        CheckRightsTable(accounts);
        // The three rights go together, as adding or deleting an account changes the contractor
        // too. One of them can therefore stand for the answer.
        EXPECT_TRUE(accounts.MayEdit == accounts.MayCreate && accounts.MayEdit == accounts.MayDelete);
        return accounts.MayEdit;
    };
    EXPECT_TRUE(mayChangeAccounts(AccessLevel::Correct, 3));
    EXPECT_TRUE(mayChangeAccounts(AccessLevel::Enter, 7));
    EXPECT_FALSE(mayChangeAccounts(AccessLevel::Enter, 3)) << "somebody else's contractor";
    EXPECT_FALSE(mayChangeAccounts(AccessLevel::View, 7));
    for (const char *table : {"KASA", "DOCTYPE", "KSIEGA", "OWNERS"})
        EXPECT_EQ(on(table), "-----") << table << ": who may only look";
    EXPECT_EQ(groupAllows("PRZELEWY"), isDatabaseOnServer()) << "which refuses by itself";

    // Each round starts with a user who may only look: the first has him from the last call above,
    // the others from the end of the round before. In between he joins a group without GO_KS,
    // which makes no difference to these tables.
    for (const char *unguarded : {"VAT7", "NOTYKO", "PISMA"}) {
        QzTable table(unguarded);
        CheckRightsTable(table);
        EXPECT_EQ(table.MayEdit || table.MayCreate || table.MayDelete, isDatabaseOnServer()) << unguarded;
        workIn(addGroup("Kto ma " + table.tableName(), [&] { groups["GO_KS"] = false; }));
        CheckRightsTable(table);
        EXPECT_TRUE(table.MayEdit && table.MayCreate && table.MayDelete) << unguarded;
        workIn(addGroup("Kto czyta " + table.tableName(), [&] {
            groups["PRZELEWY"] = int(AccessLevel::View);
            rights.SetAccessRights();
        }));
    }
}

TEST_F(Rights, AreSetByLevelAndSupervision)
{
    const int group = addGroup("Goście", [&] {
        groups["PRZELEWY"] = int(AccessLevel::None);
        groups["NAD"] = false;
        rights.SetAccessRights();
    });
    workIn(group);
    for (const char *right : {"GO_KS", "KS_WINDYK", "NA_GU", "Zamykanie", "Otwieranie"})
        EXPECT_FALSE(groupAllows(right)) << right;
    EXPECT_EQ(on("KSIEGA"), "-----[@I]<0");
    EXPECT_EQ(on("FIRM"), "-----") << "can be looked at";

    // Closes one firm to the group before the level is raised. SetAccessRights() sets the rights
    // anew, but must leave this filter alone.
    database().exec(R"(UPDATE bin."TBRIGHTS" SET "F"=1,"FILTR"='[@I]=2' WHERE "@I_WZOR"=?1 AND "TABLENAME"=?2)",
                    {group, rightsNameOf("FIRM")});
    groups.Locate("@I", {group});
    groups.edit();
    groups["PRZELEWY"] = int(AccessLevel::Correct);
    rights.SetAccessRights();
    groups.post();
    workIn(group);
    EXPECT_TRUE(on("FIRM").endsWith("[@I]=2")) << "firms that were closed to the group stay so";
}

TEST_F(Rights, ACancelledChangeChangesNothing)
{
    const int group = addGroup("Księgowe");
    // The new group is still the current row, so no search is needed before the edit.
    groups.edit();
    groups["GO_KS"] = false;
    groups.cancel();
    workIn(group);
    EXPECT_EQ(on("KSIEGA"), "ECDed");

    const QString count = R"(SELECT count(*) FROM bin."TBRIGHTS")";
    const int before = database().value(count).toInt();
    // A new group brings lines in TBRIGHTS with it, so a cancelled one must leave none behind.
    // Removing a stored group takes away one line for each guarded table.
    groups.append();
    groups["GO_KS"] = false;
    groups.cancel();
    EXPECT_EQ(database().value(count).toInt(), before);
    // The cancelled append may have left another row current, and the wrong group would be
    // removed.
    groups.Locate("@I", {group});
    groups.remove();
    EXPECT_EQ(database().value(count).toInt(), before - guardedTables().size());
}

TEST_F(Rights, AdministratorsCannotBeChanged)
{
    // The administrators are the one group of a new database and so the current row, both here and
    // for the lines in TbRightsT.
    EXPECT_THROW(groups.edit(), AbortError);
    EXPECT_THROW(groups.remove(), AbortError);
    rights.TbRightsT.open();
    EXPECT_THROW(rights.TbRightsT.edit(), AbortError);
    EXPECT_THROW(rights.TbRightsT.insert(), AbortError);
    EXPECT_THROW(rights.TbRightsT.remove(), AbortError);
    EXPECT_THROW(addGroup("Administratorzy"), AbortError);
    // The refused post leaves the new row open; this drops it.
    groups.cancel();
    EXPECT_EQ(user.take(),
              "E Nie wolno zmieniać właściwości grupy \"Administratorzy\"\n"
              "E Nie wolno usuwać grupy \"Administratorzy\"\n"
              "E Nie wolno zmieniać właściwości grupy \"Administratorzy\"\n"
              "E Pozycje w tym oknie tworzone są automatycznie\n"
              "E Grupa praw \"Administratorzy\" już istnieje");

    database().exec(R"(UPDATE bin."RIGHTS" SET "GO_WINDYK"=0,"Otwieranie"=NULL)"); // by an older program
    // The repair happens on opening: a right that is off and one that is empty both come back as
    // true.
    groups.close();
    groups.open();
    EXPECT_TRUE(groups["GO_WINDYK"].asBoolean() && groups["Otwieranie"].asBoolean());
}

TEST_F(Rights, OneTableCanBeNarrowed)
{
    workIn(addGroup("Terenowi"));
    QzTable &tables = rights.TbRightsT;
    tables.open();
    // The lines belong to the group just added, one for each guarded table.
    EXPECT_EQ(tables.recordCount(), guardedTables().size());
    ASSERT_TRUE(tables.Locate("TABLENAME", {"KONTRAHENCI"}));
    tables.edit();
    tables["F6"] = false;
    tables["F"] = 1;
    tables["FILTR"] = "[Miasto]='Łódź'";
    // The filter is checked on post, and the error names the field that KONTRAH doesn't have. The
    // row stays open for editing, so the next two lines can correct the filter and post again.
    EXPECT_THAT([&] { tables.post(); }, ThrowsMessage<Error>(HasSubstr("Miasto")));
    tables["FILTR"] = "[Skrót nazwy]='Ż*'"; // as the list calls it
    tables.post();
    // Switching F6 off takes away changing one's own rows and those of others, but leaves creating
    // and deleting. The title in the filter was replaced by the column's name.
    EXPECT_EQ(on("KONTRAH"), "-CD-d[Skrot]='Ż*'");

    QzTable contractors("KONTRAH");
    // Rights must be found by the table's real name. Looked up as KLIENCI, the line narrowed above
    // would be missed and editing allowed.
    contractors.setOutTableName("KLIENCI"); // as users read it
    CheckRightsTable(contractors);
    EXPECT_FALSE(contractors.MayEdit);
    EXPECT_TRUE(contractors.MayDeleteOthers);

    // Written by SQL, because post would refuse a filter without its closing bracket.
    database().exec(R"(UPDATE bin."TBRIGHTS" SET "FILTR"='[Skrot' WHERE "TABLENAME"='KONTRAHENCI')");
    EXPECT_EQ(on("KONTRAH"), "-----[@I]<0") << "a filter that can't be read hides everything";
    tables.edit();
    // The choice in F fills the filter at once, before any post: 2 hides every row, 0 removes the
    // filter, and 1, used above, leaves room for one's own.
    tables["F"] = 2;
    EXPECT_EQ(tables["FILTR"].asString(), "[@I]<0");
    tables["F"] = 0;
    EXPECT_TRUE(tables["FILTR"].isNull());
}
