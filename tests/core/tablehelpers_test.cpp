#include "core/qztable.h"
#include "core/soleuse.h"
#include "core/tablehelpers.h"
#include "support/open_database.h"
#include <gtest/gtest.h>

TEST(TableHelpers, ACloneStandsOnTheSameRow)
{
    OpenDatabase open;
    QzTable firms("FIRM");
    firms.open();
    firms.append();
    firms["Nazwa"] = "Żółw";
    firms["RodzajPodatnika"] = firms["Ksiegowosc"] = 1;
    firms["KontrGlobal"] = true;
    firms.post();
    QzTable clone("WALUTY");
    OpenTableClone(firms, clone, ClonePosition::SameRow);
    EXPECT_EQ(clone.tableName(), "FIRM");
    EXPECT_EQ(clone["@I"].asInteger(), firms["@I"].asInteger());
    EXPECT_EQ(NextMaxPlusOne(firms.databaseName(), "FIRM", "@I"), firms["@I"].asInteger() + 1);
    open.setFirm(firms["@I"].asInteger());
    EXPECT_TRUE(GetFirmBoolean("KontrGlobal"));
}

TEST(SoleUse, NamesTheOthers)
{
    const OpenDatabase open;
    {
        const SoleUse alone;
        EXPECT_THROW(Database(open.folder()), Error) << "nobody can come meanwhile";
    }
    Database other(open.folder());
    other.setUserName("EWA");
    try {
        const SoleUse alone;
        ADD_FAILURE() << "two work in it";
    } catch (const Error &error) {
        EXPECT_TRUE(error.message.contains("pracują użytkownicy:\r\n\r\nEWA\r\n\r\nPoproś")) << error.message;
    }
    other.standBack();
    const SoleUse alone;
}
