// What was closed or declared isn't changed by accident.

#include "support/booksfixture.h"

using enum EntryKind;

namespace {
struct ClosedPeriodsTest : BooksTest { };
} // namespace

TEST_F(ClosedPeriodsTest, ClosedPeriodsAndDeclarationsAreGuarded)
{
    add(Sale, QDate(2014, 2, 5), 100);
    add(Sale, QDate(2014, 2, 5), 200);
    database().exec(
        R"(INSERT INTO firm."VAT7"("@I","@Data","Rok","Miesiac","Closed") VALUES(1,'2014-02-01',2014,1,1))");
    user.answer(Answer::No);
    EXPECT_THROW(entries.edit(), AbortError);
    EXPECT_EQ(user.take(), "? Deklaracja VAT-7 obejmująca datę 05-02-2014 jest już zamknięta. Kontynuować?");
    entries.remove(); // that declaration isn't asked about
    EXPECT_EQ(user.take(), "");

    const int other = add(Sale, QDate(2014, 3, 5), 100);
    entries.edit();
    entries["Data wpisu"] = QDate(2014, 2, 10);
    user.answer(Answer::No);
    EXPECT_THROW(entries.post(), AbortError) << "its VAT would be missing";
    EXPECT_EQ(user.take(), "? Deklaracja VAT-7 obejmująca datę 10-02-2014 jest już zamknięta. Kontynuować?");
    user.answer(Answer::Yes);
    entries.post();
    user.take();
    entries.Locate("@I", {other});
    for (const char *number : {"FV 2a", "FV 2b"}) { // an entry of March with VAT of February
        user.answer(Answer::Yes);
        entries.edit();
        entries["Nr dowodu"] = number;
        entries["Data wpisu"] = QDate(2014, 3, 7);
        entries["Sposob rozlicz. vat"] = 9;
        entries["Termin rozlicz. vat"] = QDate(2014, 2, 20);
        entries.post();
        EXPECT_EQ(user.take().count("jest już zamknięta"), 1) << "who goes on is asked once";
    }
    entries.first();

    WorkDates dates = session().dates();
    dates.generalClose = QDate(2014, 2, 28);
    session().setDates(dates);
    EXPECT_THROW(entries.edit(), Error);
    EXPECT_THROW(entries.remove(), Error);
}

TEST_F(ClosedPeriodsTest, CostsChangeNoClosedLumpSum)
{
    setFirm("Ksiegowosc", int(Books::LumpSum));
    for (const char *row : {R"(INSERT INTO bin."OWNERS"("@I","Imię","Nazwisko") VALUES(1,'Jan','Żak'))",
                            R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,1,1))",
                            R"(INSERT INTO bin."UDZIAL"("@I","@IPrzych","Od") VALUES(1,1,'2014-01-01'))",
                            R"(INSERT INTO bin."PIT28"("@I","@IOwner","@Data","@PIT28K","Closed")
                               VALUES(1,1,'2014-03-01',0,1))"})
        storeUncounted(row);
    AgreedDeclarations asked;
    asked.askAboutEntry(0, Purchase, {2014, 3, 5});
    EXPECT_EQ(user.take(), "");
    user.answer(Answer::No);
    EXPECT_THROW(asked.askAboutEntry(0, Sale, {2014, 3, 5}), AbortError);
    EXPECT_EQ(user.take(),
              "? Deklaracja PIT28 dla właściciela JAN ŻAK obejmująca datę 05-03-2014 jest już zamknięta. "
              "Kontynuować?");
}

/// The part that it takes off was taken back with the whole cost already.
TEST_F(ClosedPeriodsTest, APurchaseWhoseCostsWereTakenBackIsAskedAbout)
{
    const int bought = add(Purchase, QDate(2014, 1, 8), 1000);
    storeUncounted(R"(INSERT INTO firm."DOWWEW"("@I","Rodzaj","Nr dowodu","Data") VALUES(1,6,'1/2014','2014-02-28'))");
    storeUncounted(R"(INSERT INTO firm."DWPOZ"("@I","@IDW","@IKsiegaPitDebt","Kwota") VALUES(1,1,?1,-1000))", {bought});
    begin(Purchase, QDate(2014, 3, 5));
    entries["@KorektaDoI"] = bought;
    addPosition("Netto", -200);
    entries.post();
    for (const auto &change :
         {std::function([this] { entries.edit(); }), std::function([this] { entries.remove(); })}) {
        user.answer(Answer::No);
        EXPECT_THROW(change(), AbortError);
        EXPECT_TRUE(user.take().contains("Ten wpis jest już ujęty na dowodach"));
    }
}
