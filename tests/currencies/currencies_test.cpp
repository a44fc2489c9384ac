/*
 * Checks how exchange rates are chosen for a day, reckoned, proposed and guarded. The fixture
 * fills the currencies and their rates by SQL and then opens the tables of TdtmWaluty. Some cases
 * ask RateAtDate(), which returns the rate with the number of its row; others edit `rates`, whose
 * new rows belong to the currency on which Locate() left `currencies`. Warnings and questions go
 * to ScriptedMessages instead of a window.
 */
#include "currencies/currencies.h"
#include "currencies/currencylist.h"
#include "data/dm.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"

namespace {

/// 1 is the zł, 2 the euro with rates of Thursday, Friday and Tuesday, 3 the forint, which has none.
struct Currencies : testing::Test {
    // The rows are there before the tables open, and coming by SQL they pass none of the checks
    // that post() makes.
    Currencies()
    {
        for (const char *row : {R"("WALUTY"("@I","NAZWA_NUM") VALUES(1,0),(2,144),(3,152))",
                                R"("WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(1,1,NULL,1),
                                   (2,2,'2024-03-07',4.3142),(3,2,'2024-03-08',4.3109),(4,2,'2024-03-12',4.2853))"})
            database().exec("INSERT INTO bin." + QString(row));
        module.tblWaluty.EnsureOpen();
        module.tblWalutyPoz.EnsureOpen();
    }
    // Adds to the currency that `currencies` stands on, so Locate() has to come first.
    void addRate(const QVariant &date, double rate)
    {
        rates.append();
        rates["DATA"].setValue(date);
        rates["KURS"] = rate;
        rates.post();
    }

    // Declared first, so the database is open before the data module is asked for and closes after
    // the other members are gone.
    OpenDatabase db;
    ScriptedMessages user;
    TdtmWaluty &module = dataModule<TdtmWaluty>();
    QzTable &currencies = module.tblWaluty;
    QzTable &rates = module.tblWalutyPoz;
};

} // namespace

TEST_F(Currencies, ARateHoldsUntilTheNextWorkingDay)
{
    // Friday's rate serves Sunday without a word, as no working day lies between. Monday is a
    // working day without a rate of its own, so Friday's is taken with a warning. Before the first
    // rate the nearest later one is taken, also with a warning.
    for (const auto &[asked, row, warning] :
         {std::tuple{"7.3.2024", 2, ""},
          {"8.3.2024", 3, ""},
          {"10.3.2024", 3, ""}, // a Sunday
          {"11.3.2024", 3, "11-03-2024. Zostanie przyjęty kurs na dzień 08-03-2024."},
          {"1.3.2024", 2, "01-03-2024. Zostanie przyjęty kurs na dzień 07-03-2024."}}) {
        EXPECT_EQ(module.RateAtDate(2, day(asked), {.prefix = "Vat"}).row, row) << asked;
        EXPECT_EQ(user.take(), *warning ? "W Nie można określić kursu Vat EUR na dzień " + QString(warning) : "")
            << asked;
    }
    EXPECT_EQ(module.RateAtDate(2, day("11.3.2024"), {.quiet = true}).rate, (ExchangeRate{4.3109_zl, 1}));
}

TEST_F(Currencies, AMissingRateIsToldAndNeverOne)
{
    const DayRate none = module.RateAtDate(3, day("7.3.2024"));
    EXPECT_FALSE(none.rate.isKnown());
    // Without a rate the row is -1 and the rate unknown, so a caller has to ask isKnown() before
    // reckoning.
    EXPECT_EQ(none.row, -1);
    EXPECT_EQ(user.take(), "W Waluta HUF ma nieokreślone kursy. Wpisz kurs ręcznie.");
    // The złoty is worth one on any day: its single rate has no date.
    EXPECT_EQ(module.RateAtDate(1, day("7.3.2024")).rate, (ExchangeRate{1, 1}));
    EXPECT_EQ(module.RateAtDate(1, day("7.3.2024")).row, 1);
    EXPECT_THROW(module.RateAtDate(9, day("7.3.2024")), Error);
}

TEST_F(Currencies, AreReckonedInTheUnitOfTheirQuotation)
{
    currencies.Locate("@I", {3});
    addRate(day("7.3.2024"), 1.0923);
    // The forint is quoted per 100: 5000 / 100 * 1.0923 = 54.615, rounded to 54.62.
    EXPECT_EQ(module.RateAtDate(3, day("7.3.2024")).rate.toPln(5000), 54.62_zl);
    for (const auto &[code, unit] :
         {std::pair{"EUR", 1}, {"NPR", 1}, {"PLN", 1}, {"VND", 10000}, {"TRY", 1}, {"SSP", 100}})
        EXPECT_EQ(CurrencyUnit(currencyPlace(code)), unit) << code;
    EXPECT_EQ(currencyCountry(currencyPlace("BGN")), "Bułgaria");
    EXPECT_EQ(currencyCountry(noCurrency), "?");
    EXPECT_EQ(currencyCountry(currencyPlace("ZWL")), "Zimbabwe");
}

TEST_F(Currencies, TheDayOfTheRateIsBeforeIssueOrAnEarlierSale)
{
    // In 2014 the day before the sale counts when the sale came before the issue; a later sale or
    // none leaves the day before the issue. In 2013 an earlier sale changes nothing, so 15 January
    // gives the 14th.
    for (const auto &[issued, sold, asked] : {std::tuple{"15.1.2014", "10.1.2014", "9.1.2014"},
                                              {"15.1.2014", "20.1.2014", "14.1.2014"},
                                              {"15.1.2013", "10.1.2013", "14.1.2013"},
                                              {"15.1.2014", "", "14.1.2014"}})
        EXPECT_EQ(rateDay(day(issued), day(sold)), day(asked)) << issued << ' ' << sold;
}

TEST_F(Currencies, RatesAreProposedAndChecked)
{
    currencies.Locate("@I", {2});
    rates.append();
    // The proposal is the day after the last rate, 12 March, with that rate repeated.
    EXPECT_EQ(rates["DATA"].asDate(), day("13.3.2024"));
    EXPECT_EQ(rates["KURS"].asCurrency(), 4.2853_zl);
    // Slips of typing: two digits swapped, a wrong first digit, a shifted decimal point. Each is
    // held against the rate nearest in time, which for 1 March is a later one.
    for (const auto &[date, far, nearest] : {std::tuple{"13.3.2024", 4.8253_zl, "4,2853 z dnia 12-03-2024"},
                                             {"1.3.2024", 3.4142_zl, "4,3142 z dnia 07-03-2024"},
                                             {"1.9.2024", 42.853_zl, "4,2853 z dnia 12-03-2024"}}) {
        rates["DATA"] = day(date);
        rates["KURS"] = far;
        // "No" stops post() and leaves the row in editing, so the next round changes the same row.
        user.answer(Answer::No);
        EXPECT_THROW(rates.post(), AbortError);
        EXPECT_TRUE(user.take().contains("bardzo różni się od kursu " + QString(nearest) + ". Czy jest")) << date;
    }
    // A likely rate again, so that the date alone is the reason for the refusals that follow.
    rates["KURS"] = 4.2853_zl;
    rates["DATA"] = day("12.3.2024");
    EXPECT_THROW(rates.post(), Error); // there is one
    rates["DATA"].clear();
    EXPECT_THROW(rates.post(), Error);
    rates.cancel();
    currencies.cancel();

    currencies.Locate("@I", {3});
    rates.append();
    // The forint has no earlier rate to repeat, so the field starts empty and the row can't be
    // stored like that.
    EXPECT_TRUE(rates["KURS"].isNull());
    EXPECT_THROW(rates.post(), Error);
}

TEST_F(Currencies, TheRateThatADocumentLacksIsProposedFirst)
{
    // The euro has no rate for that day, and the module remembers it: the next new row proposes
    // Friday, 9 February, the working day before.
    module.RateAtDate(2, day("10.2.2024")); // a Saturday
    currencies.Locate("@I", {2});
    rates.append();
    EXPECT_EQ(rates["DATA"].asDate(), day("9.2.2024"));
    rates.post();
    rates.append();
    EXPECT_EQ(rates["DATA"].asDate(), day("13.3.2024")) << "it has one now";
    rates.cancel();
    currencies.post();

    // For a currency without rates, and with no document waiting for one, the date of the session
    // is proposed.
    WorkDates dates;
    dates.date = day("20.3.2014");
    session().setDates(dates);
    currencies.Locate("@I", {3});
    rates.append();
    EXPECT_EQ(rates["DATA"].asDate(), day("20.3.2014"));
    rates.cancel();
}

TEST_F(Currencies, ARateInUseStays)
{
    // With 3 in this column the rate can be neither changed nor removed.
    database().exec(R"(UPDATE bin."WALPOZ" SET "@UC"=3 WHERE "@I"=2)");
    currencies.Locate("@I", {2});
    rates.Locate("@I", {2});
    rates.edit();
    // Refused at the assignment already, not at post(), and the field keeps its value.
    EXPECT_THROW(rates["KURS"] = 4.5, Error);
    EXPECT_EQ(rates["KURS"].asCurrency(), 4.3142_zl);
    rates.cancel();
    EXPECT_THROW(rates.remove(), Error);
}
