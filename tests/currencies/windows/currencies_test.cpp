/*
 * Drives the window of currencies by keys and typed text, as a user does, and then looks at what
 * reached the tables. Each case shows and activates the window first, so that the keys arrive
 * there, and the focus moves from the code of the currency into the grid of its rates. Clock and
 * session stand at 12 March 2024, which makes the proposed dates predictable. Messages are
 * collected, so an unexpected one can be noticed.
 */
#include "base/clock.h"
#include "core/session.h"
#include "currencies/currencies.h"
#include "currencies/windows/currencies.h"
#include "data/dm.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/rows.h"
#include "support/scripted_messages.h"
#include "support/windows.h"

namespace {

struct CurrencyWindow : testing::Test {
    CurrencyWindow()
    {
        database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(1,0))");
        database().exec(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","KURS") VALUES(1,1,1))");
        // The clock is set before the session takes its dates, so that both agree on the day.
        Clock::set(QDateTime(day("12.3.2024"), QTime(12, 0)));
        session().setDates(WorkDates::atStart());
    }
    ~CurrencyWindow() override { Clock::set({}); }

    OpenDatabase db;
    ScriptedMessages user;
};

} // namespace

TEST_F(CurrencyWindow, ACurrencyIsTypedWithItsRates)
{
    TfrmWaluty window;
    window.ShowWindow();
    showAndActivate(window);
    press(Qt::Key_Insert);
    type("HUF");
    press(Qt::Key_Return);
    press(Qt::Key_Insert); // in the grid of rates
    picture(window, "currency-new");
    press(Qt::Key_Return); // today
    // Typed per 100 forints, which is why the rate below is compared with a unit of 100.
    type("1,0945");
    press(Qt::Key_PageDown, Qt::AltModifier); // confirms both
    picture(window, "currencies");
    EXPECT_EQ(user.take(), "");
    const int forint = dataModule<TdtmWaluty>().FindByCode("HUF");
    EXPECT_EQ(dataModule<TdtmWaluty>().RateAtDate(forint, day("12.3.2024")).rate, (ExchangeRate{1.0945_zl, 100}));
    press(Qt::Key_F6);
    picture(window, "currency");
    user.answer(Answer::Yes); // nothing was changed
    press(Qt::Key_Escape);
    window.close();
}

TEST_F(CurrencyWindow, ARateThatIsOnlyProposedIsNotStored)
{
    TfrmWaluty window;
    window.ShowWindow();
    showAndActivate(window);
    press(Qt::Key_Insert);
    type("HUF");
    press(Qt::Key_Return);
    type("12-03-2024"); // the first letter begins the first rate
    press(Qt::Key_Return);
    type("1,0945");
    press(Qt::Key_Return);
    // Leaving the last column begins another row, which proposes the day after the rate just
    // typed.
    press(Qt::Key_Return); // behind the last column
    EXPECT_EQ(dataModule<TdtmWaluty>().tblWalutyPoz["DATA"].asDate(), day("13.3.2024"));
    // Stores the currency with the typed rate, while the row that holds nothing but a proposal is
    // dropped.
    press(Qt::Key_PageDown);
    // The złoty's rate has no date, so the one typed here is the only one counted.
    EXPECT_EQ(database().value(R"(SELECT count(*) FROM bin."WALPOZ" WHERE "DATA" IS NOT NULL)"), 1);
    EXPECT_FALSE(dataModule<TdtmWaluty>().tblWaluty.isEditing());
    window.close();
}

TEST_F(CurrencyWindow, TheFirstRateIsTypedWhereTheCurrencyIsLookedAt)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,348))");
    TfrmWaluty window;
    window.ShowWindow();
    showAndActivate(window);
    QzTable &currencies = dataModule<TdtmWaluty>().tblWaluty, &rates = dataModule<TdtmWaluty>().tblWalutyPoz;
    ASSERT_TRUE(currencies.Locate("@I", {2}));
    press(Qt::Key_Return);
    press(Qt::Key_Return); // from the code into the rates
    // MayEdit of the currencies decides for their rates, too. When it is false the letters are
    // swallowed without a message; when it is true the first one begins a row.
    for (const bool may : {false, true}) {
        currencies.MayEdit = may;
        type("12-03-2024");
        EXPECT_EQ(rates.isEditing(), may);
    }
    EXPECT_EQ(user.take(), "") << "nobody is told at each letter that he may not";
    rates.cancel();
    currencies.cancel();
    window.close();
}

TEST_F(CurrencyWindow, RatesTypedInAnyOrderStandBesideEachOther)
{
    TfrmWaluty window;
    window.ShowWindow();
    showAndActivate(window);
    press(Qt::Key_Insert);
    type("HUF");
    press(Qt::Key_Return);
    press(Qt::Key_Insert);
    // Each group is a date, a rate and an empty entry whose Return leads on to the next row. The
    // typed date replaces the proposed one, so the days may go back from the 7th to the 2nd.
    for (const char *typed : {"07-03-2024", "1,32", "", "02-03-2024", "1,34", "", "03-03-2024", "1,33", ""}) {
        type(typed);
        press(Qt::Key_Return);
    }
    press(Qt::Key_PageDown, Qt::AltModifier);
    const int forint = dataModule<TdtmWaluty>().FindByCode("HUF");
    // Each day must find its own rate, whatever the order of typing.
    for (const auto &[of, rate] : {std::pair{"2.3.2024", 1.34_zl}, {"3.3.2024", 1.33_zl}, {"7.3.2024", 1.32_zl}})
        EXPECT_EQ(dataModule<TdtmWaluty>().RateAtDate(forint, day(of)).rate, (ExchangeRate{rate, 100})) << of;
    window.close();
}
