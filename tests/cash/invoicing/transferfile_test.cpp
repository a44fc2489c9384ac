#include "cash/invoicing/transferwriter.h"
#include "cash/statements/samples.h"
#include <gmock/gmock.h>

TEST(TransferFile, IsWrittenAsItWasRead)
{
    const QByteArray bytes = sampleFile("files/kasa-a.buf");
    const TransferFile file = readTransferFile(bytes);
    EXPECT_EQ(file.damage, "");
    ASSERT_EQ(file.reports.size(), 2);
    EXPECT_EQ(file.reports[0].items.size(), 4);
    const TransferPayment &part = file.reports[0].items[1].payments.at(0);
    EXPECT_EQ(part.settled["PaidWaluta"].asCurrency(), 800);
    EXPECT_TRUE(part.settled["@Data"].isNull()) << "30-12-1899 is no day";
    ASSERT_EQ(part.open.size(), 1);
    EXPECT_EQ(part.open[0]["ToPayWaluta"].asCurrency(), 1200);
    EXPECT_EQ(file.reports[0].items[0].row["Dane"].asString().count("\r\n"), 2);

    EXPECT_EQ(decodeWin1250(transferfile::write(file.reports)), decodeWin1250(bytes));
}

TEST(TransferFile, TextsCantEndTheirField)
{
    TransferItem item;
    item.row.set("Osoba", "Wąs; Anna");
    item.row.set("Uwagi", "a\r\nb");
    const TransferFile file = readTransferFile(transferfile::write({{{}, {item}}}));
    EXPECT_EQ(file.reports.at(0).items.at(0).row["Osoba"].asString(), "Wąs, Anna");
    EXPECT_EQ(file.reports.at(0).items.at(0).row["Uwagi"].asString(), "a\r\nb");
}

TEST(TransferFile, KeepsWholeReportsBeforeTheDamage)
{
    const TransferFile cut = readTransferFile(sampleFile("files/kasa-cut.buf"));
    EXPECT_EQ(cut.announced, 2);
    ASSERT_EQ(cut.reports.size(), 1);
    EXPECT_EQ(cut.reports[0].items.size(), 4);
    EXPECT_EQ(cut.damage, "Błędny format pliku.\rPlik jest niekompletny.\rLinia nr: 13");

    for (const char *next : {"\r\nKP;", "\r\nKPPoz;"}) { // cut between two lines
        const QByteArray bytes = sampleFile("files/kasa-a.buf"), part = bytes.first(bytes.lastIndexOf(next) + 2);
        const TransferFile file = readTransferFile(part);
        EXPECT_EQ(file.reports.size(), 1) << next;
        EXPECT_THAT(file.damage.toStdString(), testing::HasSubstr("Plik jest niekompletny.\rLinia nr: ")) << next;
    }

    const QByteArray whole = sampleFile("files/pusta-linia.buf");
    EXPECT_EQ(readTransferFile(whole).reports.size(), 2) << "empty lines end nothing";
    const TransferFile strange = readTransferFile("KP;1;\r\n" + whole);
    EXPECT_THAT(strange.damage.toStdString(), testing::HasSubstr("Niepoprawna linia: KP;1;\rLinia nr: 1"));
    EXPECT_TRUE(strange.reports.empty());
    EXPECT_EQ(readTransferFile("*KB;Kasa;\r\n").damage, "Błędny format pliku.\rPlik jest niekompletny.\rLinia nr: 1");
}
