#include "base/clock.h"
#include "base/errors.h"
#include "base/files.h"
#include "base/formats.h"
#include "core/closedperiod.h"
#include "core/condmessages.h"
#include "core/firmsections.h"
#include "core/program.h"
#include "core/secrets.h"
#include "core/sessionlog.h"
#include "core/usersettings.h"
#include "core/workdates.h"
#include "support/infolder.h"
#include "support/scripted_messages.h"
#include <QFileInfo>
#include <gmock/gmock.h>

using Settings = InFolder;

TEST_F(Settings, AClosedFileForgetsAndGivesNothing)
{
    userIni(1).close();
    IniWriteString(u"Okno", u"Tytuł", 1, "a");
    EXPECT_EQ(IniReadString(u"Okno", u"Tytuł", 1, "X"), "");
    EXPECT_EQ(IniReadInteger(u"Okno", u"Tytuł", 1, 5), 0);
    EXPECT_EQ(IniReadDate(u"Okno", u"Tytuł", 1, QDate(2024, 5, 5)), QDate(2024, 5, 5));
}

TEST_F(Settings, EveryWriteIsSeenAtOnceByOthers)
{
    IniWriteMultiline(u"Okno", u"Opis", 1, "a\r\nb");
    EXPECT_EQ(IniReadMultiline(u"okno", u"opis", 1, {}), "a\r\nb");
    IniStore other(session().binFile("user3.ini"));
    EXPECT_EQ(other.read().readString(u"Okno", u"Opis"), "a@$%b");
    other.write(u"Okno", u"Opis", QString("c"));
    EXPECT_EQ(IniReadString(u"Okno", u"Opis", 1, {}), "c");
}

TEST_F(Settings, LayoutsOfEarlierVersionsKeepTheirColumns)
{
    replaceFile(session().binFile("user4.ini"),
                "[Kontrah]\r\nCCount=1\r\nFName1=Skrot\r\nCWidth1=140\r\nCFStyle1=1\r\n[Inne]\r\nFName1=x\r\n");
    replaceFile(session().binFile("1024x768.ini"), "[Kontrah]\r\nCCount=1\r\nTCaption1=Skr\xF3t\r\n");
    User earlier;
    earlier.number = 4;
    ApplyUserSettings(earlier);
    EXPECT_EQ(IniReadString(u"Kontrah", u"FN1", 1, {}), "Skrot");
    EXPECT_EQ(IniReadInteger(u"Kontrah", u"CW1", 1, 0), 140);
    EXPECT_EQ(IniReadInteger(u"Kontrah", u"CFT1", 1, 0), 1);
    EXPECT_EQ(IniReadString(u"Kontrah", u"FName1", 1, {}), "");
    EXPECT_EQ(IniReadString(u"Inne", u"FName1", 1, {}), "x") << "no layout";
    EXPECT_EQ(IniStore(session().binFile("1024x768.ini")).read().readString(u"Kontrah", u"TC1"), "Skrót") << "of all";
    releaseUserSettings();
}

TEST_F(Settings, UsersChangeOnlyWhatTheInstallationLeavesThem)
{
    IniWriteInteger(u"Ksiega", u"PrzelewDni", 1, 7);
    ProgIniWriteInteger(u"Ksiega", u"PrzelewDni", 21);
    EXPECT_EQ(ReadSettingInteger(u"Ksiega", u"PrzelewDni", 14), 21);
    ProgIniWriteBool(u"Ksiega", u"UserCanChange", true);
    EXPECT_EQ(ReadSettingInteger(u"Ksiega", u"PrzelewDni", 14), 7);
}

TEST_F(Settings, AMessageSwitchedOffKeepsItsAnswer)
{
    ScriptedMessages user{Answer::No, Answer::Yes};
    user.dontShowAgain = true;
    EXPECT_EQ(ShowCondWarning(CondMessage::UnknownDiskSpace, "Na pewno?", CondKind::Question), Answer::No);
    EXPECT_FALSE(CondWarningEnabled(CondMessage::UnknownDiskSpace));
    EXPECT_EQ(ShowCondWarning(CondMessage::UnknownDiskSpace, "Na pewno?", CondKind::Question), Answer::No);
    EXPECT_EQ(user.take(), "? Na pewno?");
    ReenableCondWarning(CondMessage::UnknownDiskSpace);
    EXPECT_EQ(ShowCondWarning(CondMessage::UnknownDiskSpace, "Na pewno?", CondKind::Question), Answer::Yes);
}

/// Otherwise next month's amount would never be told.
TEST_F(Settings, AWarningOfAmountsIsSwitchedOffOnlyWhileTheyAreTheSame)
{
    ScriptedMessages user;
    user.dontShowAgain = true;
    for (const char *about : {"1", "1", "2", "1", "2"})
        showAmountsWarning(CondMessage::ChangedSinceClosing, "Zmieniły się kwoty: styczeń", about);
    EXPECT_EQ(user.texts().size(), 2);
    showAmountsWarning(CondMessage::ChangedSinceClosing, "Zmieniły się kwoty: styczeń, luty", "1");
    EXPECT_EQ(user.texts().size(), 3);
    EXPECT_TRUE(CondWarningEnabled(CondMessage::ChangedSinceClosing));
    reenableAllCondWarnings();
    showAmountsWarning(CondMessage::ChangedSinceClosing, "Zmieniły się kwoty: styczeń", "1");
    EXPECT_EQ(user.texts().size(), 4);
}

TEST_F(Settings, RestoredFirmSectionsReplaceTheOldOnes)
{
    replaceFile(session().binFile("program.ini"),
                "[Firma_1]\r\na=1\r\n[Firma_3]\r\na=1\r\n[Og\xF3lne]\r\nx=1\r\n[ZESTAW]\r\nz=1\r\n");
    replaceFile(folder.path() + "/old.ini", "[Firma_1]\r\nb=2\r\n[firma_2]\r\nb=a=b\r\n[Inne]\r\nx=2\r\n");
    CopyFirmSections(folder.path() + "/missing.ini");
    EXPECT_EQ(programIni().read().sections().size(), 4) << "nothing is lost for it";
    CopyFirmSections(folder.path() + "/old.ini");
    EXPECT_EQ(programIni().read().contents(), "[Og\xF3lne]\r\nx=1\r\n[Firma_1]\r\nb=2\r\n[firma_2]\r\nb=a=b\r\n");
    session().setFirm({2, "Druga", {}});
    EraseFirmSections(FirmSections::OfCurrentFirm);
    EXPECT_EQ(programIni().read().sections(), QStringList({"Ogólne", "Firma_1"}));
    EraseFirmSections(FirmSections::All);
    EXPECT_EQ(programIni().read().sections(), QStringList("Ogólne"));
}

TEST_F(Settings, WorkingDatesComeBackAfterLogon)
{
    Clock::set(QDateTime(QDate(2024, 5, 10), QTime(8, 0)));
    ReadWorkingDates();
    EXPECT_EQ(WorkingDate(), QDate(2024, 5, 10));
    EXPECT_EQ(WorkingPeriodKind(), WholeYear);
    WorkDates dates = session().dates();
    dates.useSystemDate = false;
    dates.date = QDate(2023, 2, 3);
    dates.onlyCurrentDay = true;
    session().setDates(dates);
    writeWorkingDates(false);
    session().setDates(WorkDates::atStart());
    ReadWorkingDates();
    EXPECT_EQ(WorkingDate(), QDate(2023, 2, 3));
    EXPECT_EQ(WorkingPeriodBegin(), QDate(2023, 2, 3));
    EXPECT_EQ(WorkingYear(), 2023);
    Clock::set({});
}

TEST_F(Settings, ANewRowGetsTheNearestOpenDayOfItsPeriod)
{
    const QDate march1(2024, 3, 1), march31(2024, 3, 31);
    ScriptedMessages user;
    for (const auto &[closed, day, used] : {std::tuple{QDate(), QDate(2024, 3, 9), QDate(2024, 3, 9)},
                                            {QDate(), {2024, 2, 9}, march1},
                                            {QDate(), {2024, 4, 9}, march31},
                                            {{2024, 3, 15}, {2024, 2, 9}, {2024, 3, 16}},
                                            {{2024, 3, 15}, {2024, 4, 9}, march31},
                                            {march31, {2024, 4, 9}, march31}}) { // nor does it leave the list
        WorkDates dates = session().dates();
        dates.periodBegin = march1;
        dates.periodEnd = march31;
        dates.generalClose = closed;
        session().setDates(dates);
        EXPECT_EQ(nearestOpenDay(day), used);
        EXPECT_EQ(keepInPeriod(day), used);
        EXPECT_EQ(user.take().contains("Zostanie użyta data " + formatDate(used)), day != used);
    }
    EXPECT_EQ(keepInPeriod({2024, 3, 2}), QDate(2024, 3, 2)) << "whoever typed a closed day is told beside it";
    EXPECT_EQ(user.take(), "");
}

TEST_F(Settings, ADayEndsWhileTheProgramRuns)
{
    Clock::set(QDateTime(QDate(2026, 12, 26), QTime(23, 59)));
    session().setDates(WorkDates::atStart());
    Clock::set(QDateTime(QDate(2026, 12, 27), QTime(0, 1)));
    followSystemDate();
    EXPECT_EQ(WorkingDate(), QDate(2026, 12, 27));
    WorkDates chosen = session().dates();
    chosen.useSystemDate = false;
    chosen.date = QDate(2026, 12, 1);
    session().setDates(chosen);
    followSystemDate();
    EXPECT_EQ(WorkingDate(), QDate(2026, 12, 1));
    Clock::set({});
}

/// Else documents of January would be dated 31 December. Who goes back to this year has chosen nothing for the next
/// one.
TEST_F(Settings, APeriodThatNobodyChoseIsTheYearOfTheWorkingDate)
{
    const QDate december(2026, 12, 31), january(2027, 1, 1);
    const auto on = [](QDate day) { Clock::set(QDateTime(day, QTime(9, 0))); };
    for (const auto &[what, period, chosen, day, then] :
         {std::tuple{"none", int(WholeYear), false, QDate(), 2027},
          {"last year, and this one again", WholeYear, true, QDate(), 2027},
          {"month that a cash report asked for", 12, false, QDate(), 2026},
          {"working date", WholeYear, false, december, 2026}}) {
        userIni(1).update([](IniFile &ini) { ini.eraseSection(u"Daty"); });
        on(december);
        ReadWorkingDates();
        WorkDates dates = session().dates();
        if (chosen) {
            WorkDates lastYear = dates;
            lastYear.year = 2025;
            session().setDates(lastYear);
            writeWorkingDates(true);
            ReadWorkingDates();
            EXPECT_EQ(WorkingYear(), 2025);
        }
        dates.periodKind = period;
        dates.useSystemDate = day.isNull();
        session().setDates(dates);
        writeWorkingDates(chosen);
        on(january);
        followSystemDate();
        followWorkingYear();
        EXPECT_EQ(WorkingYear(), then) << what << ", left open at midnight";
        EXPECT_EQ(WorkingDate(), day.isNull() ? january : day) << what;
        ReadWorkingDates();
        EXPECT_EQ(WorkingYear(), period == WholeYear ? then : 2027) << what << ", started anew";
        EXPECT_EQ(WorkingPeriodEnd().year(), WorkingYear()) << what;
    }
    Clock::set({});
}

TEST_F(Settings, TheClosedPeriodIncludesItsLastDay)
{
    ScriptedMessages user{Answer::Yes, Answer::No};
    CheckClosedPeriod(RowOperation::Post, false, QDate(2024, 3, 31)); // nothing is closed yet
    WorkDates dates = session().dates();
    dates.generalClose = QDate(2024, 3, 31);
    session().setDates(dates);
    EXPECT_THROW(CheckClosedPeriod(RowOperation::Post, false, QDate(2024, 3, 31)), Error);
    EXPECT_THAT([] { CheckClosedPeriod(RowOperation::Post, false, {}); },
                testing::ThrowsMessage<Error>(testing::HasSubstr("pozycji bez daty")));
    CheckClosedPeriod(RowOperation::Post, false, QDate(2024, 4, 1));
    CheckClosedPeriod(RowOperation::Paste, true, QDate(2024, 3, 1));
    EXPECT_EQ(user.byDefault, Answer::No);
    EXPECT_THROW(CheckClosedPeriod(RowOperation::Delete, true, QDate(2024, 3, 1)), AbortError);
    EXPECT_EQ(user.texts().back(),
              "? Nie powinieneś usuwać tej pozycji.\rOkres do daty 31-03-2024 (włącznie) jest zamknięty. Kontynuować?");

    program().hasRight = [](const QString &right) { return right != "PRZELEWY"; };
    const auto restore = qScopeGuard([] { program().hasRight = {}; });
    EXPECT_THROW(CheckClosedPeriod(RowOperation::Post, false, QDate(2024, 4, 1)), Error) << "who may only read";
}

TEST_F(Settings, SecretsAreReadableOnlyByTheirOwner)
{
    qputenv("XDG_CONFIG_HOME", folder.path().toUtf8());
    writeSecret("user 3 mail", " żółw\n=");
    EXPECT_EQ(readSecret("user 3 mail"), " żółw\n=");
    EXPECT_EQ(QFileInfo(secretsFile()).permissions() & (QFile::ReadGroup | QFile::WriteGroup | QFile::ReadOther), 0);
    writeSecret("user 3 mail", "");
    EXPECT_FALSE(readFile(secretsFile()).contains("mail"));
    qunsetenv("XDG_CONFIG_HOME");
}

TEST_F(Settings, FollowTheUserWhoLogsOn)
{
    const QString crashed = CreateTempFolder();
    replaceFile(session().binFile("user5.ini"),
                "[LastTempDir]\r\nName=" + crashed.toUtf8() + "\r\n[D\x9Fwi\xEAki]\r\nError=1\r\n");
    User eve;
    eve.number = 5;
    ApplyUserSettings(eve);
    EXPECT_FALSE(pathExists(crashed));
    EXPECT_TRUE(pathExists(session().tempFolder));
    EXPECT_TRUE(sounds().error && !sounds().warning);
    EXPECT_TRUE(IsUserSessionLogInUse(5));
    EXPECT_EQ(IniReadString(u"MKL", u"AOF", 1, {}), "</b></FONT>");

    ApplyUserSettings(User{6});
    EXPECT_FALSE(IsUserSessionLogInUse(5));
    EXPECT_EQ(IniFile::load(session().binFile("user5.ini")).readString(u"LastTempDir", u"Name", "x"), "");
    EXPECT_FALSE(sounds().error);

    const QString running = session().tempFolder; // the same user's, in another database
    replaceFile(session().binFile("user7.ini"), "[LastTempDir]\r\nName=" + running.toUtf8() + "\r\n");
    session().tempFolder = CreateTempFolder();
    ApplyUserSettings(User{7});
    EXPECT_TRUE(pathExists(running));
    RemoveTempFolder(running);
    RemoveTempFolder(session().tempFolder);
    releaseUserSettings();
}

TEST(Passwords, AreSaltedHashes)
{
    const QString hash = hashPassword("Żółw1");
    EXPECT_NE(hash, hashPassword("Żółw1"));
    EXPECT_TRUE(verifyPassword("żÓŁW1", hash));
    EXPECT_FALSE(verifyPassword("Zolw1", hash) || verifyPassword("", hash) || verifyPassword("x", ""));
    EXPECT_TRUE(verifyPassword("", hashPassword("")));
}
