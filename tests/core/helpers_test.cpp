#include "base/errors.h"
#include "core/addressfields.h"
#include "core/fieldhelpers.h"
#include "core/fieldlists.h"
#include "engine/table.h"
#include "support/database.h"
#include "support/scripted_messages.h"
#include <gtest/gtest.h>

class Helpers : public testing::Test {
protected:
    Helpers()
    {
        table.open();
        table.insert();
    }
    TestDatabase database;
    MemoryTable table{database,
                      {{"@I", FieldType::Autoinc},
                       {"Nazwa", FieldType::Text, 20, "Nazwa żółwia"},
                       {"Kwota", FieldType::Currency},
                       {"Kwota P", FieldType::Currency},
                       {"Typ", FieldType::Smallint},
                       {"Opis", FieldType::Memo}}};
};

TEST_F(Helpers, WriteOnlyWhatChanges)
{
    int changes = 0;
    table["Typ"].onChange += [&](Field &) { ++changes; };
    setFieldIfChanged(table["Typ"], 0); // null is not 0
    setFieldIfChanged(table["Typ"], 0);
    setFieldIfChanged(table["Typ"], 2);
    EXPECT_EQ(changes, 2);
    setFieldOrNull(table["Typ"], 0);
    setFieldOrNull(table["Typ"], 0);
    EXPECT_TRUE(table["Typ"].isNull());
    EXPECT_EQ(changes, 3);
    table["Kwota"] = 0;
    EXPECT_FALSE(FieldEqualsPVariant(table, "Kwota")) << "its twin is null";
    ClearZeroCurrencyFields(table);
    EXPECT_TRUE(table["Kwota"].isNull() && FieldEqualsPVariant(table, "Kwota"));
}

TEST_F(Helpers, MemosHaveLines)
{
    QStringList lines{"jeden", " ", "", "dwa  "};
    StringsToMemoField(lines, table["Opis"]);
    EXPECT_EQ(MemoFieldText(table["Opis"]), "jeden\r\ndwa");
    EXPECT_EQ(MemoFieldText(table["Opis"], "; "), "jeden; dwa");
    EXPECT_EQ(MemoFieldLine(table["Opis"], 2) + MemoFieldLine(table["Opis"], 3), "dwa");
    QStringList blank{" "};
    StringsToMemoField(blank, table["Opis"]);
    EXPECT_EQ(MemoFieldLine(table["Opis"], 1), "jeden");
    table["Nazwa"] = "x";
    EXPECT_EQ(MemoFieldText(table["Nazwa"]), "");
}

TEST_F(Helpers, CodedTextsAndLabels)
{
    const QStringList texts{"brak", "pełny"};
    EXPECT_EQ(IndexFieldToText(table["Typ"], texts), "");
    TextToIndexField(table["Typ"], "pełny", texts);
    TextToIndexField(table["Typ"], "inny", texts);
    EXPECT_EQ(IndexFieldToText(table["Typ"], texts), "pełny");
    table["Typ"] = 2;
    EXPECT_EQ(IndexFieldToText(table["Typ"], texts), "<błędna wartość>");
    EXPECT_EQ(FieldNameByDisplayLabel(table, "NAZWA ŻÓŁWIA"), "Nazwa");
    EXPECT_THROW(FieldNameByDisplayLabel(table, "inna"), Error);
    table["Opis"].displayLabel = "nazwa żółwia";
    EXPECT_THROW(FieldNameByDisplayLabel(table, "Nazwa żółwia"), Error);
}

TEST_F(Helpers, CompareRowsAndColumns)
{
    MemoryTable other(database,
                      {{"@I", FieldType::Autoinc}, {"Nazwa", FieldType::Text, 20}, {"Kwota", FieldType::Currency}});
    other.open();
    other.insert();
    EXPECT_EQ(CommonFieldList(table, other, {"@i"}), QStringList({"Nazwa", "Kwota"}));
    EXPECT_EQ(
        JoinFieldList(CommonFieldList(other, table, {"Nazwa"}, CommonFields::NullsForMissing), "A", Nulls::AsZero),
        "A.\"@I\", 0, A.\"Kwota\"");

    table["Nazwa"] = other["Nazwa"] = "Żółw";
    EXPECT_EQ(DescribeRecordDifferences(other, table, {"Nazwa"}, {}, {"@I"}), "");
    table["Kwota"] = 12.5_zl;
    const QString told = DescribeRecordDifferences(other, table, {"Nazwa"}, "> ", {"@I"});
    EXPECT_TRUE(told.startsWith("> ====") && told.contains("> [\"Kwota\"]\r\n        > \r\n        > ---")) << told;
}

TEST(AddressFields, ReadTheWidestColumns)
{
    TestDatabase database;
    QList<ColumnDef> columns;
    for (const char *name : {"Z Ulica", "Z Nr domu", "Z Nr lokalu", "Z Nr lokalu_5", "Z Kod pocztowy", "Z Miejscowość",
                             "Z Poczta", "Konto", "Lk"})
        columns.append({name, FieldType::Text, 40});
    MemoryTable owner(database, columns);
    owner.open();
    owner.insert();
    owner["Z Ulica"] = " Polna";
    owner["Z Nr domu"] = "5";
    owner["Z Nr lokalu_5"] = "7";
    owner["Z Kod pocztowy"] = "30-001";
    owner["Z Miejscowość"] = "Kraków";
    EXPECT_EQ(FormatAddress(owner, "Z "), "ul.Polna 5/7, 30-001 Kraków");

    ScriptedMessages user;
    owner["Konto"] = "94 1090 1522 0000 0000 5225 5177";
    owner["Lk"] = "94";
    CheckBankAccountField(owner, "Konto", "Lk");
    EXPECT_EQ(user.take(), "");
    owner["Lk"] = "95";
    CheckBankAccountField(owner, "Konto", "Lk");
    EXPECT_TRUE(user.take().startsWith("W Nieprawidłowy numer rachunku"));
    EXPECT_THROW(CheckBankAccountField(owner, "Konto", "Lk", WrongAccount::Raise), Error);
}
