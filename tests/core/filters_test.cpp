#include "core/qztable.h"
#include "support/open_database.h"
#include "support/rows.h"
#include "support/scripted_messages.h"

namespace {

struct FiltersTest : testing::Test {
    FiltersTest() : table("GRUPY")
    {
        table.open();
        for (const char *name : {"A", "B", "C", "D", "E"}) {
            table.append();
            table["Nazwa"] = name;
            table["Symbol"] = table.recordCount() % 2 ? "N" : "P";
            table.post();
        }
    }

    QString rows() const { return column(table, "Nazwa").join(""); }
    int mask(const char *name)
    {
        return database().value(R"(SELECT "@P" FROM firm."GRUPY" WHERE "Nazwa"=?1)", {name}).toInt();
    }

    OpenDatabase db;
    QzTable table;
};

} // namespace

TEST_F(FiltersTest, PartsAreConditionsOfTheirOwn)
{
    table.RightsFilter = "[Nazwa]<>'E'";
    table.WindowFilter = "[Nazwa]>'A'";
    table.PropertiesFilter = "[Symbol]='P' OR [Symbol]='N'"; // an OR that must not undo the others
    table.applyFilterParts(QzTable::WindowPart);
    EXPECT_EQ(rows(), "BCDE");
    table.applyFilterParts();
    EXPECT_EQ(rows(), "BCD");

    table.RightsFilter = "[Nazwa]='A') OR (1=1";
    EXPECT_THROW(table.applyFilterParts(), Error);
    EXPECT_EQ(rows(), ""); // a broken right shows nothing rather than everything
    table.RightsFilter = "[@I]<0";
    table.SetFilterWithBase("");
    EXPECT_EQ(rows(), "");
}

TEST_F(FiltersTest, ATextThatCantBeReadLeavesTheRightsInForce)
{
    table.RightsFilter = "[Nazwa]<'C'";
    table.applyFilterParts();
    EXPECT_THROW(table.PushFilter("[Nie ma]=1"), Error);
    EXPECT_THROW(FilteredMeanwhile(table, "[Nazwa]='"), Error);
    EXPECT_EQ(rows(), "AB");
}

TEST_F(FiltersTest, PushedFiltersReplaceTheOthersForAWhile)
{
    table.WindowFilter = "[Nazwa]>'B'";
    table.close();
    table.open();
    table.Locate("Nazwa", {"D"});
    EXPECT_EQ(rows(), "CDE");
    {
        const FilteredMeanwhile some(table, "[Nazwa]<'C'");
        EXPECT_EQ(rows(), "AB");
        const FilteredMeanwhile all(table, "");
        EXPECT_EQ(rows(), "ABCDE");
        table.first();
    }
    EXPECT_EQ(rows(), "CDE");
    EXPECT_EQ(table["Nazwa"].asString(), "D");
    EXPECT_EQ(table.GetLp(), 2);
    {
        const SilentMeanwhile silent(table);
        EXPECT_EQ(table["Lp"].asInteger(), 2);
    }

    for (int i = 0; i < 20; ++i)
        table.PushFilter("*");
    EXPECT_THROW(table.PushFilter(""), Error);
    for (int i = 0; i < 25; ++i)
        table.PopFilter();
    EXPECT_EQ(rows(), "CDE");
}

TEST_F(FiltersTest, LinksAreSuspendedTwentyDeepAndComeBackWithTheirRow)
{
    struct : TableWindow {
        void tableMessage(QzTable &, TableMessage message) override { heard << int(message); }
        QList<int> heard;
    } window;
    table.Window = &window;
    table.Locate("Nazwa", {"B"});
    window.heard.clear();
    {
        const PositionKept kept(table);
        table.last();
        table.remove();
        EXPECT_EQ(table.Window, nullptr);
    }
    EXPECT_EQ(table["Nazwa"].asString(), "B");
    EXPECT_EQ(window.heard, (QList<int>{1043, 1044, 1041}));

    std::vector<std::unique_ptr<LinkSuspended>> links;
    for (int i = 0; i < 20; ++i)
        links.push_back(std::make_unique<LinkSuspended>(table));
    EXPECT_THROW(LinkSuspended one(table), Error);
    while (!links.empty())
        links.pop_back();
    EXPECT_EQ(table.Window, &window);
}

TEST_F(FiltersTest, HighlightsAreTheUsersOwn)
{
    table.first();
    table.ToggleHighlight();
    EXPECT_TRUE(table.IsHighlighted());
    EXPECT_EQ(table.state(), DatasetState::Browse);
    EXPECT_TRUE(table["@F6"].isNull());
    EXPECT_EQ(table["@PS"].asString(), "1" + QString(32, '0'));

    OpenDatabase::setUser(32); // the highest bit
    EXPECT_FALSE(table.IsHighlighted());
    table.PushFilter("[Nazwa]<'C'");
    OpenDatabase::setUser(33); // would share the mark of the first
    EXPECT_THROW(table.HighlightAll(), Error);
    OpenDatabase::setUser(32);
    table.HighlightAll();
    EXPECT_TRUE(table.IsHighlighted());
    table.PopFilter();
    table.SetHighlightedOnly(true);
    EXPECT_EQ(rows(), "AB");
    table.SetHighlightedOnly(false);
    table.InvertHighlights();
    table.SetHighlightedOnly(true);
    EXPECT_EQ(rows(), "CDE");
    table.SetHighlightedOnly(false);
    table.UnhighlightAll();

    OpenDatabase::setUser(1);
    table.SetHighlightedOnly(true);
    EXPECT_EQ(rows(), "A");
    EXPECT_EQ(mask("A"), 1);
    EXPECT_EQ(mask("E"), 0);
    table.append();
    table["Nazwa"] = "F";
    table.post();
    EXPECT_EQ(rows(), "AF") << "what follows would be done to another row";
}

TEST_F(FiltersTest, AnotherUsersHighlightOfTheSameMomentStays)
{
    table.first(); // has read the row
    database().exec(R"(UPDATE firm."GRUPY" SET "@P"=4 WHERE "Nazwa"='A')");
    table.ToggleHighlight();
    EXPECT_EQ(mask("A"), 5);

    table.edit(); // the same in a row that is being edited
    table.ToggleHighlight();
    database().exec(R"(UPDATE firm."GRUPY" SET "@P"=9,"@PS"='1001' WHERE "Nazwa"='A')");
    table.post();
    EXPECT_EQ(mask("A"), 8);
    EXPECT_TRUE(table["@PS"].asString().startsWith("0001"));
}

TEST_F(FiltersTest, HighlightsOfVeryManyRowsAreThoseOfTheFile)
{
    constexpr int many = 4'000;
    database().exec(R"(INSERT INTO firm."GRUPY"("@I","Nazwa","Symbol","@P")
                       WITH RECURSIVE n(i) AS (SELECT 101 UNION ALL SELECT i+1 FROM n WHERE i<?1)
                       SELECT i,'M'||(10000+i),'M',2 FROM n)",
                    {100 + many});
    const auto count = [](const char *condition) {
        return database().value(QString(R"(SELECT count(*) FROM firm."GRUPY" WHERE )") + condition).toInt();
    };
    table.refresh();
    table.HighlightAll();
    EXPECT_EQ(count(R"("@P"=3 AND "@PS" LIKE '1%')"), many) << "beside another user's";
    table.Locate("Nazwa", {"B"});
    table.ToggleHighlight();
    table.PushFilter("[Nazwa]<='D'");
    table.InvertHighlights(); // B alone
    table.PopFilter();
    table.SetHighlightedOnly(true);
    EXPECT_EQ(table.recordCount(), many + 2) << "B and E";
    EXPECT_EQ(table.highlightedIds().size(), many + 2);
    table.Locate("Nazwa", {"E"});
    table.ToggleHighlight();
    EXPECT_EQ(table.recordCount(), many + 1);
    table.UnhighlightAll();
    EXPECT_EQ(table.recordCount(), 0);
    EXPECT_EQ(count(R"("@P"=2 AND "@PS" LIKE '0%')"), many);
    EXPECT_EQ(count(R"("@P"=0)"), 5);
}

TEST_F(FiltersTest, HighlightedRowsGoAfterThreeQuestions)
{
    table.Locate("Nazwa", {"B"});
    table.ToggleHighlight();
    table.Locate("Nazwa", {"D"});
    table.ToggleHighlight();
    {
        ScriptedMessages user{Answer::Yes, Answer::No};
        table.DeleteHighlighted();
        EXPECT_EQ(rows(), "ABCDE");
    }
    ScriptedMessages user{Answer::Yes, Answer::Yes, Answer::Yes};
    table.on.afterDelete += [this] { EXPECT_TRUE(table.deletingHighlighted()); };
    table.DeleteHighlighted();
    EXPECT_FALSE(table.deletingHighlighted());
    EXPECT_EQ(rows(), "ACE");
    EXPECT_EQ(user.texts().last(), "I OK. Usunięto 2 pozycje");
}

TEST_F(FiltersTest, FindsTheRowWhoseTextOccurs)
{
    table.last();
    EXPECT_TRUE(table.FindFieldInText("Nazwa", "xcx"));
    EXPECT_EQ(table["Nazwa"].asString(), "C");
    EXPECT_FALSE(table.FindFieldInText("Nazwa", "xyz"));
    EXPECT_EQ(table["Nazwa"].asString(), "C");
}
