/*
 * Checks that dictionaries open sorted by name, and that a date outside the working period either
 * moves that period or stops the user.
 */
#include "data/dm.h"

#include "support/open_database.h"
#include "support/scripted_messages.h"

TEST(Dictionaries, AreListedByName)
{
    const OpenDatabase open;
    // Inserted against the order of names, so that the first row shows the sorting.
    database().exec(R"(INSERT INTO bin."BANK"("@I","Nazwa") VALUES(1,'PEKAO'),(2,'BGK'))");
    database().exec(R"(INSERT INTO bin."ZUSY"("@I","NAZWA") VALUES(1,'Łódź'),(2,'Lublin'))");
    for (const auto &[table, first] : {std::pair(&DM().BankT, "BGK"), std::pair(&DM().tblZusy, "Lublin")}) {
        table->open();
        EXPECT_EQ((*table)["Nazwa"].asString(), first);
    }
}

TEST(DateInPeriod, MovesThePeriodWhenTheUserAgrees)
{
    const OpenDatabase open;
    WorkDates march = session().dates();
    march.date = QDate(2026, 3, 20);
    // The number of the month, as the 12 for December below.
    march.periodKind = 3;
    march.year = 2026;
    march.periodBegin = QDate(2026, 3, 1);
    march.periodEnd = QDate(2026, 3, 31);
    session().setDates(march);

    ScriptedMessages user;
    CheckDateInPeriod(false, QDate(2026, 3, 1)); // both ends belong to it
    CheckDateInPeriod(false, QDate(2026, 3, 31));
    user.answer(Answer::No);
    // "No" throws and leaves the period as it was, so the caller's work stops as well.
    EXPECT_THROW(CheckDateInPeriod(false, QDate(2026, 4, 1)), AbortError);
    EXPECT_EQ(user.take(),
              "? Data (01-04-2026) nie należy do wybranego okresu (01-03-2026 - 31-03-2026). Dostosować okres?");
    EXPECT_EQ(WorkingPeriodEnd(), QDate(2026, 3, 31));

    // With `true` the period moves without a question, here into another year, and becomes the
    // whole month of the date.
    CheckDateInPeriod(true, QDate(2025, 12, 5)); // unasked
    EXPECT_EQ(WorkingPeriodBegin(), QDate(2025, 12, 1));
    EXPECT_EQ(WorkingPeriodEnd(), QDate(2025, 12, 31));
    EXPECT_EQ(WorkingPeriodKind(), 12);
    EXPECT_EQ(WorkingYear(), 2025);
}
