#include "base/filelock.h"
#include "base/files.h"
#include "core/secrets.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "engine/othercomputers.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/uncounted.h"
#include "users/users.h"
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

class TypedUsers : public testing::Test {
protected:
    TypedUsers()
    {
        workAs(1, true);
        users.open();
    }
    static void workAs(int number, bool administrator)
    {
        User user;
        user.number = number;
        user.administrator = administrator;
        session().setUser(user);
    }
    int add(const QString &name, const QString &password = {})
    {
        users.append();
        if (!users["Nazwa"].readOnly) // the first one is ADMIN by itself
            users["Nazwa"] = name;
        users["Haslo"].setText(password);
        PostWithFieldCheck(users);
        return users["@I"].asInteger();
    }

    OpenDatabase db;
    ScriptedMessages user;
    QzTable &users = []() -> QzTable & {
        DM().UserT.BeforePostConfirmation = false;
        return DM().UserT;
    }();
};

} // namespace

TEST_F(TypedUsers, PasswordsAreHashedAndNeverShown)
{
    const struct {
        const char *password;
        bool allowed;
    } cases[]{{"", true}, {"abcde", false}, {"123456", false}, {"12345ż", true}, {"Zima 2026", true}};
    add("ADMIN");
    for (const auto &[password, allowed] : cases) {
        users.edit();
        if (allowed)
            EXPECT_NO_THROW(users["Haslo"].setText(password)) << password;
        else
            EXPECT_THROW(users["Haslo"].setText(password), Error) << password;
        users.post();
    }
    const QString stored = database().value(R"(SELECT "Haslo" FROM bin."USERS")").toString();
    EXPECT_TRUE(verifyPassword("ZIMA 2026", stored));
    EXPECT_FALSE(stored.contains("2026"));
    EXPECT_EQ(users["Haslo"].displayText() + users["Haslo"].editText(), "");
    EXPECT_FALSE(users["Haslo"].visible) << "nor searched for";
    EXPECT_EQ(users["@LastPassDate"].asDate(), QDate::currentDate());
}

TEST_F(TypedUsers, OnlyAdministratorsAddDeleteAndGiveRights)
{
    add("ADMIN");
    const int jan = add("JAN");
    const int ewa = add("ewa");
    EXPECT_EQ(users["Nazwa"].asString(), "EWA");
    EXPECT_EQ(users["@IRights"].asInteger(), 0) << "no group, no rights";

    workAs(jan, false);
    EXPECT_THROW(users.append(), Error);
    EXPECT_THROW(users.remove(), Error);
    EXPECT_THROW(users.edit(), AbortError) << "another user's row";
    users.Locate("@I", {jan});
    users.edit();
    EXPECT_THROW(users["@IRights"] = 1, Error);
    users["Imie"] = "Jan";
    users.post();

    workAs(1, true);
    users.Locate("@I", {ewa});
    users.edit();
    users["@IRights"] = 1;
    users.post();
    EXPECT_EQ(users["Grupa"].asString(), "Administratorzy");
}

TEST_F(TypedUsers, ANameBelongsToOneUser)
{
    add("ADMIN");
    add("JAN");
    for (const char *taken : {"jan ", "Administrator"}) {
        EXPECT_THAT([&] { add(taken); }, ThrowsMessage<Error>(HasSubstr("już istnieje")));
        users.cancel();
    }
    users.Locate("Nazwa", {"JAN"});
    users.edit();
    users["Nazwa"] = "JANEK";
    users.post();
    EXPECT_EQ(userNamed("janek").number, 2);
}

TEST_F(TypedUsers, ADeletedUserLeavesNoSettingsToTheNextOne)
{
    add("ADMIN");
    const int jan = add("JAN");
    const QString settings = session().binFile("user" + QString::number(jan) + ".ini");
    const QString others = session().binFile("user" + QString::number(jan) + "1.ini");
    replaceFile(settings, "x");
    replaceFile(others, "x");
    const QStringList marked{R"(bin."BANK")", R"(firm."ZDARZEN")", R"(firm."KSIEGA")"};
    for (const QString &table : marked)
        storeUncounted("INSERT INTO " + table + R"(("@I","@P") VALUES(901,3),(902,1),(903,NULL))");
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "@PS"='111')");
    {
        const auto atWork = FileLock::tryLock(session().binFile("log" + QString::number(jan) + ".txt.lock"));
        EXPECT_THROW(users.remove(), AbortError);
        EXPECT_EQ(user.take(), "E Użytkownik JAN ma otwartą sesję. Najpierw go odłącz.");
    }
    users.remove();
    EXPECT_FALSE(pathExists(settings));
    EXPECT_TRUE(pathExists(others));
    for (const QString &table : marked)
        EXPECT_EQ(listOf<int>(R"(SELECT "@P" FROM )" + table + R"( WHERE "@I">900 ORDER BY "@I")"), QList({1, 1, 0}))
            << table;
    EXPECT_EQ(database().value(R"(SELECT substr("@PS",1,3) FROM firm."KSIEGA" WHERE "@I"=901)"), "101");
    EXPECT_EQ(add("ANNA"), jan) << "users are numbered without gaps";

    users.Locate("@I", {1});
    EXPECT_THROW(users.remove(), AbortError) << "ADMIN stays";
}

TEST_F(TypedUsers, AFirmThatIsBeingWrittenKeepsNobodyFromBeingDeleted)
{
    add("ADMIN");
    add("JAN");
    const auto folder = [](int firm) { return session().databaseFolder + "/DANE." + QString::number(firm); };
    for (const int firm : {2, 3, 1}) {
        db.setFirm(firm);
        storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","@P") VALUES(901,3))");
    }
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa") VALUES(2,'DĄB'))");
    Database colleague(session().databaseFolder);
    const Transaction stores(colleague, folder(2));
    setPatience(database(), 200);
    users.remove();
    EXPECT_FALSE(users.Locate("Nazwa", {"JAN"}));
    EXPECT_THAT(user.take().toStdString(), HasSubstr("nie można było teraz zmienić: DĄB."));
    for (const auto &[firm, marks] : {std::pair{1, 1}, {2, 3}, {3, 1}})
        EXPECT_EQ(database().value(R"(SELECT "@P" FROM )" + database().schema(folder(firm)) + R"(."KSIEGA")"), marks);
}

TEST_F(TypedUsers, AdminIsAlwaysAnAdministrator)
{
    add("ADMIN");
    add("JAN");
    storeUncounted(R"(UPDATE bin."USERS" SET "@IRights"=NULL)");
    users.close();
    users.open();
    EXPECT_EQ(userNumbered(1).administrator, true);
    EXPECT_EQ(database().value(R"(SELECT "@IRights" FROM bin."USERS" WHERE "@I"=2)"), QVariant());
}

TEST_F(TypedUsers, AUserChangesHisPassword)
{
    add("ADMIN", "stare-1");
    users.edit();
    users["@PassChange"] = true;
    users.post();
    const struct {
        const char *old, *fresh, *repeated, *fault;
    } cases[]{
        {"stare-1", "STARE-1", "STARE-1", "musi różnić się od starego"},
        {"inne-1", "nowe-1", "nowe-1", "Nieprawidłowe stare hasło"},
        {"stare-1", "nowe-1", "nowe-2", "Nieprawidłowe powtórzenie hasła"},
        {"stare-1", "nowe", "nowe", "co najmniej sześciu znaków"},
    };
    for (const auto &c : cases)
        EXPECT_THAT([&] { changePassword(c.old, c.fresh, c.repeated); }, ThrowsMessage<Error>(HasSubstr(c.fault)));
    changePassword("Stare-1", "Nowe-1", "NOWE-1");
    EXPECT_EQ(checkPassword("admin", "nowe-1").number, 1);
    EXPECT_THROW(checkPassword("admin", "stare-1"), Error);
}

TEST(FirstFreeKey, FillsTheFirstGap)
{
    const OpenDatabase open;
    const QzTable firms("FIRM");
    const auto keysWith = [&](const QString &keys) {
        storeUncounted(R"(DELETE FROM bin."FIRM")");
        for (const QString &key : keys.split(' ', Qt::SkipEmptyParts))
            database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa") VALUES(?1,?2))", {key.toInt(), key});
        return FirstFreeKey(firms);
    };
    EXPECT_EQ(keysWith(""), 1);
    EXPECT_EQ(keysWith("1 2 4"), 3);
    EXPECT_EQ(keysWith("1 2 3"), 4);
    EXPECT_EQ(keysWith("2 3"), 1);
}
