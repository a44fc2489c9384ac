/*
 * Checks that moving the closing dates of books and payments forward needs the right "Zamykanie"
 * and moving them back the right "Otwieranie". It is one long story: each step starts from the
 * dates the last one left, so steps can't be reordered freely. The rights come from a list that
 * the test changes between calls.
 */
#include "base/formats.h"
#include "core/program.h"
#include "data/closingdates.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(ClosingDates, ClosingAndOpeningAreRightsOfTheirOwn)
{
    const OpenDatabase db;
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa") VALUES(1,'A'),(2,'B'))");
    QStringList rights;
    program().hasRight = [&](const QString &right) { return rights.contains(right); };
    const QDate march(2026, 3, 31), april(2026, 4, 30);
    // Books and payments of the first firm, then the books of the second. "//" means that none is
    // closed, and an empty end shows that the second firm was left alone.
    const auto stored = [] {
        const auto row = database().select(R"(SELECT "CloseDate","CloseDateP" FROM bin."FIRM" ORDER BY "@I")");
        return row[0][0].toString() + '/' + row[0][1].toString() + '/' + row[1][0].toString();
    };

    EXPECT_THAT([&] { changeClosingDates(march, {}); }, ThrowsMessage<Error>(HasSubstr("do zamykania")));
    rights = {"Zamykanie"};
    ScriptedMessages user{Answer::No, Answer::Yes};
    // Answered "No", so nothing may be stored.
    EXPECT_THROW(changeClosingDates(march, april), AbortError);
    EXPECT_EQ(stored(), "//");
    changeClosingDates(march, april);
    EXPECT_EQ(stored(), "2026-04-30/2026-04-30/") << "the books are closed as far as the payments";
    EXPECT_EQ(GeneralCloseDate(), april);
    // The books would close further but the payments would open, and that needs the other right.
    // The whole change is refused.
    EXPECT_THAT([&] { changeClosingDates(april.addDays(1), march); }, ThrowsMessage<Error>(HasSubstr("do otwierania")));
    EXPECT_THROW(changeClosingDates({}, {}), Error);
    EXPECT_EQ(stored(), "2026-04-30/2026-04-30/") << "neither date changes when one is refused";
    rights = {"Otwieranie"};
    user.take();
    // With no date for the books they still stay closed as far as the payments, and the user is
    // told so. April comes first, since March then opens a further month.
    for (const auto &[payments, closed] :
         {std::pair{april, "2026-04-30/2026-04-30/"}, {march, "2026-03-31/2026-03-31/"}}) {
        changeClosingDates({}, payments);
        EXPECT_EQ(stored(), closed);
        EXPECT_THAT(user.take().toStdString(),
                    HasSubstr(("Księga pozostaje zamknięta do " + formatDate(payments)).toStdString()));
    }
    changeClosingDates({}, {});
    EXPECT_EQ(stored(), "//");

    // The chief closes April on another computer: who may only close can't open it by setting another date.
    database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"='2026-04-30')");
    rights = {"Zamykanie"};
    EXPECT_THAT([&] { changeClosingDates(march, march); }, ThrowsMessage<Error>(HasSubstr("do otwierania")));
    EXPECT_EQ(GeneralCloseDate(), april);
    // The function refers to the local `rights`, so it must not outlive this test.
    program().hasRight = {};
}
