#include "assets/assets.h"
#include "contractors/kdm.h"
#include "data/dm.h"
#include "ledger/dtmksiega.h"

using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

struct Equipment : Assets {
    Equipment()
    {
        DM().FirmT.EnsureOpen();
        database().exec(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Nr dowodu","Lp","Rodzaj")
                           VALUES(1,'2014-01-20','FV 1',5,5),(2,'2013-01-20','FV 2',6,5),(3,'2014-02-20','FS 3',7,1))");
        database().exec(
            R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Data wpisu","Kolumna","Netto","Vat nieodliczany")
                           VALUES(1,1,'2014-01-20',13,100,11.5),(2,2,'2013-01-20',13,70,NULL),(3,3,'2014-02-20',7,40,NULL),
                                 (4,1,'2014-01-20',10,1000,NULL))");
    }
    void add(const char *name)
    {
        items.append();
        items["Nazwa"] = name;
        items["Wartosc przyjecia"] = 100;
    }
    static int links(int entry)
    {
        return database().value(R"(SELECT "Powiazanie_WYP" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry}).toInt();
    }
    QzTable &items = module.tblWYP;
};

} // namespace

TEST_F(Equipment, ItsDatesKeepTheirOrderAndMakeItsStatus)
{
    add("Krzesło");
    EXPECT_THAT([&] { items["Data likwidacji"] = day("9.1.2014"); },
                ThrowsMessage<Error>("Data likwidacji musi być późniejsza od daty przyjęcia (10-01-2014)."));
    items["Data likwidacji"] = day("10.1.2014");
    EXPECT_EQ(items["Status"].displayText(), "Nieużytkowany");
    EXPECT_THAT([&] { items["Data przyjecia"] = day("11.1.2014"); },
                ThrowsMessage<Error>("Data przyjęcia musi być wcześniejsza od daty likwidacji (10-01-2014)."));
    items["Data likwidacji"].clear();
    EXPECT_EQ(items["Status"].asInteger(), 0);
    items.post();
    EXPECT_EQ(items["Kwota zakupu"].asCurrency(), 100);
}

TEST_F(Equipment, IsNumberedInItsGroupWhenTheFirmWantsIt)
{
    database().exec(R"(INSERT INTO firm."GRUPY"("@I","Symbol","Nazwa","@UC") VALUES(1,'A','Biuro',0),(2,'','Hala',0))");
    database().exec(R"(UPDATE bin."FIRM" SET "@WYPNrInGrupa"=1)");
    for (const int group : {1, 1, 2}) {
        add("Krzesło");
        items["@IGrupa"] = group;
        items.post();
    }
    EXPECT_EQ(column(items, "Nr ewidencyjny"), QStringList({"A/1", "A/2", "1"}));
}

TEST_F(Equipment, ACopyOfALiquidatedOneIsInUseUnderItsOwnNumber)
{
    add("Krzesło");
    for (const char *date : {"Data przyjecia", "Data likwidacji"})
        items[date] = day("9.1.2014");
    items.post();
    items.storeBuffer();
    items.FillFromBuffer = true;
    items.append();
    items.FillFromBuffer = false;
    items.post();
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(column(items, "Nr ewidencyjny"), QStringList({"1", "2"}));
    EXPECT_EQ(column(items, "Status"), QStringList({"1", "0"}));
}

TEST_F(Equipment, TakesItsPurchaseFromTheLedger)
{
    module.ReopenLedgerEntryQuery(AssetDocument::Purchase, false);
    EXPECT_EQ(column(module.tblKsiegaST, "Nr dowodu"), QStringList("FV 1"));
    add("Krzesło");
    items["@I_KSIEGI"] = 1;
    EXPECT_EQ(items["Wartosc przyjecia"].asCurrency(), 111.50_zl);
    EXPECT_EQ(items["Data przyjecia"].asDate(), day("20.1.2014"));
    EXPECT_EQ(items["Pozycja zakupu"].asInteger(), 5);
    items.post();
    EXPECT_EQ(links(1), 1);

    database().exec(R"(UPDATE firm."KSIEGA" SET "Nr dowodu"='FV 1a' WHERE "@I"=1)");
    items.edit(); // at another window
    module.UpdateLinkedAssetDocuments(1);
    items.cancel();
    items.refresh();
    EXPECT_EQ(items["Nr dowodu zakupu"].asString(), "FV 1a");
    EXPECT_EQ(items["Księga"].asString(), "20-01-2014 / FV 1a / ");

    items.edit();
    items["@I_KsiegiS"] = 3;
    EXPECT_EQ(items["Status"].asInteger(), 1);
    EXPECT_EQ(items["Wartosc likwidacji"].asCurrency(), 40);
    items["@I_KSIEGI"].clear();
    EXPECT_TRUE(items["Nr dowodu zakupu"].isNull());
    items["Wartosc przyjecia"] = 5;
    items.post();
    EXPECT_EQ(links(1), 0);
    EXPECT_EQ(links(3), 1);
    items.remove();
    EXPECT_EQ(links(3), 0);
}

TEST_F(Equipment, ADocumentOfAnAssetTakesItsEntryToo)
{
    addAsset();
    documents.append();
    documents["@I_KSIEGI"] = 1;
    EXPECT_EQ(documents["Kwota"].asCurrency(), 111.50_zl);
    documents.post();
    EXPECT_EQ(database().value(R"(SELECT "Powiazanie_ST" FROM firm."KSIEGA" WHERE "@I"=1)").toInt(), 1);
    documents.edit();
    documents["@I_KSIEGI"] = 2;
    documents.post();
    EXPECT_EQ(database().value(R"(SELECT "Powiazanie_ST" FROM firm."KSIEGA" WHERE "@I"=1)").toInt(), 0);
    EXPECT_EQ(database().value(R"(SELECT "Powiazanie_ST" FROM firm."KSIEGA" WHERE "@I"=2)").toInt(), 1);
    assets.remove();
    EXPECT_EQ(database().value(R"(SELECT "Powiazanie_ST" FROM firm."KSIEGA" WHERE "@I"=2)").toInt(), 0);
}
