#include "base/errors.h"
#include "base/files.h"
#include "engine/catalogue.h"
#include "engine/rowrules.h"
#include <gmock/gmock.h>

/// Everything that the texts in engine/tables/ can get wrong.
TEST(Catalogue, HoldsTogether)
{
    const Catalogue &catalogue = Catalogue::instance();
    ASSERT_FALSE(catalogue.tables().isEmpty());
    for (const TableDef &table : catalogue.tables()) {
        const auto where = table.name.toStdString();
        EXPECT_EQ(catalogue.find(table.name), &table) << where;
        ASSERT_TRUE(table.column(table.key)) << where;
        for (int i = 0; i < table.columns.size(); ++i) {
            const ColumnDef &column = table.columns[i];
            const auto name = where + "." + column.name.toStdString();
            EXPECT_EQ(table.column(column.name), &column) << name << " stands there twice";
            EXPECT_TRUE(column.type != FieldType::Text || column.size > 0) << name << " has no width";
            EXPECT_TRUE(column.values.isEmpty() || column.values.size() > 1) << name << " shares no texts";
            for (const QString &alias : column.aliases)
                EXPECT_EQ(table.column(alias), &column) << name << " has an alias that is a column";
        }
        for (const QString &column : rowRulesOf(table.name).own + rowRulesOf(table.name).closed)
            EXPECT_TRUE(table.column(column)) << where << " has rules for " << column.toStdString();
        if (const QString column = rowRulesOf(table.name).detail; !column.isEmpty()) {
            const TableDef *master = table.column(column) ? catalogue.find(table.column(column)->refersTo) : nullptr;
            EXPECT_TRUE(master && master->folder == table.folder) << where << " is a detail of nothing beside it";
        }
        for (const IndexDef &index : table.indexes) {
            EXPECT_FALSE(index.fields.isEmpty()) << where;
            for (const QString &field : index.fields)
                EXPECT_TRUE(table.column(field)) << where << " index on " << field.toStdString();
        }
        for (const LookupDef &lookup : table.lookups) {
            const auto name = where + "." + lookup.name.toStdString();
            const TableDef *from = catalogue.find(lookup.from);
            ASSERT_TRUE(from) << name;
            const auto isKey = [&](const auto &field) { return field.name == lookup.key; };
            EXPECT_TRUE(table.column(lookup.key) || std::any_of(table.lookups.begin(), table.lookups.end(), isKey))
                << name;
            for (const QString &part : lookup.result.split(';')) {
                const QString result = part.trimmed();
                const auto isResult = [&](const auto &field) { return field.name == result; };
                EXPECT_TRUE(from->column(result) || std::any_of(from->lookups.begin(), from->lookups.end(), isResult)
                            || std::any_of(from->calculated.begin(), from->calculated.end(), isResult))
                    << name << " shows " << result.toStdString();
            }
        }
    }
}

TEST(Catalogue, ReferencesNameTablesThatCountWhatTheyShould)
{
    for (const Reference &reference : Catalogue::instance().references()) {
        const auto name = (reference.table + '.' + reference.column).toStdString();
        const TableDef *master = Catalogue::instance().find(reference.master);
        ASSERT_TRUE(master) << name;
        EXPECT_TRUE(!reference.counted || master->column("@UC")) << name;
    }
    const auto payees = Catalogue::instance().referencesTo("URZSKARB");
    EXPECT_TRUE(
        std::ranges::any_of(payees, [](const Reference &one) { return one.when == R"(coalesce("@Kontrahent",0)=0)"; }));
}

TEST(Catalogue, OnlyEarlierProgramsDeclareLess)
{
    const QString before = "PSY | firm\n  @I | autoinc\n  Rasa | text 10\nKOTY | firm\n  @I | autoinc\n";
    const auto with = [&](const char *line, const char *other) {
        return Catalogue({QString(before).replace(line, other)}).schemaVersion();
    };
    const int size = Catalogue({before}).schemaVersion();
    EXPECT_GT(with("KOTY", "  Wiek | smallint\nKOTY"), size);
    EXPECT_GT(with("  Rasa | text 10", "  Rasa | gone"), size);
    EXPECT_GT(with("PSY | firm", "PSY | gone"), size);
    EXPECT_EQ(Catalogue({QString(before).replace("PSY | firm", "PSY | gone")}).tables().size(), 1);
}

/// A table or column that vanished without a word would make books that have it a newer program's.
TEST(Catalogue, KnowsEveryNameThatBooksMayHave)
{
    const Catalogue &catalogue = Catalogue::instance();
    QSet<QString> listed;
    QStringList gone, added;
    for (const QString &line : QString::fromUtf8(readFile(DECLARED)).split('\n', Qt::SkipEmptyParts)) {
        if (line.startsWith('#'))
            continue;
        const QStringList names = line.split(" | ");
        const TableDef *table = catalogue.find(names.first());
        for (const QString &name : names) {
            const ColumnDef *column = table ? table->column(name) : nullptr;
            const bool isTable = &name == &names.first();
            listed << names.first() + (isTable ? QString() : '.' + name);
            if (!table || (!isTable && (!column || column->name != name)))
                gone << names.first() + '.' + name;
        }
    }
    for (const TableDef &table : catalogue.tables())
        for (const ColumnDef &column : table.columns)
            if (const QString name = table.name + '.' + column.name; !listed.contains(name))
                added << name;
    EXPECT_EQ(added, QStringList()) << "belong into " DECLARED;
    EXPECT_EQ(catalogue.schemaVersion(), listed.size() + gone.size())
        << "in engine/tables/ one of these lacks its line with \"gone\": " << gone.join(", ").toStdString();
}

TEST(Catalogue, AnUnknownWordTellsItsPlace)
{
    const auto refusal = [](const char *text) {
        try {
            Catalogue({text});
        } catch (const Error &error) {
            return error.message.toStdString();
        }
        return std::string();
    };
    EXPECT_THAT(refusal("PSY | frim\n  @I | autoinc\n"),
                testing::AllOf(testing::HasSubstr("frim"), testing::HasSubstr("PSY")));
    EXPECT_THAT(refusal("PSY | firm\n  Rasa | txet 10\n"), testing::HasSubstr("txet\r\nPSY:  Rasa"));
    EXPECT_THAT(refusal("PSY | firm\n  @I | autoinc\n  index Rasa | @I | uniqe\n"),
                testing::HasSubstr("uniqe\r\nPSY:  index"));
}

TEST(Catalogue, FindsNamesInAnyCase)
{
    const Catalogue &catalogue = Catalogue::instance();
    const TableDef *ledger = catalogue.find("Ksiega.db");
    ASSERT_TRUE(ledger);
    EXPECT_EQ(ledger, catalogue.find("KSIEGA"));
    EXPECT_EQ(ledger->column("NR DOWODU"), ledger->column("Nr dowodu"));
    const TableDef *firms = catalogue.find("firm");
    EXPECT_EQ(firms->column("WOJEWÓDZTWO"), firms->column("Województwo"));
    EXPECT_EQ(catalogue.find("KONTRAH")->column("Vat%")->values.value(10), "23");
    EXPECT_EQ(catalogue.find("NOSUCH"), nullptr);
}
