/*
 * Writes the page that forecasts the owners' income tax for two ways of taxing it and searches its
 * markup for the amounts, with the cheaper one in bold.
 */
#include "print/forms/pit/forecast.h"

#include "support/formreading.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

TEST(PitForecastPage, MarksTheCheaperWay)
{
    const TaxScale scale = {.procent1 = 18};
    const ForecastYears years = {.base = 2012, .forecast = 2014, .forecastScale = scale, .growth = -2.5_zl};
    Printout printout(266);
    const QString file = WriteOwnersPitForecastPage(
        printout, 0,
        {{.name = "Kowalski & Syn", .base = 12000, .last = 60000, .months = 6}, {.name = "Nowak", .last = -100}},
        years);
    EXPECT_TRUE(fitsOneSheet(file));
    // 60000 in 6 months makes 120000 in a year, starred as an estimate. Less 2.5% that is 117000,
    // of which 18% is 21060, in bold, and 19% is 22230. A loss, -100, is shown as it is.
    const std::string text = pageText(file).toStdString();
    for (const char *part : {"Kowalski &amp; Syn", "zmniejszenia dochodu o <B>2,5%", "120&nbsp;000,00<SUP>*</SUP>",
                             "<B>21&nbsp;060,00</B>", ">22&nbsp;230,00<", "<B>180,00</B>", ">-100,00<",
                             "w grudniu 2013. Przyjęto dochód przybliżony wg metody proporcjonalnej."})
        EXPECT_THAT(text, HasSubstr(part));
}
