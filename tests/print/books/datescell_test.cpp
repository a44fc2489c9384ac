#include "base/formats.h"
#include "print/books/datescell.h"
#include <gmock/gmock.h>

namespace {

/// The cell for days of May, 0 for a missing one, with each date told as its day: "5,6 | 7".
std::string cell(std::array<int, 4> days, DatesForm form, bool four)
{
    const auto day = [](int d) { return d ? QDate(2015, 5, d) : QDate(); };
    BookEntry entry;
    entry.date = day(days[0]);
    entry.issued = day(days[1]);
    (four ? entry.received : entry.receivedOrSold) = day(days[2]);
    entry.sold = day(days[3]);
    QString text = datesCell(entry, form, four).text();
    for (int d = 1; d < 10; ++d)
        text.replace(formatDate(day(d)), QString::number(d));
    text.replace("<br>", " | ", Qt::CaseInsensitive).remove("<nobr>").remove("</nobr>");
    return QString("%1 (%2)").arg(text).arg(datesLines(entry, form, four)).toStdString();
}

} // namespace

TEST(DatesCell, TellsADateOnlyWhereItDiffersFromTheOneAbove)
{
    const bool three = false, four = true;
    using F = DatesForm;
    const struct {
        std::array<int, 4> days; ///< settled, issued, received, sold
        F form;
        bool dates;
        std::string cell;
    } cases[] = {
        {{5, 6, 7, 0}, F::Lines, three, "5 | 6 | 7 (3)"},
        {{5, 5, 5, 0}, F::Lines, three, "5 | - // - | - // - (3)"},
        {{0, 0, 0, 0}, F::Lines, four, "---------- | ---------- | ---------- |  Brak daty (4)"},
        {{5, 6, 7, 7}, F::Lines, four, "5 | 6 | 7 | - // - (4)"},
        {{5, 5, 5, 0}, F::TwoLines, three, "5 (1)"},
        {{5, 5, 7, 0}, F::TwoLines, three, "5 | 7 (2)"},
        {{5, 6, 7, 0}, F::TwoLines, three, "5 | 6,7 (2)"},
        {{5, 6, 7, 0}, F::OneLine, three, "5,6,7 (1)"},
        {{5, 5, 5, 5}, F::TwoLines, four, "5,5 | 5,5 (2)"},
        {{5, 6, 0, 0}, F::TwoLines, four, "5,6 | , Brak daty (2)"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(cell(c.days, c.form, c.dates), c.cell);
}
