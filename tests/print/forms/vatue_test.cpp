/*
 * Prints VAT-UE and VAT-UEK with their attachments, VAT-ZD and the request forms, then reads the
 * boxes back from the files. euPrint adds EU data to a sample VAT row, printed runs
 * PrintDeclaration and checks the page size, and valuesOf lists the filled boxes in page order.
 * Problems in the data do not always stop the printing: many are reported as messages, which
 * ScriptedMessages collects and take() returns as lines beginning with E or W. It is therefore
 * created before anything is printed.
 */
#include "print/forms/declarations.h"

#include "base/errors.h"
#include "print/forms/vat/vatue.h"
#include "sample.h"
#include "support/formreading.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

/// Contractors of a kind, the first with 1 zł, each with one more.
QList<EuSummary> summaries(EuTransaction kind, int count)
{
    QList<EuSummary> rows;
    // Number and amount both follow the position: the third contractor is \"DE 1003\" with 3 zł. A
    // test can thus tell from a printed line where the list was split between pages.
    for (int i = 1; i <= count; ++i)
        rows << EuSummary{kind, {17, QString("DE %1").arg(1000 + i)}, Currency(i)};
    return rows;
}

Declaration euPrint(int year, int month, const EuInformation &eu = {})
{
    Row row = sampleVatRow(year, month);
    row.set({{"REF_ID_UE", "f81d4fae7dec11d0a76500a0c91e6bf6"}, {"REF_ID_UEK", "f81d4fae7dec11d0a76500a0c91e6bf6"}});
    // The form name comes from the VAT-7 choice in samplePrint; the kind handed to printed decides
    // which document is printed. The year and zero-based month of the row give the period.
    Declaration print = samplePrint(PrintKind::VatUE, row);
    print.eu = eu;
    return print;
}

Printout printed(int kind, const Declaration &print)
{
    Printout printout(kind);
    // Has to be set before PrintDeclaration writes the pages, so that marks can be read as text:
    // valuesOf knows an empty one as \"[  ]\".
    printout.noPictures = true;
    PrintDeclaration(printout, print);
    // Landscape pages are left out of the size check; a page that does not state its direction
    // counts as upright.
    for (const PrintoutDocument &document : printout.documents())
        for (const PrintoutPage &page : document.pages)
            EXPECT_TRUE(page.landscape.value_or(false) || fitsOneSheet(page.file)) << page.title.toStdString();
    return printout;
}

/// What stands in the boxes of a page, without empty ones.
QStringList valuesOf(const QString &file)
{
    // The shortest match ends each value at its own closing DIV. A dot does not match a line
    // break, so a value has to stand on one line of the file to be found.
    static const QRegularExpression value("class=\"Wartosc[LT]\"[^>]*>(.*?)</DIV>");
    QStringList values;
    // Tags and entities are resolved first, so \"&lt;\" is compared as \"<\". Empty boxes are
    // dropped, which means that an index in the list depends on what was filled in and is no fixed
    // box.
    for (auto it = value.globalMatch(pageText(file)); it.hasNext();)
        if (const QString text = plainText(it.next().captured(1)).trimmed(); !text.isEmpty() && text != "[  ]")
            values << text;
    return values;
}

} // namespace

TEST(VatUeForms, NumberTheirBoxesAsTheOfficialForms)
{
    ScriptedMessages user;
    struct Case {
        int kind, year, month;
        const char *title;
        // The highest number on each page, running on through the pages. In {9, 9} the second page
        // brings no new number and must show none.
        std::vector<int> lastOfPage;
    };
    // Kind, year and zero-based month; year 0 prints a Declaration with nothing set. For the dated
    // cases the variant follows the month: June 2013 (5) gives VAT-UE(2) and September (8) gives
    // VAT-UE(3).
    for (const Case &c : {Case{228, 2009, 11, "VAT-UE(1) / 1", {18, 28}},
                          {228, 2013, 5, "VAT-UE(2) / 1", {19, 30}},
                          {228, 2013, 8, "VAT-UE(3) / 1", {9, 20}},
                          {228, 0, 0, "VAT-UE(3) / 1", {9, 20}},
                          {229, 0, 0, "VAT-UE/A(3) / 1", {9, 9}},
                          {268, 0, 0, "VAT-UE/C(2) / 1", {9, 9}},
                          {256, 2009, 11, "VAT-UEK(1) 1/2", {19, 27}},
                          {256, 2013, 5, "VAT-UEK(2) 1/2", {20, 28}},
                          {256, 2013, 8, "VAT-UEK(3) 1/2", {10, 18}},
                          {256, 0, 0, "VAT-UEK(3) 1/2", {10, 18}},
                          {272, 2013, 5, "VAT-ZT(5) 1/1", {11}},
                          {273, 2013, 5, "VAT-ZZ(5) 1/1", {10}},
                          {274, 2013, 5, "NAD-ZP(2) 1/1", {9}},
                          {262, 2013, 5, "ORD-ZU", {13}},
                          {281, 0, 0, "VAT-ZD(1) / 1", {9, 11}}}) {
        const Printout printout = printed(c.kind, c.year ? euPrint(c.year, c.month) : Declaration());
        const auto &pages = printout.documents()[0].pages;
        // The pages are indexed below, so a wrong count has to end the test here.
        ASSERT_EQ(pages.size(), c.lastOfPage.size()) << c.title;
        EXPECT_EQ(pages[0].title, c.title);
        int box = 0;
        for (size_t i = 0; i < pages.size(); ++i) {
            std::vector<int> expected;
            // Numbers 8 and 9 are counted but not expected for kind 272: its last box 11 gives 1
            // to 7, 10 and 11.
            while (box < c.lastOfPage[i])
                if ((++box != 8 && box != 9) || c.kind != 272) // VAT-ZT goes on with 10
                    expected.push_back(box);
            std::vector<int> numbers = boxNumbers(pageText(pages[i].file));
            std::sort(numbers.begin(), numbers.end()); // the signature stands beside later boxes
            EXPECT_THAT(numbers, ElementsAreArray(expected)) << c.title << ", page " << i + 1;
        }
    }
}

/// Who finds no room on the form goes on in as many attachments as are told there.
TEST(VatUeForms, ContinueOnAttachments)
{
    ScriptedMessages user;
    // The first member of the EU data is the month, left empty here for a whole quarter. Of 60
    // deliveries the form takes 6 and the first attachment 53, so one is left for the second. Of
    // the 6 services five fit on the form and one goes to VAT-UE/C.
    const Declaration print = euPrint(2013, 5,
                                      {{},
                                       summaries(EuTransaction::Delivery, 60) + summaries(EuTransaction::Acquisition, 6)
                                           + summaries(EuTransaction::Service, 6)});
    const Printout printout = printed(228, print);
    QStringList entries;
    for (const PrintoutDocument &document : printout.documents())
        entries << document.entry();
    // The attachments of each kind are numbered from 1, while the numbers in brackets run through
    // the whole printout.
    EXPECT_EQ(entries.join(", "),
              "[0001] VAT-UE, [0002] załącznik 1 VAT-UE/A, [0003] załącznik 2 VAT-UE/A, [0004] załącznik 1 VAT-UE/C");

    const QStringList form = valuesOf(printout.documents()[0].pages[1].file);
    EXPECT_EQ(form.mid(0, 3).join(' '), "DE 1003 3,00") << "the third acquisition opens the second page";
    // After the fifth service come the counts of attachments: 2 for deliveries, 0 for acquisitions
    // and 1 for services.
    EXPECT_TRUE(form.join(' ').contains("DE 1005 5,00 2 0 1 Jan")) << form.join(' ').toStdString();
    const QStringList second = valuesOf(printout.documents()[2].pages[0].file);
    // What comes before the first \"DE\" is the heading of the attachment, where its own number
    // must stand.
    EXPECT_EQ(second.mid(second.indexOf("DE")).join(' '), "DE 1060 60,00") << "six on the form, 53 on the first one";
    EXPECT_TRUE(second.mid(0, second.indexOf("DE")).contains("2")) << "its number";

    // The counts lie at the limits of each variant. In December 2009 the form holds 12, so the
    // 13th needs an attachment, and 12 + 53 = 65 makes 66 the first count that needs two. In June
    // 2013 6 + 53 = 59 still needs one. In September 2013 12 + 59 = 71 needs one and 72 two.
    for (auto [year, month, count, attachments] : {std::array{2009, 11, 12, 0},
                                                   {2009, 11, 13, 1},
                                                   {2009, 11, 66, 2},
                                                   {2013, 5, 59, 1},
                                                   {2013, 8, 12, 0},
                                                   {2013, 8, 71, 1},
                                                   {2013, 8, 72, 2}})
        EXPECT_EQ(vatUeAttachments(euPrint(year, month, {{}, summaries(EuTransaction::Delivery, count)}),
                                   EuTransaction::Delivery),
                  attachments)
            << year << ' ' << count;
}

TEST(VatUeForms, TellContractorsWithoutACountry)
{
    ScriptedMessages user;
    // The country is optional: none at all and the unknown 100 both print \"BRAK!!!\", while 0
    // stands for Poland and prints \"PL\". All three bring a message, yet their lines are still
    // printed.
    const auto row = [](std::optional<int> country, const char *nip, Currency net) {
        return EuSummary{EuTransaction::Delivery, {country, nip}, net};
    };
    // The EU month counts from 1 and the month of the row from 0, so 9 and 8 both mean September.
    // Amounts are rounded to whole złoty, 1.5 and 2.4 both to 2,00, and \"EL 123\" is split into
    // country and number.
    const Printout printout = printed(
        228,
        euPrint(2013, 8,
                {9, {row({}, "77", 1.5_zl), row(0, "725", 2.4_zl), row(100, "88", 3_zl), row(9, "EL 123", 4_zl)}}));
    const QStringList values = valuesOf(printout.firstFile());
    EXPECT_THAT(
        values.mid(values.indexOf("BRAK!!!")),
        ElementsAre("BRAK!!!", "77", "2,00", "PL", "725", "2,00", "BRAK!!!", "88", "3,00", "EL", "123", "4,00"));
    EXPECT_TRUE(values.join('|').contains("|9|2013|")) << "the month alone, without the quarter";
    EXPECT_EQ(user.take(),
              "E Uwaga - kontrahent o numerze NIP 77 nie ma określonego kraju!\n"
              "E Uwaga - kontrahent o numerze NIP 725 jest polskim kontrahentem!\n"
              "E Uwaga - kontrahent o numerze NIP 88 nie ma określonego kraju!");
}

TEST(VatUeForms, RoundAmountsSince2006)
{
    ScriptedMessages user;
    // The same 1.5 zł loses its grosze in December 2005 and is rounded up to 2,00 a year later.
    for (auto [year, amount] : {std::pair(2005, "1,00"), {2006, "2,00"}}) {
        const Printout printout =
            printed(228, euPrint(year, 11, {{}, {{EuTransaction::Delivery, {17, "DE 1"}, 1.5_zl}}}));
        EXPECT_TRUE(valuesOf(printout.firstFile()).contains(amount)) << year;
    }
}

TEST(VatUeForms, SayWhatWasAndWhatIs)
{
    ScriptedMessages user;
    const auto supply = EuTransaction::Delivery;
    EuInformation eu;
    eu.correctionNumber = "2/2013";
    // The second contractor and the first amount are what was declared; the optional contractor
    // and the second amount are what should stand there now. So the first entry prints DE 2 with 1
    // 000,40 before FR 1 with 1 500,50. Country 0 leaves the old side empty, but country 18
    // without a number still prints IT and 0,00.
    eu.corrections = {{supply, EuContractor{8, "FR 1"}, {17, "DE 2"}, 1000.4_zl, 1500.5_zl},
                      {supply, EuContractor{8, "FR 3"}, {0, ""}, {}, 3_zl}, // was left out
                      {supply, {}, {17, "DE 4"}, 4_zl, 0_zl}, // was too much
                      {supply, EuContractor{18, "IT 5"}, {18, ""}, {}, 5_zl},
                      {supply, EuContractor{8, "FR 6"}, {}, {}, 6_zl}};
    const Printout printout = printed(256, euPrint(2013, 5, eu));
    const QStringList values = valuesOf(printout.firstFile());
    EXPECT_EQ(values.mid(values.indexOf("DE")).join(' '),
              "DE 2 1 000,40 FR 1 1 500,50 FR 3 3,00 DE 4 4,00 IT 0,00 IT 5 5,00");
    EXPECT_TRUE(values.contains("2/2013"));
    // Four corrections fill the form, so the fifth, FR 6, is not printed and is counted in the
    // warning.
    EXPECT_EQ(user.take(),
              "W Na formularzu VAT-UEK nie zmieściły się wszystkie korekty. Liczba pozycji, które należy "
              "wykazać na następnym formularzu: 1.");
}

/// Eight sales a sheet, and the sums on the last one.
TEST(VatZdForm, ListsUnpaidSales)
{
    ScriptedMessages user;
    Declaration print = euPrint(2013, 8);
    print.row.set("@VAT7K", true);
    // A dated declaration without unpaid sales is refused, although the blank form in the
    // numbering test prints.
    EXPECT_THROW(printed(281, print), Error);
    // The ninth sale opens a second sheet and has no contractor's name, which should bring a
    // warning and not stop the print. The day of each document equals its number, so the lines can
    // be told apart.
    for (int i = 1; i <= 9; ++i)
        print.unpaidSales.push_back({QString("FV %1").arg(i),
                                     {2013, 7, i},
                                     {2013, 7, 20},
                                     i == 9 ? "" : "Wąż",
                                     "725-100-01-23",
                                     100.4_zl,
                                     23.1_zl});
    const Printout printout = printed(281, print);
    ASSERT_EQ(printout.documents().size(), 2);
    // Each document has an upright page with the heading and a landscape page with the list.
    const auto &first = printout.documents()[0].pages, &last = printout.documents()[1].pages;
    EXPECT_FALSE(first[0].landscape.value_or(false));
    EXPECT_TRUE(first[1].landscape.value_or(false));
    EXPECT_TRUE(valuesOf(last[0].file).join('|').contains("|3|2013|2|")) << "third quarter, second attachment";
    EXPECT_EQ(valuesOf(first[1].file).last(7).join('|'), "Wąż|7251000123|FV 8|20-07-2013|100,40|23,10|08-07-2013");
    // The missing name is dropped by valuesOf, so the line begins with the NIP, printed without
    // hyphens. The sums cover both sheets and are rounded at the end: 9 x 100.40 = 903.60 gives
    // 904 and 9 x 23.10 = 207.90 gives 208.
    EXPECT_EQ(valuesOf(last[1].file).join('|'), "7251000123|FV 9|20-07-2013|100,40|23,10|09-07-2013|904|208");
    EXPECT_EQ(user.take(), "W Nie znaleziono kontrahenta dokumentu FV 9. Proszę uzupełnić załącznik VAT-ZD.");
}

TEST(Requests, NameWhoAsksAndWhy)
{
    ScriptedMessages user;
    Declaration print = euPrint(2013, 5);
    // The reason is an index from 0, so 2 prints as \"3. zwrot\". The text has a line break and
    // characters special to HTML: the break must become a BR tag and the rest must be escaped.
    print.row.set({{"VatZZ-Powód", 2}, {"VatZZ-Uzasadnienie", "Zakup <maszyn>\r\nza 5 & 6"}});
    print.row.set("V_do_zwrotu", 1234.5_zl);
    const QString page = pageText(printed(273, print).firstFile());
    EXPECT_TRUE(page.contains("Zakup &lt;maszyn&gt;<BR>za 5 &amp; 6<")) << "typed text stays text";
    const QString values = valuesOf(printed(273, print).firstFile()).join('|');
    EXPECT_TRUE(values.startsWith("525-000-12-34|\"Żaba\" <Hurt> & Detal Sp. z o.o.|ŻABA|010203040|3. zwrot"))
        << values.toStdString();
    EXPECT_TRUE(values.contains("|1 234,50|")) << values.toStdString();
    EXPECT_EQ(user.take(), "");

    // For a person the request names surname, first name and PESEL in place of the firm. Without a
    // date of birth it is still printed, with that value left out and a warning given.
    print.taxpayer.naturalPerson = true;
    print.taxpayer.born = {};
    print.options.reason = "Pomyłka";
    EXPECT_EQ(valuesOf(printed(262, print).firstFile()).join('|'), "525-000-12-34|Kowalski|Jan|70051712345|Pomyłka");
    EXPECT_EQ(user.take(), "W Nieokreślona data urodzenia");
}
