#include "core/qztable.h"
#include "engine/query.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/dialogs/conditionsdialog.h"
#include "ui/windows/tlform.h"
#include <QAction>
#include <QLineEdit>
#include <QPlainTextEdit>

namespace {

/// Contractors with groups, and what conditions on them find.
class Conditions : public testing::Test {
protected:
    Conditions()
    {
        database().exec("INSERT INTO bin.\"BANK\"(\"@I\",\"Nazwa\") VALUES(1,'PKO BP'),(2,'mBank')");
        contractors.EnsureOpen();
        const auto add = [this](const char *name, const char *region, Currency limit, int bank, QDate entered) {
            contractors.append();
            contractors["Skrot"] = name;
            contractors["Dane"] = name;
            contractors["Wojewodztwo"].setText(region);
            contractors["LimitKredytu"] = limit;
            contractors["@IB"] = bank;
            if (bank != 0)
                contractors["UE"] = bank == 2;
            contractors["@F7DataCzas"] = entered.startOfDay();
            contractors.post();
        };
        add("Żabka", "Mazowieckie", 100.5_zl, 1, {2024, 1, 31});
        add("Firma \"ABC\" 50%", "", 2000_zl, 2, {2024, 2, 1});
        add("Firma 500", "", 0_zl, 0, {2023, 12, 1});
    }
    QString names(const QList<FieldCondition> &conditions)
    {
        Query query(database(), Query::Dialect::User);
        query.databaseName = contractors.databaseName();
        query.sql = QStringList(conditionsSql(contractors, conditions));
        query.open();
        QStringList names;
        for (; !query.eof(); query.next())
            names.append(contractors.lookupKnown("@I", {query["@I"].value()}, "Skrot").value(0).toString());

        QStringList tested; // a statement must find the same rows
        const auto meets = rowTest(contractors, conditionsFromText(conditionsToText(conditions)));
        for (contractors.first(); !contractors.eof(); contractors.next())
            if (meets())
                tested.append(contractors["Skrot"].asString());
        EXPECT_EQ(tested, names);
        const auto sql = rowCondition(contractors, conditions);
        EXPECT_EQ(sql.has_value(), !contractors["BankNazwa"].lookupDataset);
        tested.clear();
        for (const int row : sql ? contractors.rowsWhere(sql->sql, sql->values) : std::vector<int>()) {
            const RowPeek peek(contractors, row);
            tested.append(contractors["Skrot"].asString());
        }
        if (sql) {
            EXPECT_EQ(tested, names) << sql->sql;
        }
        return names.join(", ");
    }

    OpenDatabase openDatabase;
    QzTable contractors{"KONTRAH"};
};

TEST_F(Conditions, AreWrittenAsSql)
{
    const auto sql = [this](const FieldCondition &condition) { return conditionsSql(contractors, {condition}); };
    const QString start = "SELECT A.'@I' FROM KONTRAH.DB A";
    EXPECT_EQ(sql({"Skrot", "", "x"}), start);
    EXPECT_EQ(sql({"Skrot", "=", ""}), start) << "nothing to compare with";
    EXPECT_EQ(sql({"Skrot", "zawiera", "łąb"}), start + " WHERE UPPER(A.'Skrot') LIKE \"%ŁĄB%\"");
    EXPECT_EQ(sql({"Skrot", "jest puste", ""}), start + " WHERE UPPER(A.'Skrot') IS NULL");
    EXPECT_EQ(sql({"LimitKredytu", ">=", "12,50"}), start + " WHERE A.'LimitKredytu'>=12.5");
    const QString bank = database().installationFolder() + "/BANK.DB";
    EXPECT_EQ(sql({"BankNazwa", "zaczyna się od", "pko"}),
              start + ", \"" + bank + "\" B WHERE (A.'@IB'=B.'@I' AND UPPER(B.'Nazwa') LIKE \"PKO%\")");
}

TEST_F(Conditions, FindTheRowsThatMeetThemAll)
{
    const QString quoted = "Firma \"ABC\" 50%";
    const std::pair<QList<FieldCondition>, QString> cases[] = {
        {{{"Skrot", "zaczyna się od", "ż"}}, "Żabka"},
        {{{"Skrot", "=", quoted}}, quoted}, // a quote ends no text
        {{{"Skrot", "=", "x\" OR \"1\"=\"1"}}, ""},
        {{{"Skrot", "kończy się na", "50%"}}, quoted}, // a sign like any other
        {{{"Skrot", "zawiera", "50%"}}, quoted},
        {{{"Skrot", "nie zawiera", "_"}, {"LimitKredytu", "<", "2000"}}, "Żabka, Firma 500"},
        {{{"LimitKredytu", "=", "100,5"}}, "Żabka"},
        {{{"BankNazwa", "kończy się na", "bank"}}, quoted},
        {{{"BankNazwa", "zawiera", "b"}, {"BankNr", "jest puste", ""}}, "Żabka, " + quoted},
        {{{"BankNazwa", "jest puste", ""}}, "Firma 500"}, // it has no bank
        {{{"Skrot", "<", "ź"}, {"Skrot", ">", "ą"}}, quoted + ", Firma 500"}, // in Polish order
        {{{"Dane", "zawiera", "żAB"}}, "Żabka"},
        {{{"BankNazwa", "<>", "mbank"}}, "Żabka"}, // an empty value meets no comparison
        {{{"BankNazwa", "nie jest puste", ""}, {"LimitKredytu", "<=", "100,5"}}, "Żabka"},
        {{{"Skrot", "nie zaczyna się od", "firma"}}, "Żabka"},
        {{{"@F7DataCzas", ">", "31.01.2024"}}, quoted},
        {{{"UE", "=", "Tak"}}, quoted},
        {{{"UE", "=", "Nie"}}, "Żabka, Firma 500"}, // empty is no
        {{{"Wojewodztwo", "=", "mazowieckie"}}, "Żabka"},
        {{{"@F7DataCzas", ">=", "31.01.2024"}, {"Skrot", "<>", "żabka"}}, quoted},
    };
    for (const auto &[conditions, expected] : cases)
        EXPECT_EQ(names(conditions), expected) << conditionsSql(contractors, conditions);
}

/// Such as the groups of fixed assets.
TEST_F(Conditions, FindRowsByAFieldThatLooksIntoAnOpenTable)
{
    QzTable banks("BANK");
    banks.EnsureOpen();
    contractors["BankNazwa"].lookupDataset = &banks;
    EXPECT_EQ(names({{"BankNazwa", "zawiera", "pko"}}), "Żabka");
}

TEST_F(Conditions, TakeEveryTextAsAValue)
{
    for (const char *text : {"\"", "'", "\"\"", "a\" --", "a' /*", "\\", "%\\_", ":x", "?1", "x;DROP TABLE KONTRAH",
                             "[@I]", "\"A\".\"@I\"", "A.'@I'", "\" ESCAPE \"x", "1) OR (1=1", "&quot;"}) {
        contractors.append();
        contractors["Skrot"] = text;
        contractors.post();
        for (const char *comparison : {"=", "zaczyna się od", "kończy się na", "zawiera"})
            EXPECT_TRUE(names({{"Skrot", comparison, text}}).split(", ").contains(text)) << comparison << ' ' << text;
        EXPECT_EQ(names({{"Skrot", "=", text}}), text);
        EXPECT_FALSE(names({{"Skrot", "nie zawiera", text}}).split(", ").contains(text)) << text;
    }
}

TEST_F(Conditions, RefuseWhatTheirFieldCannotHave)
{
    const auto check = [this](const char *field, const char *comparison, const char *value) -> QString {
        try {
            return checkedValue(contractors[field], {field, comparison, value});
        } catch (const Error &error) {
            return "E " + error.message.section("\r", 0, 0);
        }
    };
    EXPECT_EQ(check("Skrot", "ma", "x"), "E Niedozwolony warunek: ma");
    EXPECT_EQ(check("LimitKredytu", "zawiera", "1"), "E Niedozwolony warunek: zawiera");
    EXPECT_EQ(check("LimitKredytu", "=", "1 OR 1=1"), "E Niedozwolona wartość: 1 OR 1=1");
    EXPECT_EQ(check("Termin", "=", "7,5"), "E Niedozwolona wartość: 7,5");
    EXPECT_EQ(check("UE", "=", "A.'@I'"), "E Niedozwolona wartość: A.'@I'");
    EXPECT_EQ(check("Wojewodztwo", "=", "nigdzie"), "E Niedozwolona wartość: nigdzie");
    EXPECT_TRUE(check("BankNazwa", "=", "Kraków").startsWith("E W obecnej wersji programu"));

    QzTable ledger("KSIEGA");
    ledger.EnsureOpen();
    const Field &date = ledger["Data wpisu"];
    EXPECT_EQ(checkedValue(date, {"", "=", "01-02-2024"}), "01.02.2024");
    EXPECT_THROW(checkedValue(date, {"", "=", "1.2.2024"}), Error);
}

/// The dialog, as it is used from a list window.
class ConditionsDialog : public Conditions {
protected:
    struct List : TLForm {
        explicit List(QzTable &table)
        {
            Table = &table;
            IniSection = "Test";
            LGrid->editable = false;
            setWindowTitle("KONTRAHENCI");
            LGrid->setColumns({{"Skrot", 200}, {"LimitKredytu"}, {"BankNazwa"}});
        }
    };

    /// Opens the dialog as the window does and goes to the row of a field.
    void open(GridMenus::ConditionsMode mode, const char *field, const std::function<void(TQueryF &)> &use)
    {
        inDialog<TQueryF>([&](TQueryF &shown) {
            const QList<const Field *> fields = conditionFields(contractors, window.ShowSystemColumns);
            const auto row = std::find(fields.begin(), fields.end(), &contractors[field]) - fields.begin();
            for (int i = 0; i < row; ++i)
                press(Qt::Key_Down);
            use(shown);
        });
        if (mode == GridMenus::Leave)
            window.QueryBtn->trigger();
        else
            press(mode == GridMenus::Highlight ? Qt::Key_Plus : Qt::Key_Minus, Qt::KeypadModifier);
    }
    static QString sqlIn(const TQueryF &dialog) { return dialog.findChild<QPlainTextEdit *>()->toPlainText(); }
    QString highlighted()
    {
        QStringList names;
        for (int row = 0; row < contractors.recordCount(); ++row)
            if (const RowPeek peek(contractors, row); contractors.IsHighlighted())
                names.append(contractors["Skrot"].asString());
        return names.join(", ");
    }

    ScriptedMessages user;
    List window{contractors};
};

TEST_F(ConditionsDialog, OffersNoHiddenField)
{
    contractors["Skrot"].visible = false; // as a password is
    contractors["LimitKredytu"].displayFormat = "?";
    for (const char *hidden : {"Skrot", "LimitKredytu"}) {
        for (const bool systemFields : {false, true})
            EXPECT_FALSE(conditionFields(contractors, systemFields).contains(&contractors[hidden])) << hidden;
        const QList<FieldCondition> stored{{hidden, ">", "100"}}; // by somebody who sees it
        EXPECT_TRUE(TQueryF(contractors, true, stored, nullptr).conditions().isEmpty()) << hidden;
        EXPECT_THROW(rowTest(contractors, stored), Error) << hidden;
    }
}

TEST_F(ConditionsDialog, HighlightsWhatItFinds)
{
    showAndActivate(window);
    user.answer(Answer::Yes);
    open(GridMenus::Highlight, "Skrot", [this](TQueryF &dialog) {
        press(Qt::Key_Return);
        press(Qt::Key_Tab); // the value is typed, not chosen
        EXPECT_TRUE(qobject_cast<QLineEdit *>(focused()));
        press(Qt::Key_Backtab);
        type("zaw"); // picks it from the list
        press(Qt::Key_Return);
        type("firma");
        press(Qt::Key_Return);
        EXPECT_EQ(sqlIn(dialog), "SELECT A.'@I' FROM KONTRAH.DB A WHERE UPPER(A.'Skrot') LIKE \"%FIRMA%\"");
        picture(dialog, "conditions");
        press(Qt::Key_PageDown, Qt::AltModifier);
        press(Qt::Key_Space);
    });
    EXPECT_EQ(user.take(),
              "? Podświetlić znalezione pozycje i pokazać TYLKO PODŚWIETLONE?\n"
              "I OK. Znaleziono 2 pozycje.\r\nZmieniono podświetlenie 2 pozycji.");
    EXPECT_EQ(contractors.recordCount(), 2);
    EXPECT_EQ(window.windowTitle(), "KONTRAHENCI - TYLKO PODŚWIETLONE");

    user.answer(Answer::No);
    user.answer(Answer::Yes);
    open(GridMenus::Unhighlight, "LimitKredytu", [](TQueryF &dialog) { // the condition is still there
        press(Qt::Key_Return);
        type("=");
        press(Qt::Key_Return);
        type("abc");
        press(Qt::Key_Return); // refused
        press(Qt::Key_Backspace);
        press(Qt::Key_Backspace);
        press(Qt::Key_Backspace);
        type("0");
        press(Qt::Key_Return);
        click(dialog, "&Wszystkie"); // No
        click(dialog, "&Wszystkie");
    });
    EXPECT_EQ(user.take(),
              "E Niedozwolona wartość: abc\n"
              "? Odświetlić znalezione pozycje i pokazać WSZYSTKIE?\n"
              "? Odświetlić znalezione pozycje i pokazać WSZYSTKIE?\n"
              "I OK. Znaleziono 1 pozycję.\r\nZmieniono podświetlenie 1 pozycji.");
    EXPECT_EQ(contractors.recordCount(), 3);
    EXPECT_EQ(highlighted(), "Firma \"ABC\" 50%");

    window.ShowSystemColumns = true;
    user.answer(Answer::Yes);
    open(GridMenus::Highlight, "@F7DataCzas", [](TQueryF &dialog) {
        press(Qt::Key_Return);
        type(">");
        press(Qt::Key_Return);
        type("31.02.2024");
        press(Qt::Key_Return);
        click(dialog, "OK");
        dialog.reject();
    });
    EXPECT_TRUE(user.take().contains("Daty powinny być wprowadzane w formacie DD.MM.RRRR"));
    EXPECT_EQ(highlighted(), "Firma \"ABC\" 50%") << "nothing changed";
}

TEST_F(ConditionsDialog, AClickedZeroGivesWayToWhatIsTyped)
{
    TQueryF dialog(contractors, false, {{"LimitKredytu", "=", "0"}}, nullptr);
    inDialog<TQueryF>([this](TQueryF &shown) {
        const QList<const Field *> fields = conditionFields(contractors, false);
        for (int i = 0; fields[i] != &contractors["LimitKredytu"]; ++i)
            press(Qt::Key_Down);
        press(Qt::Key_Tab);
        press(Qt::Key_Return);
        QTest::mouseClick(focused(), Qt::LeftButton);
        type("1000");
        click(shown, "OK");
    });
    EXPECT_EQ(dialog.exec(), QDialog::Accepted);
    EXPECT_EQ(dialog.conditions(), QList<FieldCondition>({{"LimitKredytu", "=", "1000"}}));
}

TEST_F(ConditionsDialog, AValueAloneIsACondition)
{
    TQueryF dialog(contractors, false, {}, nullptr);
    inDialog<TQueryF>([](TQueryF &shown) {
        press(Qt::Key_Tab);
        press(Qt::Key_Return);
        type("bk");
        click(shown, "OK");
    });
    EXPECT_EQ(dialog.exec(), QDialog::Accepted);
    ASSERT_EQ(dialog.conditions().size(), 1);
    EXPECT_EQ(conditionWords(dialog.conditions()[0]), "zawiera bk");
}

TEST_F(ConditionsDialog, EditsTheConditionsOfAStatement)
{
    TQueryF dialog(contractors, false, conditionsFromText(R"("zawiera","x, y","Skrot""=","5","Termin")"), nullptr);
    inDialog<TQueryF>([](TQueryF &shown) {
        picture(shown, "conditions-statement");
        press(Qt::Key_Delete); // the first comparison
        press(Qt::Key_PageDown, Qt::AltModifier);
        press(Qt::Key_Space); // "OK"
    });
    EXPECT_EQ(dialog.exec(), QDialog::Accepted);
    EXPECT_EQ(dialog.conditions(), QList<FieldCondition>({{"Termin", "=", "5"}}));
}

TEST_F(ConditionsDialog, WithoutConditionsTakesAllRows)
{
    showAndActivate(window);
    user.answer(Answer::Yes);
    open(GridMenus::Leave, "Skrot", [](TQueryF &dialog) {
        click(dialog, "Podświetl");
        click(dialog, "&Wszystkie");
    });
    EXPECT_EQ(highlighted(), "Żabka, Firma \"ABC\" 50%, Firma 500");
}

} // namespace
