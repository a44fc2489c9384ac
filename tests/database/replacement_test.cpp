#include "base/files.h"
#include "database/replacement.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include <QDir>
#include <gmock/gmock.h>

namespace {

/// A database that somebody sent, or whose folder others may write, and the files of the user who opens it.
class PlantedReplacement : public testing::Test {
protected:
    PlantedReplacement()
    {
        makeDatabase(root);
        replaceFile(home + "/.bashrc", "his own");
        replaceFile(work + "/nowe/.bashrc", "planted");
        replaceFile(work + "/stare/.bashrc", "planted");
    }
    void plan(const QByteArray &text) const { replaceFile(work + "/plan.json", text); }
    QString settle() const
    {
        try {
            settleReplacementIn(root);
        } catch (const Error &error) {
            return error.message;
        }
        return {};
    }
    /// A link in the place of whatever was there.
    void link(const QString &to, const QString &place) const
    {
        QDir(root + '/' + place).removeRecursively();
        ASSERT_TRUE(QFile::link(to, root + '/' + place));
    }
    void expectUntouched() const
    {
        EXPECT_EQ(QDir(home).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot), QStringList(".bashrc"));
        EXPECT_EQ(readFile(home + "/.bashrc"), "his own");
    }

    QTemporaryDir disk;
    const QString home = disk.filePath("home");
    const QString root = disk.filePath("books");
    const QString work = root + "/KONWERSJA.robocza";
    ScriptedMessages user;
};

} // namespace

TEST_F(PlantedReplacement, ItsPlanNamesNothingButFilesOfTheDatabase)
{
    for (const char *name : {"../home/.bashrc", "BIN/../../home/.bashrc", "DANE.1/../../home/.bashrc", "BIN", "BIN/..",
                             "DANE.1/", "DANE.1\\n/x", "KONWERSJA.robocza"}) {
        plan(QByteArray(R"({"leaving":["%"],"coming":[],"mark":5})").replace('%', name));
        EXPECT_THAT(settle().toStdString(), testing::HasSubstr("Niedozwolona nazwa")) << name;
        expectUntouched();
    }
    for (const char *name : {"DANE.1", "DANE.12/user.ini", "BIN/..ini"}) {
        plan(QByteArray(R"({"leaving":["%"],"coming":[],"mark":5})").replace('%', name));
        EXPECT_EQ(settle(), "") << name;
    }
}

TEST_F(PlantedReplacement, FollowsNoLink)
{
    const char *const moving = R"({"leaving":["DANE.7/.bashrc"],"coming":[],"mark":5})";
    replaceFile(work + "/stare/DANE.7/.bashrc", "planted");
    link(home, "DANE.7");
    plan(moving);
    EXPECT_THAT(settle().toStdString(), testing::HasSubstr("dowiązanie nie jest tu dozwolone"));
    expectUntouched();

    link(home, "KONWERSJA.robocza/stare"); // the old data of a replacement that holds are deleted
    plan(R"({"leaving":[],"coming":[],"mark":0})");
    settle();
    expectUntouched();

    link(home, "KONWERSJA.robocza");
    settle();
    expectUntouched();
}
