#include "vehicles/countedtwice.h"

#include "support/booksfixture.h"
#include "support/day.h"
#include "vehicles/records.h"

namespace {

struct CountedTwice : BooksTest {
    CountedTwice()
    {
        open();
        vehicles.tblSam.EnsureOpen();
        vehicles.tblSam.append();
        vehicles.tblSam["Nr rej"] = "WX 12345";
        vehicles.tblSam["Marka"] = "Skoda";
        vehicles.tblSam["Data Od"] = day("1.1.2014");
        vehicles.tblSam.post();
    }
    void ofVehicle(const QString &number, QDate date, Currency amount)
    {
        vehicles.tblFaktSam.append();
        vehicles.tblFaktSam["Dowod"] = number;
        vehicles.tblFaktSam["Data"] = date;
        vehicles.tblFaktSam["Kwota"] = amount;
        vehicles.tblFaktSam.post();
    }
    void ofLedger(int column, Purpose purpose = Purpose::Bp)
    {
        begin(EntryKind::Purchase, day("5.1.2014"));
        entries["Nr dowodu"] = "P/1/14";
        positions.append();
        positions["Kolumna"] = column;
        positions["Cel"] = int(purpose);
        positions["Netto"] = 400;
        positions.post();
        entries.post();
    }
    bool isTold() { return user.take().contains("/14 z 05-01-2014, 492,00"); }

    VehicleRecords &vehicles = dataModule<VehicleRecords>();
};

} // namespace

TEST_F(CountedTwice, IsToldWhicheverIsTypedSecond)
{
    ofLedger(otherCostsColumn);
    user.take();
    ofVehicle("p/01/14", day("5.1.2014"), 492);
    EXPECT_TRUE(isTold());
    const QString firm = database().firmFolder();
    EXPECT_EQ(InvoicesCountedTwice(firm, day("1.1.2014"), day("31.1.2014")).size(), 1);
    EXPECT_EQ(InvoicesCountedTwice(firm, day("1.2.2014"), day("28.2.2014")).size(), 0);

    entries.remove();
    user.take();
    ofLedger(otherCostsColumn);
    EXPECT_TRUE(isTold());
}

TEST_F(CountedTwice, OthersAreNot)
{
    ofVehicle("P/1/14", day("5.1.2014"), 492);
    ofLedger(purchaseRegisterColumn, Purpose::So);
    EXPECT_FALSE(isTold()) << "only its VAT is in the ledger";
    entries.remove();
    ofLedger(otherCostsColumn);
    user.take();
    ofVehicle("P/2/14", day("5.1.2014"), 492);
    ofVehicle("P/1/14", day("6.1.2014"), 492);
    ofVehicle("P/1/14", day("5.1.2014"), 50);
    EXPECT_EQ(user.take(), "");
}
