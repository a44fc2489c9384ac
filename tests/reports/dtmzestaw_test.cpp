/*
 * Adds, edits and copies statement rows in the data module's table and checks which its rules
 * refuse, correct or announce. Each test adds rows through one helper, which answers an empty text
 * or the reason of refusal. Tests that change the firm or write rows by plain SQL open the table
 * again before they look.
 */
#include "reports/dtmzestaw.h"

#include "core/settings.h"
#include "reports/definition.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"

namespace {

// The open database is declared before the data module and its table, so it exists when they are
// first asked for.
class StatementRules : public testing::Test, public TableWindow {
protected:
    StatementRules()
    {
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","EnableVat") VALUES(1,'VAT',1),(2,'BEZ VAT',0))");
        table.EnsureOpen();
        rules.showStatementsOf("KONTRAH.");
    }
    void tableMessage(QzTable &, TableMessage message) override
    {
        if (int(message) >= 1050)
            heard.append(int(message));
        if (vetoes && message == StatementBeforePost)
            table.veto();
    }
    /// Adds a statement; answers why it was refused.
    QString add(const QString &name, const QList<std::pair<const char *, QVariant>> &values = {})
    {
        // The default columns let a row with nothing but a name pass; values come later and may
        // overwrite them.
        table.append();
        table["Nazwa"] = name;
        table["Aktywne kolumny"] = R"("Lp.","NIP")";
        for (const auto &[field, value] : values)
            table[field].setValue(value);
        try {
            table.post();
            return {};
        } catch (const Error &error) {
            // Without this the table would still be editing at the next append. An aborted post
            // told its reason in a message, so that one is answered, with "!" behind it.
            table.cancel();
            return error.kind == ErrorKind::Aborted ? user.take().section(u'\r', 0, 0) + "!" : error.message;
        }
    }

    OpenDatabase open;
    ScriptedMessages user;
    TdtmZestaw &rules = dataModule<TdtmZestaw>();
    QzTable &table = DM().ZestawT;
    QList<int> heard;
    bool vetoes = false;
};

} // namespace

TEST_F(StatementRules, RefuseWhatCannotBePrinted)
{
    const QString noColumns = "Nieokreślone aktywne kolumny";
    EXPECT_EQ(add("a", {{"Aktywne kolumny", ""}}), noColumns);
    EXPECT_EQ(add("a", {{"Aktywne kolumny", "\"Lp.\""}}), noColumns);
    // A division and a row of the same number must name the same field: NIP and Kraj clash under
    // 3, but not as division 1 and row 2.
    EXPECT_EQ(add("a", {{"Z podziałem na 3", "NIP"}, {"Wiersz 3", "Kraj"}}), "W Niepoprawna definicja zestawienia.!");
    EXPECT_EQ(add("a", {{"Z podziałem na 1", "NIP"}, {"Wiersz 2", "Kraj"}, {"Rozmiar", 250}}), "");
    // Posting brings sizes into 0 to 100, so 250 becomes 100 and -5 becomes 0.
    EXPECT_EQ(table["Rozmiar"].asInteger(), 100);
    EXPECT_EQ(add("b", {{"Z podziałem na 1", "NIP"}, {"Wiersz 1", "NIP"}, {"Rozmiar", -5}}), "");
    EXPECT_EQ(table["Rozmiar"].value(), 0);

    const StatementDefinition fresh = readStatement(table);
    EXPECT_TRUE(fresh.total && fresh.frame && fresh.groups[0].sum);
    EXPECT_FALSE(fresh.landscape || fresh.firmData || fresh.pageForGroup || fresh.groups[0].descending);
    EXPECT_EQ(fresh.fontSize, 8);
}

TEST_F(StatementRules, GiveEachNameOnceForAnOwnerAndKindOfFirm)
{
    const QString name = "Firma \"ABC\" i O'Hara";
    const QString taken = "Zestawienie o takiej nazwie już istnieje.";
    EXPECT_EQ(add(name), "");
    EXPECT_EQ(add(name), taken);
    table.edit();
    table["Ramka"] = false;
    EXPECT_NO_THROW(table.post()) << "its own name";

    const QString ledger = TdtmZestaw::ownerOfTable("KSIEGA");
    rules.showStatementsOf(ledger);
    EXPECT_TRUE(table.isEmpty());
    EXPECT_EQ(add(name), "");
    // Statements of the ledger are kept apart for firms with and without VAT, so firm 2 starts
    // with none and may use the name again.
    open.setFirm(2);
    table.EnsureOpen();
    rules.showStatementsOf(ledger);
    EXPECT_TRUE(table.isEmpty()) << "that one is for VAT payers";
    EXPECT_EQ(add(name), "");
    EXPECT_EQ(add(name), taken);
    rules.showStatementsOf("KONTRAH.");
    EXPECT_EQ(add(name), taken) << "contractors are the same for both";
}

TEST_F(StatementRules, TellTheWindow)
{
    add("a");
    table.Window = this;
    table.edit();
    // The first field is announced as 1051 and the other three as 1050; 1052 comes from post(),
    // before the veto ends it.
    for (const char *field : {"Wiersz 9", "Warunek1", "Maska3N8", "Nazwa"})
        table[field] = "x";
    vetoes = true;
    EXPECT_THROW(table.post(), AbortError);
    EXPECT_EQ(heard, QList<int>({1051, 1050, 1050, 1050, 1052}));
    table.cancel();
    // The table is not the fixture's own and must not keep pointing at it.
    table.Window = nullptr;
}

TEST_F(StatementRules, LetABuiltInOneOnlyBeCopied)
{
    add("a", {{"@ReadOnly", true}, {"Ramka", false}});
    EXPECT_THROW(table.edit(), Error);
    EXPECT_THROW(table.remove(), Error);
    // The buffer takes the current row, so it must be filled before add() appends. Ramka comes
    // over as false, while @ReadOnly does not.
    table.storeBuffer();
    table.FillFromBuffer = true;
    EXPECT_EQ(add("kopia"), "");
    EXPECT_FALSE(table["@ReadOnly"].asBoolean());
    EXPECT_FALSE(table["Ramka"].asBoolean());
}

TEST_F(StatementRules, MarkOldLedgerStatementsOnceForEachFirm)
{
    const auto marksAfterOpening = [this] {
        table.close();
        table.EnsureOpen();
        return database().value(R"(SELECT group_concat("Nazwa") FROM bin."ZESTAW" WHERE "PlatnikVAT")").toString();
    };
    database().exec(R"(INSERT INTO bin."ZESTAW"("@I","Nazwa","OwnerTableName","PlatnikVAT")
                       VALUES(1,'a','Ksiega.d',NULL),(2,'b','KSIEGA.D',0),(3,'c','KONTRAH.',NULL))");
    // Firm 1 counts as checked already, so opening marks nothing. Firm 2 has no such entry: "a" is
    // marked, "b" keeps its 0 and "c" has another owner.
    ProgIniWriteBool(u"Firma_1", u"CheckZ1", true);
    EXPECT_EQ(marksAfterOpening(), "");
    open.setFirm(2);
    EXPECT_EQ(marksAfterOpening(), "a");
    EXPECT_TRUE(ProgIniReadBool(u"Firma_2", u"CheckZ1"));
}

TEST_F(StatementRules, FindOldStatementsAndReadTheirHeadings)
{
    database().exec(R"(INSERT INTO bin."ZESTAW"("@I","Nazwa","OwnerTableName","Nagłówek","Stopka")
                       VALUES(1,'a','NPrzelew',?1,?2),(2,'b','KONTRAH.',NULL,NULL))",
                    {QByteArray(R"({\rtf1\ansi\ansicpg1250\deff0{\fonttbl{\f0\fnil\fcharset238 Arial;}}
{\colortbl ;\red255\green0\blue0;}{\*\generator x;}\viewkind4\uc1\pard\qc\b\f0\fs24 Op\'b3aty \{1\}\b0\par
za \u322\'b3\u261?cza\par
})"),
                     QByteArray("Żółw {\\rtf")});
    table.close();
    table.EnsureOpen();
    rules.showStatementsOf(TdtmZestaw::ownerOfTable("NPRZELEW"));
    ASSERT_EQ(table.recordCount(), 1);
    EXPECT_EQ(readStatement(table).header, "Opłaty {1}\nza łącza");
    EXPECT_EQ(readStatement(table).footer, "Żółw {\\rtf") << "somebody typed it";
    EXPECT_EQ(add("a"), "Zestawienie o takiej nazwie już istnieje.");
}
