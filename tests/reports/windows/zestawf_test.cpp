/*
 * Works the statements window by keys and clicks, over a list of contractors and over the rows of
 * a user's SQL, and checks the printed text. What to do in a dialog is always handed to inDialog()
 * before the call that opens it. The fixture stands in for the printout viewer, so a printed
 * statement ends up as text in a member instead of on the screen.
 */
#include "reports/windows/zestawf.h"

#include "reports/dtmzestaw.h"
#include "reports/printed.h"
#include "reports/windows/zestsql.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/dialogs/columnsdialog.h"
#include "ui/dialogs/conditionsdialog.h"
#include "ui/dialogs/paneldialog.h"
#include <QClipboard>
#include <QPlainTextEdit>

namespace {

void alt(Qt::Key key)
{
    press(key, Qt::AltModifier);
}

class Statements : public testing::Test, public PrintoutViewer {
protected:
    // The viewer before this one is kept and put back by the destructor; otherwise the program
    // would hold a pointer to a destroyed fixture.
    Statements() : m_viewer(setPrintoutViewer(this))
    {
        database().exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","LimitKredytu","UE")
                           VALUES(1,'Żuk',7,1000.1,1),(2,'Łoś',14,0.2,1),(3,'Mak',30,5,0),(4,'Tajny',7,99,1))");
        dataModule<TdtmZestaw>();
        list.setWindowTitle("KONTRAHENCI");
        list.Table = &contractors;
        list.IniSection = "Lista";
        // A new statement starts from these columns, which is why Kto appears as a heading in the
        // printouts.
        list.LGrid->setColumns({{"Skrot", 200, "Kto"}, "Termin"});
    }
    ~Statements() override { setPrintoutViewer(m_viewer); }
    void show(Printout printout) override { printed = printedPages(printout).join("\n\n"); }
    void print(Printout) override { }

    /// Works in the statements of the list, and leaves them.
    void inStatements(const std::function<void()> &work)
    {
        // The work only runs once ShowForList() opens the window below. It must end by closing the
        // window, or that call would not return.
        inDialog<TZestawF>([&](TZestawF &) {
            work();
            statements.close();
        });
        statements.ShowForList(list);
    }

    OpenDatabase open;
    ScriptedMessages user;
    QzTable contractors{"KONTRAH"};
    TLPRForm list;
    TZestawF statements;
    QString printed;

private:
    PrintoutViewer *m_viewer;
};

} // namespace

TEST_F(Statements, AreDefinedAndPrintedByKeyboard)
{
    // Hides the fourth contractor, who must not appear in the printout either.
    contractors.RightsFilter = "[@I]<>4";
    showAndActivate(list);
    // The list is put on its second row to see, after printing, that its place is unchanged.
    contractors.Locate("@I", {2});
    inStatements([&] {
        press(Qt::Key_Insert);
        type("Limity");
        alt(Qt::Key_Y); // the active columns
        press(Qt::Key_End);
        press(Qt::Key_Space); // adds up the days
        alt(Qt::Key_S);
        type("Lim");
        press(Qt::Key_Insert);
        alt(Qt::Key_Y);
        // Moves the new column up, so the limit is printed before the days.
        press(Qt::Key_Up, Qt::ShiftModifier);
        picture(statements, "statement-columns");

        alt(Qt::Key_P);
        alt(Qt::Key_Z);
        type("UE");
        alt(Qt::Key_U);
        type("Skr");
        // The condition leaves out Mak. With the fourth contractor hidden, Łoś and Żuk remain:
        // 0,20+1 000,10=1 000,30 and 14+7=21 days.
        inDialog<TQueryF>([](TQueryF &dialog) {
            press(Qt::Key_Return);
            type("nie z");
            press(Qt::Key_Return);
            type("M");
            press(Qt::Key_Return);
            click(dialog, "OK");
        });
        click(statements, "Wa&runki...");
        // Keys go to the active window, so it has to be made active again after a dialog.
        showAndActivate(statements);
        picture(statements, "statement-rows");

        alt(Qt::Key_W);
        alt(Qt::Key_G);
        // This heading takes the place of the statement's name at the top of the page.
        type("Łączne limity");
        picture(statements, "statement-paper");
        press(Qt::Key_PageDown);
        picture(statements, "statements");
        press(Qt::Key_F2);
        press(Qt::Key_Return);
    });
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(printed,
              "Łączne limity\nSkrót nazwy nie zaczyna się od M\nLp.|Kto|Limit kredytu|Termin (dni)|\n"
              "UE: Tak|\n1|Łoś|0,20|14|\n2|Żuk|1 000,10|7|\nRazem - UE: Tak (poz.: 2)|1 000,30|21|\n"
              "OGÓŁEM (poz.: 2)|1 000,30|21|");
    EXPECT_EQ(contractors["@I"].asInteger(), 2);
    EXPECT_EQ(contractors.recordCount(), 3);

    // The stored statement still has a condition on this field, so running it must be refused now.
    contractors["Skrot"].displayFormat = "?"; // from another user
    inStatements([&] { click(statements, "Wykona&j zestawienie"); });
    EXPECT_TRUE(user.take().contains("Warunek na niedozwolone pole: Skrot"));
}

TEST_F(Statements, KeepTheLooksOfColumnsAndDropWhatIsCancelled)
{
    showAndActivate(list);
    inStatements([&] {
        press(Qt::Key_Insert);
        type("Terminy");
        inDialog<TChangeColsDlg>([](TChangeColsDlg &dialog) {
            press(Qt::Key_End);
            // Gives the last column another heading; the printout then says Dni.
            alt(Qt::Key_N);
            type("Dni");
            picture(dialog, "statement-looks");
            click(dialog, "OK");
        });
        click(statements, "Wyg&ląd...");
        showAndActivate(statements);
        alt(Qt::Key_Y);
        press(Qt::Key_Home);
        // Takes out the row number, the first column, before the statement is stored.
        press(Qt::Key_Delete);
        press(Qt::Key_PageDown);

        press(Qt::Key_Return); // only to look at it
        alt(Qt::Key_Y);
        press(Qt::Key_Delete);
        // The answer has to be ready before Escape asks. The column deleted just above must still
        // be in the printout.
        user.answer(Answer::Yes);
        press(Qt::Key_Escape);
        click(statements, "Wykona&j zestawienie");
    });
    EXPECT_EQ(printed, "Terminy\nKto|Dni|\nŻuk|7|\nŁoś|14|\nMak|30|\nTajny|7|\nOGÓŁEM (poz.: 4)|");
}

TEST_F(Statements, RunOverTheRowsOfAUsersSql)
{
    TfrmZestSQL window;
    showAndActivate(window);
    type("SELECT A.'@I', A.Skrot, A.LimitKredytu * 2 AS Podwojony FROM KONTRAH A");
    press(Qt::Key_A, Qt::ControlModifier);
    press(Qt::Key_C, Qt::ControlModifier);
    EXPECT_TRUE(QApplication::clipboard()->text().startsWith("SELECT")) << "in the text these keys are the text's";
    press(Qt::Key_F9);
    EXPECT_EQ(focused(), window.FGrid);
    EXPECT_EQ(window.FGrid->columns().size(), 3);
    // The first click sorts upwards and the second downwards, which brings Żuk with 2000.20 to the
    // top.
    window.FGrid->titleClick("Podwojony");
    window.FGrid->titleClick("Podwojony");
    EXPECT_EQ(window.Query["Skrot"].asString(), "Żuk");
    press(Qt::Key_Return, Qt::ControlModifier);
    press(Qt::Key_Down);
    // All four rows are in the sum: 2000.20+0.40+10+198=2208.60.
    EXPECT_EQ(window.RowSums, Sums({{"Podwojony", 2208.6_zl}})) << "keys are not added up";
    picture(window, "sql");
    // Also sets the order of the later printout, where Tajny comes before Żuk.
    window.FGrid->titleClick("Skrot");
    EXPECT_TRUE(window.RowSums.isEmpty()) << "the rows were read anew";

    inDialog<TZestawF>([&](TZestawF &) {
        press(Qt::Key_Insert);
        type("Duże");
        // Written straight into the row instead of through the dialog. Mak has exactly 10 and
        // drops out, which leaves 198,00+2 000,20=2 198,20.
        DM().ZestawT["Warunek1"] = conditionsToText({{"Podwojony", ">", "10"}});
        press(Qt::Key_PageDown);
        click(statements, "Wykona&j zestawienie");
        statements.close();
    });
    statements.ShowForQuery(window);
    EXPECT_EQ(printed,
              "Duże\nPozycji: 4, Podwojony > 10\nLp.|@I|Skrót nazwy|Podwojony|\n1|4|Tajny|198,00|\n"
              "2|1|Żuk|2 000,20|\nOGÓŁEM (poz.: 2)|2 198,20|");
    EXPECT_EQ(user.take(), "");
    showAndActivate(list);
    inStatements([] { EXPECT_TRUE(DM().ZestawT.isEmpty()) << "each window has its own"; });
}

TEST_F(Statements, InSqlAreKeptUnderNames)
{
    TfrmZestSQL window;
    auto &text = *window.findChild<QPlainTextEdit *>();
    const auto save = [&](const QString &name, const QString &sql) {
        text.setPlainText(sql);
        inDialog<PanelDialog>([&](PanelDialog &dialog) {
            // Selects the name already in the box, so that typing replaces it.
            press(Qt::Key_A, Qt::ControlModifier);
            type(name);
            click(dialog, "OK");
            // Ends the dialog even when overwriting was declined.
            dialog.close();
        });
        click(window, "&Zapisz...");
        showAndActivate(window);
    };
    showAndActivate(window);
    save("Banki", "SELECT * FROM BANK");
    save("Kontrahenci", "SELECT Skrot\nFROM KONTRAH");
    // With No the first text stays under the name, as the look at Banki shows further down.
    user.answer(Answer::No);
    save("Banki", "SELECT 1");
    EXPECT_EQ(user.take(), "? Zestawienie o takiej nazwie już istnieje. Nadpisać?");

    alt(Qt::Key_A);
    press(Qt::Key_Up);
    EXPECT_EQ(text.toPlainText(), "SELECT * FROM BANK");
    user.answer(Answer::Yes);
    click(window, "&Usuń");
    // Banki is gone, so this reaches Kontrahenci, whose statement gives the four rows.
    press(Qt::Key_Down);
    press(Qt::Key_F9);
    EXPECT_EQ(window.Query.recordCount(), 4);

    // Empties the messages so far, so the next check sees only the error of this run.
    user.take();
    text.setPlainText("SELECT Nic FROM KONTRAH");
    press(Qt::Key_F9);
    EXPECT_TRUE(user.take().contains("Nie ma kolumny Nic"));
    EXPECT_FALSE(window.Query.active()) << "no rows of another statement stay under it";
    EXPECT_EQ(focused(), &text);

    window.close();
    // The window is closed first, because a user without the right must be stopped when it is
    // shown.
    OpenDatabase::setUser(2);
    window.show();
    EXPECT_FALSE(window.isVisible());
}
