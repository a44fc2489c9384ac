/*
 * Prints the page of the lump-sum tax due for a period and checks its wording and amounts.
 * quarter() gives a declaration together with the row of the period before; the tests change a
 * flag or the earlier year and print again. Amounts that run on through the year are shown less
 * those of the earlier row, provided that it belongs to the same year.
 */
#include "print/forms/pit/lumpsumdue.h"
#include "sample.h"
#include "support/formreading.h"
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

// Returns the page's markup, so amounts can be sought between angle brackets: ">50,00<" does not
// match a longer number that ends in 50,00.
std::string printed(const Declaration &print)
{
    Printout printout(PrintKind::LumpSumDue);
    const QString file = WriteRyczaltTaxDuePage(printout, 1, print);
    EXPECT_TRUE(fitsOneSheet(file));
    return pageText(file).toStdString();
}

Declaration quarter()
{
    // Month 5 counted from 0 is June; "@PIT28K" makes it the second quarter.
    Declaration print = {.row = {{"Rok", 2007}, {"Miesiac", 5}, {"@PIT28K", true}, {"UdzialMiesiecznie", true}},
                         .taxpayer = sampleTaxpayer()};
    for (const auto &[column, amount] :
         std::initializer_list<std::pair<const char *, Currency>>{{"D_p1", 1234567.89_zl},
                                                                  {"R_razem", 1234567.89_zl},
                                                                  {"Przychody_zagr", 700},
                                                                  {"Podatek_zagr", 50},
                                                                  {"L_zdrowotne", 30},
                                                                  {"L_zdrowotne_art27", 7},
                                                                  {"L_odlicz", 5.5_zl},
                                                                  {"O1_spoleczne", 41},
                                                                  {"O0_spoleczne", 42},
                                                                  {"T_do_zaplaty", 99}})
        print.row.set(column, amount);
    print.rowBefore = {{"Rok", 2007}};
    print.rowBefore.set("Przychody_zagr", 300_zl);
    return print;
}

} // namespace

TEST(LumpSumDue, TellsWhatIsNewSinceThePeriodBefore)
{
    Declaration print = quarter();
    const std::string page = printed(print);
    // The foreign revenue is 700 - 300 = 400 and its tax 50, as the row before has none. 35.50
    // equals 30 + 5.50 of the health contributions.
    for (const char *text : {"II KWARTAŁ 2007", "Przychody za kwartał", "RYCZAŁT ZA KWARTAŁ", "w tym kwartale",
                             ">400,00<", ">50,00<", ">35,50<", ">42,00<", "NADPŁATA"})
        EXPECT_THAT(page, HasSubstr(text));
    EXPECT_THAT(page, Not(HasSubstr("MIESI")));
    print.row.set("@PIT28K", false);
    EXPECT_THAT(printed(print), HasSubstr("CZERWIEC 2007"));
    // An earlier row of 2006 is not subtracted, so the 400 disappears.
    print.rowBefore.set("Rok", 2006); // another year's amounts
    EXPECT_THAT(printed(print), Not(HasSubstr(">400,00<")));
}

TEST(LumpSumDue, LeavesOutTheYearWhereAPeriodIsTaxedByItself)
{
    Declaration print = quarter();
    // With each period taxed by itself the page takes 41 from O1_spoleczne, where the running year
    // showed the 42 of O0_spoleczne. The lines that only make sense over a year, overpayment and
    // foreign revenue, are left out.
    print.row.set("RyczaltMiesiecznie", true);
    const std::string page = printed(print);
    EXPECT_THAT(page, HasSubstr(">41,00<"));
    EXPECT_THAT(page, HasSubstr("KWOTA DO ZAPŁATY"));
    EXPECT_THAT(page, Not(HasSubstr("NADPŁATA")));
    EXPECT_THAT(page, Not(HasSubstr("Przychody zagraniczne")));
}
