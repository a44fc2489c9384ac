#include "edecl/filing.h"

#include "base/files.h"
#include "core/datamodule.h"
#include "support/open_database.h"
#include <gtest/gtest.h>

TEST(Filing, KeepsEachDocumentBesideTheOthersAndNeverReplacesASealedOne)
{
    const OpenDatabase open;
    QzTable table("VAT7");
    table.open();
    table.append();
    table["Rok"] = 2013;
    table.post();
    const QString file = open.folder() + "/e_vat7";
    const auto store = [&](EdekTyp type, const char *text) {
        replaceFile(file, text);
        StoreDocument(table, type, file);
    };

    store(EdekTyp::Vat7, "<pierwsza/>");
    store(EdekTyp::VatUE, "<unijna/>");
    store(EdekTyp::Vat7, "<druga/>");
    EXPECT_EQ(table["DOK_IMAGE"].asBytes(), "<druga/>");
    EXPECT_EQ(table["DOK_IMAGE_UE"].asBytes(), "<unijna/>");

    table.edit();
    table["STATUS_UE"] = int(EdekStatus::Signed);
    table.post();
    EXPECT_TRUE(IsSealed(table, EdekTyp::VatUE));
    EXPECT_FALSE(IsSealed(table, EdekTyp::Vat7));
    EXPECT_THROW(store(EdekTyp::VatUE, "<inna/>"), Error);
    EXPECT_EQ(table["DOK_IMAGE_UE"].asBytes(), "<unijna/>");
}
