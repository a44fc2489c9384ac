#include "core/session.h"
#include "core/settings.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>

class Settings : public testing::Test {
protected:
    void SetUp() override { session().databaseFolder = folder.path(); }
    void TearDown() override
    {
        userIni(1).close();
        session().clear();
    }
    QTemporaryDir folder;
};

TEST_F(Settings, AClosedFileForgetsAndGivesNothing)
{
    IniWriteString(u"Okno", u"Tytuł", 1, "a");
    EXPECT_EQ(IniReadString(u"Okno", u"Tytuł", 1, "X"), "");
    EXPECT_EQ(IniReadInteger(u"Okno", u"Tytuł", 1, 5), 0);
    EXPECT_EQ(IniReadDate(u"Okno", u"Tytuł", 1, QDate(2024, 5, 5)), QDate(2024, 5, 5));
}

TEST_F(Settings, EveryWriteIsSeenAtOnceByOthers)
{
    userIni(1).open(session().binFile("user3.ini"));
    IniWriteMultiline(u"Okno", u"Opis", 1, "a\r\nb");
    EXPECT_EQ(IniReadMultiline(u"okno", u"opis", 1, {}), "a\r\nb");
    IniStore other(session().binFile("user3.ini"));
    EXPECT_EQ(other.read().readString(u"Okno", u"Opis"), "a@$%b");
    other.write(u"Okno", u"Opis", QString("c"));
    EXPECT_EQ(IniReadString(u"Okno", u"Opis", 1, {}), "c");
}

TEST_F(Settings, UsersChangeOnlyWhatTheInstallationLeavesThem)
{
    userIni(1).open(session().binFile("user3.ini"));
    IniWriteInteger(u"Ksiega", u"PrzelewDni", 1, 7);
    ProgIniWriteInteger(u"Ksiega", u"PrzelewDni", 21);
    EXPECT_EQ(ReadSettingInteger(u"Ksiega", u"PrzelewDni", 14), 21);
    ProgIniWriteBool(u"Ksiega", u"UserCanChange", true);
    EXPECT_EQ(ReadSettingInteger(u"Ksiega", u"PrzelewDni", 14), 7);
}
