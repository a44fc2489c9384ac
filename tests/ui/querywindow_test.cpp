/*
 * Drives a query window through key presses, clicks and modal dialogs against an open database,
 * and checks the ORDER BY builder on its own. A small window class lists contractors, and its
 * names() turns the list into one string, so a single comparison covers rows, order and
 * highlights. The fixture fills the database and opens the settings files before a test creates
 * its window. Dialog handlers are registered with inDialog() before the key or call that opens the
 * dialog. Several tests close a window and open another to see what the settings brought back.
 */
#include "core/settings.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/periodbox.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/finddialog.h"
#include "ui/dialogs/listtitle.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/grid/orderby.h"
#include "ui/windows/gridmenus.h"
#include "ui/windows/queryform.h"
#include <QComboBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QSpinBox>

TEST(BuildOrderBy, WritesColumnsAsTheStatementDoes)
{
    ScriptedMessages user;
    // Each case holds the statement, the fields separated by semicolons, the descending flag and
    // the expected clause. Descending puts DESC after each field. NR DOWODU finds A."Nr dowodu",
    // so case is ignored. A column with an alias is sorted by the alias: Suma stays Suma and does
    // not become B.'Kwota'.
    const std::tuple<const char *, const char *, bool, const char *> cases[] = {
        {"SELECT A.'Nazwa',B.'Kwota' AS Suma FROM X A", "Nazwa;Suma", true, " ORDER BY A.'Nazwa' DESC,Suma DESC"},
        {R"(SELECT A."Nr dowodu",Kwota FROM x A)", "NR DOWODU;kwota", false, R"( ORDER BY A."Nr dowodu",Kwota)"},
        {"SELECT UPPER(A.'Skrot') AS \"Skrót firmy\" FROM X A", "Skrót firmy", false, " ORDER BY \"Skrót firmy\""},
        {"SELECT A.'Nazwa' FROM X A", "", true, ""},
    };
    for (const auto &[sql, fields, descending, expected] : cases)
        EXPECT_EQ(BuildOrderBy(sql, fields, descending), expected) << sql;
    // The good cases, the empty field list among them, must leave no message. This also ensures
    // that the warning expected below comes from the SELECT * call.
    EXPECT_EQ(user.take(), "");
    // A star names no column, so Nazwa cannot be found: the clause stays empty and the user gets a
    // warning.
    EXPECT_EQ(BuildOrderBy("SELECT * FROM X", "Nazwa", false), "");
    EXPECT_TRUE(user.take().startsWith("W Nie udało się posortować po tej kolumnie."));
}

namespace {

/// Contractors whose credit limit is not 0.
class Limits : public T_frmQueryForm {
public:
    Limits()
    {
        setWindowTitle("LIMITY");
        // KeepsItsParameters writes odd values straight into this section, so the two names must
        // stay equal.
        IniSection = "Limits";
        EditingAllowed = true;
        FGrid->setColumns({{"Skrot", 200}, {"LimitKredytu"}, {"Termin"}});
        // The parameter column must exist for the edit below, which is bound to it by name. What
        // is typed there is read back through tblU["Nazwa"].
        tblU.addColumn({"Nazwa", FieldType::Text, 20});
        addProperty("&Nazwa:", new QzDBEdit(Parameters, "Nazwa"));
        tblEdycja.setTableName("KONTRAH");
        auto *row = new QFormLayout(EPanel);
        row->addRow("&Skrót:", new QzDBEdit(EditSource, "Skrot"));
        row->addRow("&Limit:", new QzDBEdit(EditSource, "LimitKredytu"));
    }
    using T_frmQueryForm::HighlightWhere;

    // Joins the Skrot of each row in list order and puts a star after the highlighted ones, e.g.
    // "Akacja Brzoza* Cis". A row counts as highlighted by its "@I", not by its position, so stars
    // follow the contractor when the order changes.
    QString names() const
    {
        QStringList names;
        for (int row = 0; row < Query.recordCount(); ++row) {
            // Makes Query[...] read the given row for one pass of the loop. The window's own
            // position must survive this: tests call names() and then go on with arrow keys from
            // where they were.
            const RowPeek peek(Query, row);
            names.append(Query["Skrot"].asString() + (IsHighlighted(Query["@I"].asInteger()) ? "*" : ""));
        }
        return names.join(' ');
    }

protected:
    // The constructor opens no query, so a test has to show the window before names() has rows to
    // report.
    void FormShow() override
    {
        T_frmQueryForm::FormShow();
        RunQuery();
    }
    void RunQuery() override
    {
        Query.close();
        // HighlightWhere() yields a piece that begins with AND, so the statement needs a WHERE
        // condition of its own before it. The condition also keeps out Dąb, whose limit is 0.
        Query.sql = {R"(SELECT A."@I",A."Skrot",A."LimitKredytu",A."Termin" FROM firm."KONTRAH" A)",
                     R"(WHERE (A."LimitKredytu"<>0))" + HighlightWhere()};
        // Until a title is clicked the list is sorted by Skrot, which gives the usual "Akacja
        // Brzoza Cis".
        SortQueryBy(Query, SortField.isEmpty() ? "Skrot" : SortField, SortDescending);
        Query.open();
        SelectionAtLastRun = tblU["Selekcja"].asInteger();
    }
    bool MayEdit() const override { return true; }
    void AfterFilterChange() override { RunQuery(); }
};

} // namespace

class QueryWindow : public testing::Test {
protected:
    QueryWindow()
    {
        userIni(1).open(session().binFile("user1.ini"));
        queryIni().open(session().binFile("userQ1.ini"));
        WorkDates dates = session().dates();
        // The period tests count on this date: choosing February gives 2024, a leap year, and so
        // 29-02-2024.
        dates.date = {2024, 4, 10};
        session().setDates(dates);
        QzTable contractors("KONTRAH");
        contractors.EnsureOpen();
        // Stored out of alphabetical order, so a sorted list cannot come from the order of
        // storing. Tests use the number of a row too: Akacja, stored second, is the {2, 0} added
        // to the highlights.
        for (const auto &[name, limit] :
             {std::pair{"Cis", 100_zl}, {"Akacja", 300_zl}, {"Dąb", 0_zl}, {"Brzoza", 200_zl}}) {
            contractors.append();
            contractors["Skrot"] = name;
            contractors["LimitKredytu"] = limit;
            contractors.post();
        }
    }
    ~QueryWindow() override
    {
        userIni(1).close();
        queryIni().close();
    }

    // Members are built before the constructor's body and destroyed after the destructor's, so the
    // database is open while the body stores its rows and still open while the settings files are
    // closed.
    OpenDatabase openDatabase;
    ScriptedMessages user;
};

TEST_F(QueryWindow, KeepsTheTextOfItsSearch)
{
    Limits limits;
    showAndActivate(limits);
    // The second round must find the first round's text although that dialog was left with Escape.
    // Typing then gives "prąd", not "czynszprąd", so it replaces the old text.
    for (const auto &[before, text] : {std::pair{"", "czynsz"}, {"czynsz", "prąd"}}) {
        inDialog<TFindRecDlg>([&](TFindRecDlg &dialog) {
            EXPECT_EQ(dialog.windowTitle(), "Wyszukiwanie");
            EXPECT_EQ(dialog.search().text, before);
            type(text);
            EXPECT_EQ(dialog.search().text, text);
            press(Qt::Key_Escape);
        });
        TFindRecDlg::instance().Execute(limits);
    }
}

TEST_F(QueryWindow, FindsAmountsHoweverTheyAreTyped)
{
    Limits window;
    showAndActivate(window);
    window.SearchField = "LimitKredytu";
    // Amounts are compared as numbers: "0100" finds 100. "3" is not taken as the beginning of 300,
    // so the window stays on Cis and the one warning checked below appears.
    for (const auto &[typed, found] : {std::pair{"200,00", "Brzoza"}, {"0100", "Cis"}, {"3", "Cis"}}) {
        inDialog<TFindRecDlg>([typed = typed](TFindRecDlg &) {
            type(typed);
            press(Qt::Key_Return);
        });
        press(Qt::Key_F7, Qt::ControlModifier);
        EXPECT_EQ(window.Query["Skrot"].asString(), found) << typed;
    }
    EXPECT_EQ(user.take(), "W Nie znaleziono szukanej pozycji");
}

TEST_F(QueryWindow, HighlightsRowsByKeyboard)
{
    Limits window;
    showAndActivate(window);
    EXPECT_EQ(window.names(), "Akacja Brzoza Cis");
    press(Qt::Key_Down);
    // Shift+Down marks the current row and then steps down. From Brzoza the first press marks it
    // and moves to Cis, the second marks Cis, and the other two change nothing.
    for (int i = 0; i < 4; ++i) // on the last row it marks once
        press(Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(window.names(), "Akacja Brzoza* Cis*");
    picture(window, "query-window");

    press(Qt::Key_Plus, Qt::ControlModifier | Qt::KeypadModifier);
    // A second press must leave the filter on; if it switched it off, Akacja would be back in the
    // list.
    press(Qt::Key_Plus, Qt::ControlModifier | Qt::KeypadModifier);
    EXPECT_EQ(window.names(), "Brzoza* Cis*");
    EXPECT_EQ(window.windowTitle(), "LIMITY - TYLKO PODŚWIETLONE");
    // Removes the marks while the filter is on. The condition does not vanish then, which would
    // show every row, but becomes one that none of these contractors meets.
    press(Qt::Key_N, Qt::ControlModifier);
    EXPECT_EQ(window.HighlightWhere(), R"(AND(A."@I"=-1))");

    press(Qt::Key_Minus, Qt::ControlModifier | Qt::KeypadModifier);
    EXPECT_EQ(window.windowTitle(), "LIMITY");
    window.Highlighted.add({2, 0});
    // Ctrl+C inverts the marks: with Akacja alone marked, Brzoza and Cis are marked afterwards.
    press(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(window.names(), "Akacja Brzoza* Cis*");
    window.Highlighted.add({2, 0});
    EXPECT_EQ(window.Highlighted.rows().last(), HighlightedRows::Row(2, 0)) << "they stay in the order of adding";
    press(Qt::Key_Escape);
    EXPECT_FALSE(window.isVisible());
}

/// Long lists show how far their printing is. The menu that was clicked still has to end its click afterwards.
TEST_F(QueryWindow, ShowsWhatOthersStoredMeanwhile)
{
    Limits window;
    showAndActivate(window);
    const QString before = window.names();
    // Goes past the window straight to the database, as another user's work would. The limit of 5
    // passes the window's condition, and NOWY sorts after Cis, so it is expected at the end.
    database().exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","LimitKredytu") VALUES(99,'NOWY',5))");
    EXPECT_EQ(window.names(), before);
    press(Qt::Key_F5, Qt::ControlModifier);
    EXPECT_EQ(window.names(), before + " NOWY");
}

TEST_F(QueryWindow, AMenuOutlivesItsCommand)
{
    Limits window;
    showAndActivate(window);
    // A QPointer becomes null when its object is destroyed, so the print handler can ask whether
    // the clicked menu still exists after events were processed.
    QPointer<QMenu> clicked;
    int printed = 0;
    const auto before = std::exchange(gridMenus().printList, [&](GridWindow &) {
        ++printed;
        QCoreApplication::processEvents();
        EXPECT_TRUE(clicked);
    });
    // The second round checks that the menu can be opened and used again after a command has run
    // from it.
    for (int time = 1; time <= 2; ++time) {
        press(Qt::Key_F2);
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        QAction *system = menu->actions().last();
        menu->setActiveAction(system);
        clicked = system->menu();
        clicked->popup(menu->pos());
        QAction *list = clicked->actions().last();
        EXPECT_EQ(list->text(), "Lista");
        QTest::mouseMove(clicked, clicked->actionGeometry(list).center());
        QTest::mouseClick(clicked, Qt::LeftButton, {}, clicked->actionGeometry(list).center());
        EXPECT_EQ(printed, time);
    }
    // The handler refers to local variables of this test and must not stay in the shared menus
    // after they are gone.
    gridMenus().printList = before;
}

TEST_F(QueryWindow, KeepsHighlightsUnderAName)
{
    Limits window;
    showAndActivate(window);
    const auto choose = [](const QString &text) { // in the row menu
        press(Qt::Key_F3);
        QWidget *menu = QApplication::activePopupWidget();
        const QList<QAction *> entries = menu->findChildren<QAction *>();
        const auto entry = std::find_if(entries.begin(), entries.end(), [&](auto *one) { return one->text() == text; });
        // Hidden before the entry is triggered, because an open popup would take the keys meant
        // for the dialog that follows. Hiding it before the assertion also closes it when the
        // entry is not found.
        menu->hide();
        ASSERT_NE(entry, entries.end());
        (*entry)->trigger();
    };
    press(Qt::Key_Down, Qt::ShiftModifier);
    inDialog<QDialog>([](QDialog &) {
        type("moje");
        press(Qt::Key_Return);
    });
    choose("Zapisz bieżące podświetlenia");
    // Inverting makes the marks differ from the saved ones. Reading "moje" back must then replace
    // them: Akacja is marked again, and Brzoza and Cis no longer are.
    press(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(window.names(), "Akacja Brzoza* Cis*");
    inDialog<QDialog>([](QDialog &) { press(Qt::Key_Return); });
    choose("Odczytaj podświetlenia z definicji");
    EXPECT_EQ(window.names(), "Akacja* Brzoza Cis");
}

TEST_F(QueryWindow, SortsByAClickOnATitle)
{
    Limits window;
    showAndActivate(window);
    const auto click = [&](const char *field) {
        window.FGrid->titleClick(field);
        return window.names();
    };
    // The first click sorts upwards, 100, 200, 300, and the second on the same title turns the
    // order round. A click on another title starts upwards again.
    EXPECT_EQ(click("LimitKredytu"), "Cis Brzoza Akacja");
    EXPECT_EQ(click("LimitKredytu"), "Akacja Brzoza Cis");
    EXPECT_EQ(window.FGrid->horizontalHeader()->sortIndicatorOrder(), Qt::AscendingOrder) << "which Qt points down";
    EXPECT_EQ(click("Skrot"), "Akacja Brzoza Cis");
    EXPECT_EQ(window.FGrid->horizontalHeader()->sortIndicatorSection(), 0);
    inDialog<TFindRecDlg>([](TFindRecDlg &dialog) {
        EXPECT_EQ(dialog.search().field, "Skrot") << "by which the list is sorted";
        press(Qt::Key_Escape);
    });
    press(Qt::Key_F7, Qt::ControlModifier);
    // With the query closed there is nothing to sort, and the click must end in a warning.
    window.Query.close();
    click("Skrot");
    EXPECT_EQ(user.take(), "W Nie można zmieniać sposobu uporządkowania w tym oknie");
}

TEST_F(QueryWindow, KeepsItsParameters)
{
    // Period text, first day, last day and name, separated by bars; "|||" therefore means that
    // nothing is set.
    const auto state = [](Limits &window) {
        return window.PeriodText() + '|' + window.tblU["DataOd"].asString() + '|' + window.tblU["DataDo"].asString()
            + '|' + window.tblU["Nazwa"].asString();
    };
    Limits window;
    showAndActivate(window);
    EXPECT_EQ(state(window), "|||");

    // Picks an entry of the period list by its index, adds an x to the name, and accepts with
    // Alt+PageDown or cancels with Escape. Index 1 is February, index 13 the whole year.
    const auto choose = [&](int period, bool ok) {
        inDialog<PanelDialog>([=](PanelDialog &dialog) {
            dialog.findChild<PeriodBox *>()->findChild<QComboBox *>()->setCurrentIndex(period);
            dialog.findChild<QzDBEdit *>()->setFocus();
            type("x");
            picture(dialog, "query-properties");
            ok ? press(Qt::Key_PageDown, Qt::AltModifier) : press(Qt::Key_Escape);
        });
        press(Qt::Key_F4);
    };
    choose(1, true);
    EXPECT_EQ(state(window), "LUTY 2024|01-02-2024|29-02-2024|x");
    choose(13, false);
    EXPECT_EQ(state(window), "LUTY 2024|01-02-2024|29-02-2024|x") << "Anuluj puts everything back";
    choose(13, true);
    // Two x's come from the two accepted dialogs. The x of the cancelled one would make it three.
    EXPECT_EQ(state(window), "01-01-2024 - 31-12-2024|01-01-2024|31-12-2024|xx");
    inDialog<PanelDialog>([](PanelDialog &dialog) {
        auto *from = dialog.findChild<QzDateEdit *>();
        from->setFocus();
        from->selectAll();
        type("05-03-2024");
        press(Qt::Key_PageDown, Qt::AltModifier);
    });
    // Changing the first day by hand leaves the last day alone, and the period text is built from
    // the two dates.
    press(Qt::Key_F4);
    EXPECT_EQ(state(window), "05-03-2024 - 31-12-2024|05-03-2024|31-12-2024|xx");
    window.close();

    Limits next;
    showAndActivate(next);
    EXPECT_EQ(state(next), "05-03-2024 - 31-12-2024|05-03-2024|31-12-2024|xx");
    next.close();
    // Written to the settings before the window opens. The period falls back to empty, while the
    // name stored beside it is still read.
    for (const auto &[period, year] : {std::pair{2, 0}, {14, 2024}}) { // neither can be chosen
        userIni(1).write(u"Limits", u"OkresCombo", period);
        userIni(1).write(u"Limits", u"YearSpinEdit", year);
        Limits odd;
        showAndActivate(odd);
        EXPECT_EQ(state(odd), "|||xx") << period;
    }
}

TEST_F(QueryWindow, AsksHowItsListIsPrinted)
{
    inDialog<PanelDialog>([](PanelDialog &dialog) {
        picture(dialog, "list-title");
        type("<b>");
        press(Qt::Key_PageDown);
    });
    // The typed text lands before the proposed title, giving "<b>LIMITY". The title keeps it as
    // typed; the header has it escaped.
    const auto print = askListPrint({.title = {"LIMITY"}, .withDate = true}, "KONTRAH", nullptr);
    ASSERT_TRUE(print);
    EXPECT_EQ(print->title, QStringList("<b>LIMITY"));
    EXPECT_TRUE(print->header().contains("&lt;b&gt;LIMITY")) << "text, not a tag";
    EXPECT_TRUE(print->header().startsWith("<P ALIGN=RIGHT>"));

    inDialog<PanelDialog>([](PanelDialog &dialog) {
        EXPECT_EQ(dialog.findChild<QPlainTextEdit *>()->toPlainText(), "<b>LIMITY") << "remembered";
        press(Qt::Key_Escape);
    });
    // A cancelled dialog gives no result, so nothing would be printed.
    EXPECT_FALSE(askListPrint({.title = {"LIMITY"}}, "KONTRAH", nullptr));
}

TEST_F(QueryWindow, ShowsItsRowOnAPageOfItsOwn)
{
    struct Paged : Limits {
        void HideTabs() override
        {
            // The base class goes first, so that its hiding of tabs cannot undo the page shown
            // here.
            Limits::HideTabs();
            showTab(Pozycja);
        }
    } window;
    showAndActivate(window);
    press(Qt::Key_Return);
    EXPECT_EQ(window.page(), T_frmQueryForm::Pozycja);
    EXPECT_FALSE(window.FGrid->isVisible());
    picture(window, "query-entry");
    auto *memo = new QPlainTextEdit;
    // Adding it to the layout makes the panel its parent, which deletes it together with the
    // window.
    window.EPanel->layout()->addWidget(memo);
    memo->setFocus();
    press(Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(window.names(), "Akacja Brzoza Cis") << "Ctrl+A is the text's here";
    inDialog<PanelDialog>([](PanelDialog &) {
        type("Buk");
        press(Qt::Key_PageDown, Qt::AltModifier);
    });
    press(Qt::Key_F6);
    // The edited row was Akacja. Renamed to Buk, it moves between Brzoza and Cis, since the list
    // is sorted anew after storing.
    EXPECT_EQ(window.names(), "Brzoza Buk Cis");
    // Escape works in two steps: from the row's page back to the list, and from the list out of
    // the window.
    press(Qt::Key_Escape);
    EXPECT_EQ(window.page(), T_frmQueryForm::Lista);
    press(Qt::Key_Escape);
    EXPECT_FALSE(window.isVisible());
}

TEST_F(QueryWindow, EditsARowInADialog)
{
    Limits window;
    showAndActivate(window);
    press(Qt::Key_Down);
    inDialog<PanelDialog>([](PanelDialog &dialog) {
        EXPECT_EQ(dialog.windowTitle(), "Poprawa danych");
        type("Zielona Brzoza");
        press(Qt::Key_Return);
        type("abc");
        dialog.okButton->click(); // refused
        EXPECT_TRUE(dialog.isVisible());
        // Selected so that 50 replaces the refused "abc". The cast to a reference throws if the
        // focus is not in a line edit, so the test cannot go on typing elsewhere.
        dynamic_cast<QLineEdit &>(*focused()).selectAll();
        type("50");
        press(Qt::Key_PageDown, Qt::AltModifier);
    });
    press(Qt::Key_F6);
    EXPECT_TRUE(user.take().startsWith("E "));
    // Under its new name the row sorts last, after Cis, and the window has to follow it there.
    EXPECT_EQ(window.names(), "Akacja Cis Zielona Brzoza");
    EXPECT_EQ(window.Query["LimitKredytu"].asCurrency(), 50_zl) << "the window stands on the row";
    EXPECT_TRUE(window.DataChanged);

    inDialog<PanelDialog>([](PanelDialog &) {
        type("Nowy");
        press(Qt::Key_Escape);
    });
    press(Qt::Key_Insert);
    // Still the fixture's four contractors, counting Dąb, which the window does not list: the
    // cancelled new row was not stored.
    EXPECT_EQ(database().value(R"(SELECT count(*) FROM firm."KONTRAH")").toInt(), 4);
}

TEST_F(QueryWindow, KeepsItsColumns)
{
    {
        // The block destroys the first window, so the second can know the columns only from what
        // was stored.
        Limits window;
        showAndActivate(window);
        window.FGrid->setColumns({{"Termin", 60, "Dni"}, {"Skrot", 90}});
        window.close();
    }
    Limits window;
    showAndActivate(window);
    const QList<GridColumn> columns = window.FGrid->columns();
    ASSERT_EQ(columns.size(), 2);
    EXPECT_EQ(columns[0].title, "Dni");
    EXPECT_EQ(columns[1].width, 90);
    press(Qt::Key_F11, Qt::ControlModifier | Qt::AltModifier); // the layout that everybody starts with
    EXPECT_EQ(window.FGrid->columns().size(), 3);
}

TEST_F(QueryWindow, StoredLayoutsGainTheColumnsOfALaterVersion)
{
    // Opens a window whose built-in columns are built and returns the fields it shows at the
    // start. Before closing, it leaves chosen as the user's layout or, if that is empty, goes back
    // to the default one.
    const auto open = [](const QList<GridColumn> &built, const QList<GridColumn> &chosen = {}) {
        Limits window;
        window.FGrid->setColumns(built);
        showAndActivate(window);
        QStringList fields;
        for (const GridColumn &column : window.FGrid->columns())
            fields.append(column.field);
        chosen.isEmpty() ? press(Qt::Key_F11, Qt::ControlModifier | Qt::AltModifier) : window.FGrid->setColumns(chosen);
        window.close();
        return fields.join(u',');
    };
    const QList<GridColumn> later{"Skrot", "Termin", "LimitKredytu"};
    // The user drops LimitKredytu here. In the next call Termin is new and appears beside Skrot,
    // but LimitKredytu stays away, so a stored layout must also tell which columns were known when
    // it was saved.
    open({"Skrot", "LimitKredytu"}, {"Skrot"});
    EXPECT_EQ(open(later, {"LimitKredytu"}), "Skrot,Termin");
    EXPECT_EQ(open(later), "LimitKredytu") << "what the user took away stays away";
    EXPECT_EQ(open(later), "Skrot,Termin,LimitKredytu") << "the default has it too";
}

TEST_F(QueryWindow, KeepsTheChoiceOfAGroup)
{
    // The number is what the group must show on opening: 0 at first, then 1, the choice that the
    // first round made before closing.
    for (const int chosen : {0, 1}) {
        Limits window;
        auto *group = new RadioBox("Rodzaj", {"Dostawcy", "Odbiorcy"});
        group->setObjectName("RodzajGroup");
        window.addProperty({}, group);
        showAndActivate(window);
        EXPECT_EQ(group->chosen(), chosen);
        group->choose(1);
        window.close();
    }
}

TEST_F(QueryWindow, TellsNothingOfAHiddenAmount)
{
    Limits window;
    showAndActivate(window);
    // A reference, so the format set below changes the window's own field, which the sum and the
    // title click then go by.
    Field &limit = window.Query["LimitKredytu"];
    limit.displayFormat = "?";
    EXPECT_EQ(sumText(limit, 600_zl), "?");
    // Sorting by a hidden amount would betray which contractor has the larger one, so the click is
    // refused with a warning.
    window.FGrid->titleClick("LimitKredytu");
    EXPECT_EQ(user.take(), "W Nie można wybrać uporządkowania wg tej kolumny.");
}
