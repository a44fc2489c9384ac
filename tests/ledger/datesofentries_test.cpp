// The days of an entry follow each other until one is typed.

#include "support/booksfixture.h"

using enum EntryKind;

namespace {
struct DatesOfEntries : BooksTest { };
} // namespace

/// No month would show it, and nobody could mend or delete it.
TEST_F(DatesOfEntries, AnEntryHasItsDate)
{
    add(Sale, QDate(2014, 3, 5), 100);
    entries.edit();
    entries["Data wpisu"].clear();
    EXPECT_THROW(entries.post(), Error);
    entries.cancel();
    EXPECT_EQ(stored(R"(SELECT "Data wpisu" FROM firm."KSIEGA")"), "2014-03-05");
}

TEST_F(DatesOfEntries, EverythingFollowsTheDatesAsTheyAreTyped)
{
    add(Sale, QDate(2014, 3, 5), 100);
    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 4, 1);
    EXPECT_EQ(entries["Data sprzedazy"].asDate(), QDate(2014, 4, 1));
    EXPECT_EQ(entries["Termin"].asDate(), QDate(2014, 4, 15));
    EXPECT_EQ(instalments(), "0 123 2014-04-15");

    ledger.BuildEntryVatRows(); // the user looks at the VAT
    EXPECT_EQ(vatRows(), "1 100 23 2014-04-01");
    entries.cancel();
    EXPECT_EQ(vatRows(), "1 100 23 2014-03-05");
    EXPECT_EQ(instalments(), "0 123 2014-03-19");

    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 4, 1);
    entries.post();
    EXPECT_EQ(vatRows(), "1 100 23 2014-04-01");
    EXPECT_EQ(instalments(), "0 123 2014-04-15");
    EXPECT_EQ(entries["Okres Vat"].asString(), "01-04-2014");
}

TEST_F(DatesOfEntries, ADateThatIsTypedBackCostsNoInstalmentItsDay)
{
    add(Sale, QDate(2014, 3, 5), 100);
    QzTable &payment = dataModule<TdtmPlatnosc>().tblPlatnosc;
    payment.edit();
    payment["ToPay"] = 50;
    payment["Termin"] = QDate(2014, 5, 5);
    payment.post();
    for (const int month : {4, 3})
        entries["Data wystawienia"] = QDate(2014, month, 5);
    entries.post();
    EXPECT_EQ(instalments(), "0 50 2014-05-05\n0 73 2014-03-19");

    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 3, 7);
    entries.post();
    EXPECT_EQ(instalments(), "0 50 2014-05-05\n0 73 2014-03-21") << "only the usual day moves with the document's";
    entries.edit();
    entries["Termin"] = QDate(2014, 4, 1);
    entries.post();
    EXPECT_EQ(instalments(), "0 50 2014-04-01\n0 73 2014-04-01") << "a due date that is typed holds for all";
}

/// It has no due date to be typed, and begins with the day of the one before it.
TEST_F(DatesOfEntries, AnInternalDocumentIsDueOnItsOwnDay)
{
    add(InternalDocument, QDate(2014, 3, 5), 100);
    add(InternalDocument, QDate(2014, 3, 12), 100);
    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 3, 10);
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Termin" FROM firm."KSIEGA" ORDER BY "@I")"), "2014-03-05\n2014-03-10");
}

TEST_F(DatesOfEntries, TheFirstEntryOfAnotherFirmHasTheCurrentDate)
{
    add(Purchase, WorkingDate().addDays(-1), 100);
    EXPECT_EQ(ledger.DefaultEntryDate(), WorkingDate().addDays(-1));
    DataModules::firmChanged();
    EXPECT_EQ(ledger.DefaultEntryDate(), WorkingDate());
}

TEST_F(DatesOfEntries, ADayOfWorkThatWasSetSinceIsProposed)
{
    add(Purchase, WorkingDate().addDays(-1), 100);
    WorkDates dates = session().dates();
    dates.date = dates.date.addDays(2);
    session().setDates(dates);
    EXPECT_EQ(ledger.DefaultEntryDate(), dates.date);
}

TEST_F(DatesOfEntries, AfterAClosedMonthTheFirstOpenDayIsProposed)
{
    WorkDates dates = session().dates();
    dates.date = {2014, 2, 28};
    dates.generalClose = {2014, 2, 28};
    session().setDates(dates);
    EXPECT_EQ(ledger.DefaultEntryDate(), QDate(2014, 3, 1));
}

TEST_F(DatesOfEntries, ACorrectedDayOfEntryLeavesTheDocumentItsOwnDays)
{
    add(Purchase, QDate(2014, 3, 20), 100);
    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 2, 26);
    entries["Data sprzedazy"] = QDate(2014, 2, 25);
    entries["Termin"] = QDate(2014, 3, 31);
    entries.post();
    entries.edit();
    for (const int day : {18, 19})
        entries["Data wpisu"] = QDate(2014, 3, day);
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Data wpisu","Data otrzymania","Data otrzym./sprzed.","Data wystawienia",
                               "Data sprzedazy","Termin" FROM firm."KSIEGA")"),
              "2014-03-19 2014-03-19 2014-03-19 2014-02-26 2014-02-25 2014-03-31");
}
