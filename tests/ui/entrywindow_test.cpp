#include "core/program.h"
#include "core/settings.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/lookupcombo.h"
#include "ui/navigator.h"
#include "ui/statuspanels.h"
#include "ui/sumsrow.h"
#include "ui/tlprform.h"
#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>

namespace {

/// Internal documents, entered on a page of their own.
class Entries : public TLPRForm {
public:
    explicit Entries(QzTable &table)
    {
        setWindowTitle("DOWODY WEWNĘTRZNE");
        Table = &table;
        IniSection = "DWPozycja";
        LGrid->setColumns({"Data", "Nr dowodu", "Kwota"});
        AddFields({{"&Numer:", "Nr dowodu"}, {"&Kwota:", "Kwota"}, {"&Treść:", "Tresc"}});
    }
    using TLPRForm::GridPopupMenuPopup;
};

} // namespace

class EntryWindow : public testing::Test {
protected:
    EntryWindow()
    {
        userIni(1).open(session().binFile("user1.ini"));
        table.EnsureOpen();
        for (const int number : {1, 2, 3}) {
            table.append();
            table["Data"] = QDate(2024, 3, number);
            table["Rodzaj"] = 0;
            table["Nr kolejny"] = number;
            table["Nr dowodu"] = QString::number(number) + "/2024";
            table["Tresc"] = "x";
            table["Kwota"] = Currency(10 * number);
            table.post();
        }
        table.first();
    }
    ~EntryWindow() override
    {
        if (table.isEditing())
            table.cancel();
        window.close();
        userIni(1).close();
    }
    QWidget *page() { return window.MainPage->currentWidget(); }

    OpenDatabase database;
    ScriptedMessages user;
    QzTable table{"DOWWEW"};
    Entries window{table};
};

TEST_F(EntryWindow, AnEntryEndsBesideTheListWhenTheUserWentThere)
{
    showAndActivate(window);
    press(Qt::Key_F6);
    window.MainPage->setCurrentWidget(window.Razem);
    type("7");
    press(Qt::Key_PageDown);
    EXPECT_FALSE(table.isEditing());
    EXPECT_EQ(page(), window.Razem);
}

TEST_F(EntryWindow, ANewRowIsNotDroppedFromTheListWithoutAQuestion)
{
    showAndActivate(window);
    press(Qt::Key_F7);
    type("7");
    window.MainPage->setCurrentWidget(window.Lista);
    user.answer(Answer::No);
    press(Qt::Key_Escape);
    EXPECT_EQ(table.state(), DatasetState::Insert);
    EXPECT_TRUE(user.take().startsWith("? Zrezygnować z nowej pozycji"));
}

TEST_F(EntryWindow, RowsAreNotCountedWhileOneIsTyped)
{
    showAndActivate(window);
    int dialogs = 0;
    const auto click = [&] {
        QTimer::singleShot(0, [&] {
            if (QWidget *dialog = QApplication::activeModalWidget()) {
                ++dialogs;
                dialog->close();
            }
        });
        window.StatusBar->click(0);
        QApplication::processEvents();
    };
    click();
    EXPECT_EQ(dialogs, 1);
    press(Qt::Key_F6);
    click();
    EXPECT_EQ(dialogs, 1);
}

TEST_F(EntryWindow, SumsGoWhenWhatTheyAddUpChanges)
{
    showAndActivate(window);
    const std::pair<const char *, std::function<void()>> changes[] = {
        {"delete",
         [&] {
             user.answer(Answer::Yes);
             press(Qt::Key_Delete);
         }},
        {"highlight", [] { press(Qt::Key_A, Qt::ControlModifier); }},
        {"edit",
         [] {
             press(Qt::Key_F6);
             press(Qt::Key_Tab);
             type("99");
             press(Qt::Key_PageDown);
         }},
    };
    for (const auto &[name, change] : changes) {
        press(Qt::Key_Return, Qt::ControlModifier);
        EXPECT_TRUE(window.SumeBtn->isChecked()) << name;
        change();
        EXPECT_FALSE(window.SumeBtn->isChecked()) << name;
    }
}

TEST_F(EntryWindow, AnOpenWindowServesForAChoiceAndStandsThereAgain)
{
    QLineEdit caller;
    showAndActivate(window);
    table.last();
    showAndActivate(caller);
    inDialog<Entries>([&](Entries &) {
        EXPECT_EQ(window.ZamknijBtn->text(), "Wybierz");
        press(Qt::Key_Down);
        press(Qt::Key_Return);
    });
    EXPECT_EQ(window.Choose(0, 1), 2);
    EXPECT_TRUE(window.isVisible());
    EXPECT_FALSE(window.isModal() || window.Choosing());
    EXPECT_EQ(table["@I"].asInteger(), 3);
    EXPECT_TRUE(QTest::qWaitForWindowActive(&caller));
}

TEST_F(EntryWindow, AChoiceThatIsClosedChangesNothing)
{
    inDialog<Entries>([&](Entries &) {
        press(Qt::Key_Down);
        window.close();
    });
    EXPECT_EQ(window.Choose(0, 1), 1);

    table.WindowFilter = "[@I]=1";
    inDialog<Entries>([&](Entries &) { window.close(); });
    EXPECT_EQ(window.Choose(0, 2), 2) << "the row is there, only not shown";
    inDialog<Entries>([&](Entries &) { window.close(); });
    EXPECT_EQ(window.Choose(0, 99), 0) << "there is none";
}

TEST_F(EntryWindow, ARowThatIsNotShownIsNotMistakenForAnother)
{
    table.WindowFilter = "[@I]=1";
    inDialog<Entries>([&](Entries &) {
        QApplication::processEvents();
        EXPECT_FALSE(table.isEditing());
        window.close();
    });
    window.Choose(Qt::Key_F6, 2);
}
