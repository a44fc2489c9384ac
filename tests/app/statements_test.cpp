#include "core/session.h"

#include "app/program.h"
#include "contractors/kdm.h"
#include "reports/windows/zestawf.h"
#include "reports/windows/zestsql.h"
#include "support/books.h"

// Statements from the menus of the running program to the preview.

namespace {

struct StatementsInTheProgram : Program {
    StatementsInTheProgram()
    {
        start();
        WindowRegistry::instance().closeMainWindows(); // a new database begins with the card of its firm
        QzTable &contractors = dataModule<TKDM>().KontrT;
        contractors.EnsureOpen();
        const char *names[] = {"Żabka", "Łucznik", "Lumen", "Ćmielów", "Cepelia", "Społem", "Śnieżka"};
        for (int i = 0; i < 70; ++i) {
            contractors.append();
            contractors["Skrot"] = names[i % 7] + (' ' + QString::number(i));
            contractors["Dane"] = names[i % 7] + QString(" sp. z o.o.\r\nul. Długa 5\r\n00-950 Warszawa");
            contractors["Nip"] = makeNip(i + 1);
            contractors["Wojewodztwo"] = 2 + i % 4;
            contractors["Dostawca"] = i % 3 == 0;
            contractors["LimitKredytu"] = Currency::fromGrosze(123457 * i);
            contractors.post();
        }
    }
};

} // namespace

TEST_F(StatementsInTheProgram, ArePrintedFromTheContractors)
{
    WindowRegistry::instance().open("actKontrahenci");
    showAndActivate(*WindowRegistry::instance().window("actKontrahenci"));
    bool shown = false;
    inDialog<TZestawF>([&](TZestawF &statements) {
        EXPECT_EQ(statements.windowTitle(), "ZESTAWIENIA - KONTRAHENCI");
        press(Qt::Key_Insert);
        type("Limity kredytu");
        press(Qt::Key_S, Qt::AltModifier);
        type("Lim");
        press(Qt::Key_Insert);
        QzTable &definition = *statements.Table;
        definition["Z podziałem na 1"] = "Województwo";
        definition["Z podziałem na 2"] = "Dostawca";
        definition["Uporządkowanie 1"] = "Skrót nazwy";
        definition["Dane firmy"] = true;
        press(Qt::Key_PageDown);
        click(statements, "Wykona&j zestawienie");
        if ((shown = preview())) {
            preview()->setGeometry(0, 0, 1000, 1250);
            picture(*preview(), "statement-preview");
            preview()->close();
        }
        statements.close();
    });
    press(Qt::Key_F2);
    press(Qt::Key_Return);
    EXPECT_TRUE(shown);
    EXPECT_EQ(user.take(), "");
    EXPECT_TRUE(window->close());
}

TEST_F(StatementsInTheProgram, InSqlAreOpenedFromTheMainMenu)
{
    EXPECT_TRUE(offered("Rapor&ty").contains("Zestawienia SQL"));
    WindowRegistry::instance().open("actZestSQL");
    auto &sql = static_cast<TfrmZestSQL &>(*kept<TfrmZestSQL>());
    showAndActivate(sql);
    EXPECT_FALSE(sql.isModal());
    type("SELECT * FROM KONTRAH ORDER BY Skrot");
    press(Qt::Key_F9);
    EXPECT_EQ(sql.Query.recordCount(), 70);
    EXPECT_EQ(sql.Query["Skrot"].asString(), "Cepelia 11");
    picture(sql, "sql-program");

    inDialog<QDialog>([](QDialog &dialog) {
        type("ucznik 8");
        picture(dialog, "sql-search");
        press(Qt::Key_Return);
    });
    type("Ł");
    EXPECT_EQ(sql.Query["Skrot"].asString(), "Łucznik 8");
    const auto columns = sql.FGrid->columns().size();
    sql.FGrid->setColumns({"Skrot"});
    showAndActivate(sql);
    press(Qt::Key_F11, Qt::ControlModifier | Qt::AltModifier);
    EXPECT_EQ(sql.FGrid->columns().size(), columns) << "all of them are the default";
    EXPECT_EQ(user.take(), "");
    EXPECT_TRUE(window->close());

    start();
    WindowRegistry::instance().open("actZestSQL");
    auto &again = static_cast<TfrmZestSQL &>(*kept<TfrmZestSQL>());
    showAndActivate(again);
    press(Qt::Key_F9);
    EXPECT_EQ(again.Query.recordCount(), 70) << "the text of last time";
    EXPECT_TRUE(window->close());
}
