#include "base/filelock.h"
#include "data/dm.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/dialogs/paneldialog.h"
#include "users/rdm.h"
#include "users/users.h"
#include "users/windows/groups.h"
#include "users/windows/password.h"
#include "users/windows/passwordedit.h"
#include "users/windows/users.h"
#include <QCheckBox>
#include <QPushButton>

// Users and groups, entered by keyboard.

class UserWindows : public testing::Test {
protected:
    UserWindows()
    {
        User admin;
        admin.number = 1;
        admin.name = "ADMIN";
        admin.administrator = true;
        session().setUser(admin);
        users.BeforePostConfirmation = false;
        users.open();
        for (const char *name : {"ADMIN", "JAN"}) {
            users.append();
            users["Imie"] = name;
            if (!users["Nazwa"].readOnly) {
                users["Nazwa"] = name;
                users["@IRights"] = 1;
            }
            users.post();
        }
    }

    OpenDatabase db;
    ScriptedMessages user;
    QzTable &users = DM().UserT;
};

TEST_F(UserWindows, ANewUserIsTyped)
{
    TUserF window;
    showAndActivate(window);
    EXPECT_EQ(window.windowTitle(), "UŻYTKOWNICY - ADMIN");
    picture(window, "users-list");
    press(Qt::Key_Insert);
    type("ewa");
    press(Qt::Key_Return);
    type("krótk");
    press(Qt::Key_Return);
    EXPECT_EQ(user.take(), "E Hasło powinno składać się z co najmniej sześciu znaków i zawierać jakiekolwiek litery");
    type("ie hasło");
    press(Qt::Key_Return);
    type("Ewa");
    press(Qt::Key_Return);
    type("Nowak");
    press(Qt::Key_Return);
    type("a"); // opens the list of groups
    press(Qt::Key_Return);
    picture(window, "users-new");
    press(Qt::Key_PageDown);
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(window.MainPage->currentWidget(), window.Lista);
    EXPECT_EQ(users["Nazwa"].asString() + ' ' + users["Grupa"].asString(), "EWA Administratorzy");
    EXPECT_EQ(checkPassword("ewa", "krótkie hasło").lastName, "Nowak");
    window.close();
}

TEST_F(UserWindows, APasswordDoesNotGoByMistake)
{
    users.Locate("@I", {2});
    users.edit();
    users["Haslo"].setText("tajne-1");
    users.post();
    TUserF window;
    showAndActivate(window);
    users.Locate("@I", {2});
    press(Qt::Key_F6);
    for (const Answer answer : {Answer::No, Answer::Yes}) {
        window.findChild<PasswordDBEdit *>()->setFocus();
        type("x");
        press(Qt::Key_Backspace);
        user.answer(answer);
        press(Qt::Key_Return);
        EXPECT_EQ(user.take(), "? Usunąć hasło?");
        EXPECT_EQ(users["Haslo"].isNull(), answer == Answer::Yes);
    }
    users.cancel();
    window.close();
}

TEST_F(UserWindows, OthersLearnNothingOfAPassword)
{
    OpenDatabase::setUser(2);
    TUserF window;
    showAndActivate(window);
    window.MainPage->setCurrentWidget(window.Pozycja);
    const auto &password = *window.findChild<PasswordDBEdit *>();
    EXPECT_EQ(password.placeholderText(), "bez hasła");
    users.Locate("@I", {1});
    EXPECT_EQ(password.placeholderText(), "");
    for (const Field *offered : window.offeredFields(true))
        EXPECT_NE(offered->name(), "Haslo") << "a search would find out its hash letter by letter";
    window.close();
}

TEST_F(UserWindows, TheAdministratorEndsASession)
{
    const auto atWork = FileLock::tryLock(session().binFile("log2.txt.lock"));
    database().exec(R"(UPDATE bin."USERS" SET "@InUse"=1)");
    TUserF window;
    showAndActivate(window);
    window.MainPage->setCurrentWidget(window.Pozycja);
    users.Locate("@I", {2});
    auto *end = window.findChild<QPushButton *>("Odlacz");
    ASSERT_TRUE(end && end->isEnabled());
    picture(window, "users-view");
    user.answer(Answer::Yes);
    end->click();
    EXPECT_EQ(user.take(), "? Odłączyć użytkownika JAN?");
    EXPECT_TRUE(database().value(R"(SELECT "@ForceEnd" FROM bin."USERS" WHERE "@I"=2)").toBool());
    EXPECT_FALSE(end->isEnabled());
    users.Locate("@I", {1});
    EXPECT_FALSE(end->isEnabled()) << "ADMIN is not disconnected, by the menu neither";
    window.close();

    EXPECT_EQ(clearDeadMarks(), 1) << "only JAN really works";
}

TEST_F(UserWindows, GroupsGetTheirRights)
{
    TfrmGrpRights window;
    showAndActivate(window);
    press(Qt::Key_Insert);
    type("Goście");
    picture(window, "groups-new");
    click(window, "Brak praw");
    click(window, "&Ustaw prawa dostępu");
    press(Qt::Key_PageDown);
    const QzTable &groups = dataModule<TRDM>().RightsT;
    EXPECT_EQ(groups["NAZWA"].asString(), "Goście");
    EXPECT_FALSE(groups["GO_KS"].asBoolean());

    TfrmRights tables;
    showAndActivate(tables);
    picture(tables, "rights-list");
    press(Qt::Key_Insert);
    press(Qt::Key_Return);
    picture(tables, "rights-view");
    EXPECT_FALSE(tables.findChild<QCheckBox *>("F6A")->isEnabled());
    tables.close();
    window.close();
}

TEST(PasswordWindow, ChangesIt)
{
    const OpenDatabase db;
    ScriptedMessages user;
    database().exec(R"(INSERT INTO bin."USERS"("@I","Nazwa") VALUES(1,'ADMIN'))");
    TfrmPass password;
    inDialog<PanelDialog>([&](PanelDialog &dialog) {
        picture(dialog, "password");
        press(Qt::Key_PageDown, Qt::AltModifier);
    });
    EXPECT_FALSE(password.Execute());
    EXPECT_EQ(user.take(), "E Nieprawidłowe powtórzenie hasła") << "nothing typed changes nothing";

    inDialog<PanelDialog>([&](PanelDialog &) {
        for (const char *typed : {"", "nowe-1", "nowe-1"}) {
            type(typed);
            press(Qt::Key_Return);
        }
        press(Qt::Key_Return); // on OK
    });
    EXPECT_TRUE(password.Execute());
    EXPECT_EQ(user.take(), "I Hasło zostało pomyślnie zmienione");
    EXPECT_EQ(checkPassword("admin", "nowe-1").number, 1);
}
