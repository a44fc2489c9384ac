#include "base/errors.h"
#include "base/files.h"
#include "core/copyfiles.h"
#include "core/progress.h"
#include "support/infolder.h"
#include "support/scripted_messages.h"

/// Records what a user would see.
class Recorded : public ProgressView {
public:
    Recorded() { setProgressView(this); }
    ~Recorded() override { setProgressView(nullptr); }
    QStringList seen;
    int breathed = 0;
    bool broken = false;

    void begin(int level, bool dialog, const QString &caption, const QString &message, bool) override
    {
        seen += QString("%1%2 %3: %4").arg(level).arg(dialog ? "" : " cursor", caption, message);
    }
    void message(int level, const QString &text) override { seen += QString("%1 %2").arg(level).arg(text); }
    void position(int level, int percent, int remaining, int) override
    {
        seen += QString("%1 %2%%3").arg(level).arg(percent).arg(remaining < 0 ? "" : " left");
    }
    void breathe() override { ++breathed; }
    bool breakRequested(int) const override { return broken; }
    void end(int level) override { seen += QString("%1 end").arg(level); }
};

TEST(Progress, ShowsTwoLevelsAndShortWorkAsACursor)
{
    Recorded view;
    {
        Progress outer(2, 4, "Kopiowanie", "Zbiory");
        outer.step();
        {
            Progress inner(10, 3, "Krótkie", "x");
            inner.step();
            Progress deepest(0, 3, "Głębiej", "x");
            deepest.step();
        }
        outer.step("Dalej");
        outer.step("Dalej");
    }
    EXPECT_EQ(view.seen.join('|'),
              "1 Kopiowanie: Zbiory . . .|1 25%|2 cursor Krótkie: x . . .|2 end|1 Dalej|1 50%|"
              "1 75% left|1 end");
}

TEST(Progress, TellsTheViewAtMostAHundredTimes)
{
    Recorded view;
    Progress work(0, 100000, "Kopiowanie", "x");
    for (int step = 0; step < 100000; ++step)
        work.step();
    EXPECT_EQ(view.seen.size(), 101);
    EXPECT_EQ(view.seen.last(), "1 100% left");
}

class Copying : public InFolder { };

TEST_F(Copying, StopsAtTheBreakButtonAndLeavesWholeFiles)
{
    replaceFile(folder.path() + "/a/1.txt", QByteArray(3000000, 'x'));
    const QString target = folder.path() + "/b/1.txt";
    Recorded view;
    ScriptedMessages user;
    view.broken = true;
    CopyFolderFiles(folder.path() + "/a", folder.path() + "/b", "*.*");
    EXPECT_FALSE(pathExists(target));
    view.broken = false;
    CopyFolderFiles(folder.path() + "/a", folder.path() + "/b", "*.*");
    EXPECT_EQ(readFile(target).size(), 3000000);
    EXPECT_EQ(user.take(),
              "E Nie wszystkie pliki skopiowane\r\n\r\nKopiowanie przerwane przez użytkownika\n"
              "I OK. Wszystkie pliki skopiowane");
}

TEST_F(Copying, KeepsWhatFirmsHave)
{
    for (const char *file : {"new/x.ini", "DANE.0/y", "DANE.1/X.ini", "DANE.2/y"})
        replaceFile(folder.path() + '/' + file, file);
    CopyToAllFirmFolders(folder.path() + "/new", "*.ini");
    EXPECT_FALSE(pathExists(folder.path() + "/DANE.0/x.ini"));
    EXPECT_EQ(readFile(folder.path() + "/DANE.1/x.ini"), "DANE.1/X.ini");
    EXPECT_EQ(readFile(folder.path() + "/DANE.2/x.ini"), "new/x.ini");
}
