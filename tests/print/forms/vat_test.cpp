/*
 * Prints sample VAT-7, VAT-7K, VAT-7D and VAT-12 declarations and checks the text of their pages.
 * Most tests go one way: filled makes a declaration for a code and period, printed runs the page
 * writers that vatPages picks for it, and the text is searched for box numbers or values. The
 * period in the row decides the variant of the form, so the tables of cases lie close to the
 * months in which variants change. Months count from 0. Values are searched with the > and < of
 * the surrounding tags, so that a short number is not found inside a longer one.
 */
#include "base/errors.h"
#include "sample.h"
#include "support/formreading.h"
#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

/// The pages that a declaration is printed on.
std::vector<QString> printed(const Declaration &print)
{
    // The kind is the same for all forms here; which pages are written depends on the declaration
    // passed to vatPages.
    Printout printout(PrintKind::Vat7);
    std::vector<QString> pages;
    for (FormPageWriter *page : vatPages(print)) {
        const QString file = page(printout, 1, print);
        // A page that is too long fails the test but does not stop it, so the remaining pages are
        // still written and read.
        EXPECT_TRUE(fitsOneSheet(file));
        pages.push_back(pageText(file));
    }
    return pages;
}

Declaration filled(int code, int year, int month, std::initializer_list<std::pair<const char *, QVariant>> changes = {})
{
    Row row = sampleVatRow(year, month);
    // The changes go in before samplePrint, which may choose the form from the row: \"@VAT7K\" set
    // later would come too late for that choice.
    row.set(changes);
    return samplePrint(code, row);
}

std::string all(const Declaration &print)
{
    // The pages are joined without a mark between them, so a search in this text cannot tell on
    // which page a value stands.
    std::string text;
    for (const QString &page : printed(print))
        text += page.toStdString();
    return text;
}

} // namespace

/// Every variant, filled and blank: each box stands once and in order, and each page ends with the box of the official
/// form.
TEST(VatForms, NumberTheirBoxesAsTheOfficialForms)
{
    struct Case {
        int code, year, month;
        bool quarterly;
        const char *tag;
        // The highest box number on each page. Numbers run on through the pages: {43, 77, 80}
        // means 1 to 43, 44 to 77 and 78 to 80.
        std::vector<int> lastOfPage;
    };
    // Year 0 asks for a blank form, which must come out in the newest variant listed here.
    // Neighbouring months show the change: for code 219, month 2 of 2013 (March) still gives
    // VAT-7(13) and month 3 (April) gives VAT-7(14). With the quarterly flag the same code gives a
    // VAT-7K.
    const Case cases[] = {
        {219, 2005, 7, false, "VAT-7(8) / 1", {38, 68}},      {219, 2005, 5, true, "VAT-7K(2) / 1", {38, 68}},
        {219, 2005, 8, false, "VAT-7(9) / 1", {41, 73}},      {219, 2008, 8, true, "VAT-7K(3) / 1", {41, 73}},
        {219, 2008, 11, false, "VAT-7(10) / 1", {43, 76}},    {219, 2010, 0, false, "VAT-7(11) / 1", {43, 77, 80}},
        {219, 2012, 11, true, "VAT-7K(6) / 1", {44, 79}},     {219, 2013, 2, false, "VAT-7(13) / 1", {46, 82}},
        {219, 2013, 3, false, "VAT-7(14) / 1", {38, 72}},     {219, 0, 0, false, "VAT-7(14) / 1", {38, 72}},
        {220, 0, 0, false, "VAT-7K(8) / 1", {38, 72}},        {265, 2009, 11, false, "VAT-7D(1) / 1", {43, 72, 83}},
        {265, 2010, 2, false, "VAT-7D(2) / 1", {43, 76, 87}}, {265, 2012, 2, false, "VAT-7D(3) / 1", {43, 75, 86}},
        {265, 2013, 2, false, "VAT-7D(4) / 1", {46, 76, 89}}, {265, 2013, 5, false, "VAT-7D(5) / 1", {38, 79}},
        {265, 0, 0, false, "VAT-7D(5) / 1", {38, 79}},        {258, 2013, 2, false, "VAT-12(1) / 1", {31}},
        {258, 2013, 3, false, "VAT-12(2) / 1", {21}},         {258, 0, 0, false, "VAT-12(2) / 1", {21}}};
    for (const Case &c : cases) {
        const Declaration print =
            c.year ? filled(c.code, c.year, c.month, {{"@VAT7K", c.quarterly}}) : samplePrint(c.code);
        const std::vector<QString> pages = printed(print);
        // Stops the test on a wrong count, because the pages are indexed by the expected ones
        // below.
        ASSERT_EQ(pages.size(), c.lastOfPage.size()) << c.tag;
        EXPECT_THAT(pages[0].toStdString(), HasSubstr(c.tag));
        // Kept outside the loop over pages, so each page goes on where the last one ended. The
        // sorted numbers must equal the whole range, so a missing box fails as well as a doubled
        // one.
        int box = 0;
        for (size_t i = 0; i < pages.size(); ++i) {
            std::vector<int> expected;
            while (box < c.lastOfPage[i])
                expected.push_back(++box);
            std::vector<int> numbers = boxNumbers(pages[i]);
            std::sort(numbers.begin(), numbers.end()); // the signature stands beside later boxes
            EXPECT_THAT(numbers, ElementsAreArray(expected)) << c.tag << ", page " << i + 1;
        }
    }
}

/// Every amount of the row has a value of its own: each must stand on the form that has a box for it.
TEST(VatForms, PrintEveryColumnThatHasABox)
{
    // Code, year and zero-based month; the periods are spread over several variants, since a box
    // may exist on one form and not on another.
    for (auto [code, year, month] : {std::array{219, 2005, 2},
                                     {219, 2007, 2},
                                     {219, 2010, 2},
                                     {219, 2012, 2},
                                     {219, 2013, 5},
                                     {265, 2010, 2},
                                     {265, 2013, 5}}) {
        const Declaration print = filled(code, year, month);
        const std::string text = all(print);
        // The names come from the form itself, so a new box is checked without a change here.
        // Dates, texts and nulls are passed over by type, and the \"Vi_\" amounts by name, because
        // they are printed with grosze.
        for (const QString &box : print.FormVersion().boxes->names())
            if (const RowValue value = print.row[box];
                value.value().metaType() == QMetaType::fromType<Currency>() && !box.startsWith("Vi_")) {
                EXPECT_THAT(text, HasSubstr('>' + value.asString().toStdString() + '<'))
                    << code << ' ' << year << ' ' << box;
            }
    }
}

TEST(VatForms, ChooseTheVariantOfThePeriod)
{
    // Year, zero-based month, then the variant expected of the monthly and of the quarterly form.
    // The two do not change together: for August 2005 (month 7) the monthly form is still 8 while
    // the quarterly one is already 3.
    for (auto [year, month, monthly, quarterly] : {std::array{2004, 11, 8, 2},
                                                   {2005, 7, 8, 3},
                                                   {2005, 5, 8, 2},
                                                   {2005, 8, 9, 3},
                                                   {2008, 8, 9, 3},
                                                   {2008, 11, 10, 4},
                                                   {2010, 0, 11, 5},
                                                   {2013, 2, 13, 7},
                                                   {2013, 3, 14, 8},
                                                   {2014, 0, 14, 8}}) {
        EXPECT_EQ(filled(219, year, month).FormVersion().variant, monthly) << year << '-' << month;
        EXPECT_EQ(filled(219, year, month, {{"@VAT7K", true}}).FormVersion().variant, quarterly)
            << year << '-' << month;
    }
    // A period before the first known variant ends in an Error instead of the nearest form.
    EXPECT_THROW(vatPages(filled(219, 1999, 11)), Error);
}

TEST(VatForms, PrintThePeriodAsMonthOrQuarter)
{
    struct Case {
        int code, year, month;
        bool quarterly;
        const char *period;
    };
    // A month is printed from 1 and with two digits, so month 2 gives 03. The quarters agree with
    // (month + 1) / 3 rounded down: April (3) gives 4 / 3 = 1 and June (5) gives 6 / 3 = 2. VAT-7D
    // prints a quarter even without the flag.
    for (const Case &c : {Case{219, 2013, 2, false, ">03<"},
                          {219, 2013, 2, true, ">1<"},
                          {219, 2004, 3, true, ">1<"},
                          {219, 2004, 5, true, ">2<"},
                          {265, 2012, 11, false, ">4<"},
                          {258, 2012, 11, false, ">12<"}})
        EXPECT_THAT(printed(filled(c.code, c.year, c.month, {{"@VAT7K", c.quarterly}}))[0].toStdString(),
                    HasSubstr(c.period));
}

TEST(VatForms, PrintWholeZlotyAndKeepTextsWhole)
{
    // 1234.56 must come out as 1235, while the \"Vi_\" amount keeps its grosze. Currency needs
    // QVariant::fromValue, as QVariant does not convert from it implicitly.
    const std::string text = all(filled(219, 2005, 2,
                                        {{"Vz_st", QVariant::fromValue(1234.56_zl)},
                                         {"Vi_paliwo", QVariant::fromValue(77.5_zl)},
                                         {"Vs_3", QVariant()}}));
    EXPECT_THAT(text, HasSubstr(">1235<"));
    EXPECT_THAT(text, HasSubstr(">77,50<")) << "the deductions of fuel are the only amounts with grosze";
}

TEST(VatForms, NameAFirmOrItsOwner)
{
    Declaration print = filled(219, 2013, 2);
    EXPECT_THAT(all(print), HasSubstr("&quot;Żaba&quot; &lt;Hurt&gt; &amp; Detal Sp. z o.o., 010203040<"));
    print.taxpayer.naturalPerson = true;
    print.taxpayer.nip = "999-999-99-99"; // the owner's; his firm declares the tax
    EXPECT_THAT(all(print), HasSubstr(">Kowalski Jan, 17-05-1970, 70051712345<"));
    EXPECT_THAT(all(print), HasSubstr(">525-000-12-34<"));
    // Just the row is replaced: the new period moves the print to another variant while the
    // taxpayer stays a person. The < straight after the date shows that no PESEL follows.
    print.row = filled(219, 2014, 2).row;
    EXPECT_THAT(all(print), HasSubstr(">Kowalski Jan, 17-05-1970<")) << "the newest form does not ask for the PESEL";
}

TEST(VatForms, MarkYesNoOrNeither)
{
    const auto marks = [](const QVariant &refund) {
        Printout printout(219);
        // Set before the page is written, because the test looks for the marks as text, \"[x]\".
        printout.noPictures = true;
        const QString page = pageText(
            WriteVAT7_13Page2(printout, 1, filled(219, 2013, 2, {{"Zwrot", refund}, {"Przyspiesz", QVariant()}})));
        // Cuts out the part from the heading of the refund question up to box 73, so that a mark
        // at another question is not counted. The pair tells whether yes and whether no is marked.
        const QString marked = page.section("Wniosek o zwrot podatku", 1).section("73.", 0, 0);
        return std::pair(marked.contains("[x]</B>&nbsp;1. tak"), marked.contains("[x]</B>&nbsp;2. nie"));
    };
    EXPECT_EQ(marks(true), std::pair(true, false));
    EXPECT_EQ(marks(false), std::pair(false, true));
    EXPECT_EQ(marks({}), std::pair(false, false));
}

TEST(VatForms, WarnOfMissingNumbers)
{
    const auto missing = [](int code, int year, bool person) {
        // Month 0 is January, so the year alone tells which variant asks for the number. REGON,
        // PESEL and date of birth are all cleared, and the list must name just those that the form
        // needs for a firm or for a person.
        Declaration print = filled(code, year, 0);
        print.taxpayer.naturalPerson = person;
        print.taxpayer.regon.clear();
        print.taxpayer.pesel.clear();
        print.taxpayer.born = {};
        return missingTaxpayerData(print);
    };
    EXPECT_EQ(missing(219, 2007, false), QStringList()) << "older forms have no REGON";
    EXPECT_EQ(missing(219, 2012, false), QStringList("Nieokreślony REGON firmy."));
    EXPECT_EQ(missing(265, 2009, true), QStringList("Nieokreślony PESEL właściciela."));
    EXPECT_EQ(missing(258, 2012, false), QStringList("Nieokreślony REGON firmy - ŻABA"));
    EXPECT_EQ(missing(258, 2012, true),
              QStringList({"Nieokreślony PESEL właściciela - Jan Kowalski",
                           "Nieokreślona data urodzenia właściciela - Jan Kowalski"}));
    // A blank declaration with the full sample taxpayer has nothing to report.
    EXPECT_EQ(missingTaxpayerData(samplePrint(219)), QStringList());
    // VAT-7D is tried for the 6 years from 2009 and the other three codes for the 10 years from
    // 2005, each for a firm and a person, which makes 72 declarations.
    for (const int code : {219, 220, 258, 265}) // an address may be empty
        for (int year = code == 265 ? 2009 : 2005; year <= 2014; ++year)
            for (const bool person : {false, true}) {
                Declaration print = filled(code, year, 2);
                print.taxpayer.naturalPerson = person;
                print.taxpayer.town.clear();
                print.taxpayer.postCode.clear();
                EXPECT_EQ(missingTaxpayerData(print), QStringList()) << code << ' ' << year;
            }
}
