#include "core/administratorsini.h"
#include "core/settings.h"
#include "core/workdates.h"
#include "data/dm.h"
#include "data/windows/about.h"
#include "data/windows/background.h"
#include "data/windows/dates.h"
#include "data/windows/help.h"
#include "network/windows/recommend.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/dateedit.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/tlform.h"
#include <QCheckBox>
#include <QComboBox>
#include <QDesktopServices>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QSpinBox>
#include <QTest>
#include <QTextBlock>
#include <QTextBrowser>
#include <sys/stat.h>

class Dialogs : public testing::Test {
protected:
    OpenDatabase db;
    ScriptedMessages user;
};

TEST_F(Dialogs, DatesAreSet)
{
    session().setDates({.date = QDate(2026, 3, 5),
                        .periodBegin = QDate(2026, 1, 1),
                        .periodEnd = QDate(2026, 12, 31),
                        .periodKind = WholeYear,
                        .year = 2026,
                        .useSystemDate = false});
    TSetDateF dates;
    const auto choose = [&](int kind, int year) {
        inDialog<PanelDialog>([&, kind, year](PanelDialog &dialog) {
            picture(dialog, "dates");
            dates.findChild<QComboBox *>()->setCurrentIndex(kind - 1);
            dates.findChild<QSpinBox *>()->setValue(year);
            press(Qt::Key_PageDown, Qt::AltModifier);
        });
        EXPECT_TRUE(dates.Execute());
    };
    choose(2, 2024);
    EXPECT_EQ(WorkingPeriodEnd(), QDate(2024, 2, 29));
    EXPECT_EQ(WorkingDate(), QDate(2026, 3, 5));
    choose(FromTo, 2023);
    EXPECT_EQ(WorkingPeriodBegin(), QDate(2023, 2, 1));
    EXPECT_EQ(user.take(), "");
    choose(WholeYear, 1850);
    EXPECT_EQ(user.take(), "W Błędny rok: 1850. Ustawiono okres w roku 2026.");
    EXPECT_EQ(WorkingYear(), 2026) << "the year of the current date";
}

TEST_F(Dialogs, OnlyTheClosingDateThatWasTypedChanges)
{
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa") VALUES(1,'A'))");
    TSetDateF dates;
    inDialog<PanelDialog>([&](PanelDialog &) {
        database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"='2026-03-31')"); // on another computer
        press(Qt::Key_PageDown, Qt::AltModifier);
    });
    EXPECT_TRUE(dates.Execute());
    EXPECT_EQ(database().value(R"(SELECT "CloseDate" FROM bin."FIRM")").toString(), "2026-03-31");
    EXPECT_EQ(GeneralCloseDate(), QDate(2026, 3, 31));
}

/// It stays when its year is over; until then it follows the year.
TEST_F(Dialogs, OnlyAPeriodThatWasChosenIsKept)
{
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa") VALUES(1,'A'))");
    userIni(1).open(session().binFile("user1.ini"));
    ReadWorkingDates();
    const QDate today = WorkingDate(), before = today.addYears(-1);
    TSetDateF dates;
    const auto changed = [&](const std::function<void()> &change) {
        inDialog<PanelDialog>([&](PanelDialog &) {
            change();
            press(Qt::Key_PageDown, Qt::AltModifier);
        });
        EXPECT_TRUE(dates.Execute());
        return userIni(1).read().value(u"Daty", u"mainCurYear").has_value();
    };
    auto *system = dates.findChild<QCheckBox *>();
    const auto days = dates.findChildren<QzDateEdit *>();
    const auto setDay = [&](QDate date) {
        system->setChecked(false);
        days[2]->setDate(date);
    };
    EXPECT_FALSE(changed([] {}));
    EXPECT_FALSE(changed([&] { days[3]->setDate(before); }));
    EXPECT_EQ(GeneralCloseDate(), before);
    EXPECT_FALSE(changed([&] { setDay(before); }));
    EXPECT_EQ(WorkingDate(), before);
    EXPECT_EQ(WorkingYear(), before.year());
    EXPECT_FALSE(changed([&] { system->setChecked(true); }));
    EXPECT_EQ(WorkingYear(), today.year());
    auto *month = dates.findChild<QComboBox *>();
    auto *year = dates.findChild<QSpinBox *>();
    EXPECT_TRUE(changed([&] { month->setCurrentIndex(0); }));
    EXPECT_FALSE(changed([&] { month->setCurrentIndex(WholeYear - 1); }));
    EXPECT_TRUE(changed([&] { year->setValue(before.year()); }));
    EXPECT_TRUE(changed([] {}));
    EXPECT_FALSE(changed([&] { year->setValue(today.year()); }));
}

TEST_F(Dialogs, DatesStayWhileARowIsBeingTyped)
{
    QzTable banks("BANK");
    banks.EnsureOpen();
    TLForm window;
    window.setWindowTitle("BANKI");
    window.Table = &banks;
    window.IniSection = "Banki";
    window.show();
    banks.insert();
    try {
        TSetDateF().Execute();
        ADD_FAILURE() << "the row would go out of sight";
    } catch (const Error &error) {
        EXPECT_TRUE(error.message.endsWith("pozycji w oknie BANKI.")) << error.message;
    }
    banks.cancel();
}

/// A colleague writes the shared settings; what the system starts for a file, he could have put there too.
TEST_F(Dialogs, AboutTheProgramOpensPagesOnly)
{
    administratorsIni().write(u"Serwis", u"Strona", "file:///srv/biuro/obcy.desktop");
    QTextBrowser opened;
    QDesktopServices::setUrlHandler("file", &opened, "setSource");
    TAboutF about;
    showAndActivate(about);
    for (QLabel *label : about.findChildren<QLabel *>())
        if (label->text().contains("obcy"))
            QTest::mouseClick(label, Qt::LeftButton, {}, {10, label->height() / 2});
    QDesktopServices::unsetUrlHandler("file");
    EXPECT_EQ(opened.source(), QUrl());
    EXPECT_EQ(user.take(), "E Nieprawidłowy adres strony: file:///srv/biuro/obcy.desktop");
}

/// The picture for all lies where all may write: the program starts whatever is there.
TEST_F(Dialogs, ABackgroundIsAPictureOrNothing)
{
    const QString standard = session().binFile("Tlo.png"), other = db.folder() + "/obcy.png";
    QImage paper(8, 8, QImage::Format_RGB32);
    paper.fill(Qt::white);
    ASSERT_TRUE(paper.save(standard) && paper.save(other));
    EXPECT_FALSE(backgroundPicture({}).isNull());
    EXPECT_TRUE(QFile::remove(standard) && QFile::link(other, standard));
    EXPECT_TRUE(backgroundPicture({}).isNull());
    EXPECT_TRUE(QFile::remove(standard));
    ASSERT_EQ(::mkfifo(qPrintable(standard), 0666), 0);
    EXPECT_TRUE(backgroundPicture({}).isNull());
    EXPECT_TRUE(backgroundPicture(standard).isNull());
}

TEST_F(Dialogs, HelpStandsOnItsTopicAlsoNearTheEnd)
{
    helpWindow()->show();
    auto &page = *helpWindow()->findChild<QTextBrowser *>();
    QMap<QString, int> topics; // by the place of their paragraphs
    for (QTextBlock block = page.document()->begin(); block.isValid(); block = block.next())
        for (const QTextLayout::FormatRange &part : block.textFormats())
            for (const QString &topic : part.format.anchorNames())
                topics.insert(topic, block.blockNumber());
    ASSERT_GT(topics.size(), 70);
    for (const auto &[topic, paragraph] : topics.asKeyValueRange()) {
        showHelp(topic);
        EXPECT_EQ(page.cursorForPosition({20, 12}).blockNumber(), paragraph) << topic.toStdString();
    }
    EXPECT_EQ(page.horizontalScrollBar()->isVisible(), false);
    helpWindow()->close();
}

TEST_F(Dialogs, LookAsTheyShould)
{
    TAboutF about;
    showAndActivate(about);
    picture(about, "about");
    TfrmZnajomy friends;
    showAndActivate(friends);
    picture(friends, "recommend");
    friends.findChild<QPushButton *>()->click();
    EXPECT_EQ(user.take(), "W Podaj właściwy e-mail znajomego");
    TfrmSetTlo background;
    inDialog<PanelDialog>([&](PanelDialog &dialog) {
        picture(dialog, "background");
        press(Qt::Key_Escape);
    });
    background.Execute();
    showHelp("302");
    picture(*helpWindow(), "help");
    helpWindow()->close();
}
