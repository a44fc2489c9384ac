/*
 * Checks how rows of a statement are grouped, ordered, merged and summed. Rows are built with
 * row(), arranged according to a plan, and turned by shown() into one line of text, which is
 * compared with the expected one. That text shows order, group borders, sums and row counts
 * together, so a single comparison covers a whole plan.
 */
#include "reports/arrangement.h"

#include <QStringList>
#include <gtest/gtest.h>

namespace {

// Positions in the values of a line, in the order in which row() fills them; the plans name their
// columns by the same numbers.
enum Place : size_t { Town, Kind, Name, Amount };

StatementLine row(const QString &town, const QString &kind, const QString &name, std::optional<Currency> amount)
{
    // Empty text and a missing amount become an empty value, which is different from an amount of
    // zero.
    const auto text = [](const QString &one) { return one.isEmpty() ? StatementValue() : StatementValue{one, one}; };
    return {
        .values = {text(town), text(kind), text(name), amount ? StatementValue{*amount, "typed"} : StatementValue()}};
}

/// "[Łódź a 1.00 Łódź] 1.00/1": a group begins and ends, between them its rows; sums with the rows behind them.
QString shown(const std::vector<StatementLine> &lines, const StatementPlan &plan)
{
    QStringList words;
    for (const StatementLine &line : lines) {
        // The amount is read from the key and not from its text, so the "typed" set by row() never
        // appears; a line without an amount shows "-".
        const auto *amount = std::get_if<Currency>(&line.values[Amount].key);
        const QString sum = (amount ? amount->toString() : "-") + '/' + QString::number(line.count);
        if (line.kind == StatementLine::Heading)
            words += '[' + line.values[plan.groups[line.level].place].text;
        else if (line.kind == StatementLine::Row)
            words += line.values[Name].text + (plan.merged.empty() ? "" : ':' + sum);
        else
            words += line.kind == StatementLine::Total ? '=' + sum : sum + ']';
    }
    return words.join(u' ');
}

} // namespace

TEST(Arrangement, GroupsOrdersAndAddsUp)
{
    // The spellings Łódź and ŁÓDŹ, żuk and Żuk differ in case on purpose, and one row has neither
    // town nor amount. Together they give 0.10 + 100 - 5 + 0.20 + 9 = 104.30 from 6 rows.
    const std::vector<StatementLine> rows{
        row("Łódź", "hurt", "żuk", 0.10_zl), row("Lublin", "hurt", "zając", 100_zl),
        row("Mława", "hurt", "ćma", -5_zl),  row("ŁÓDŹ", "detal", "cis", 0.20_zl),
        row("", "detal", "dąb", {}),         row("Łódź", "hurt", "Żuk", 9_zl),
    };
    // For example, grouping by town joins both spellings of Łódź: 0.10 + 0.20 + 9 = 9.30 from 3
    // rows. Where a plan turns off the sum of a group, no closing bracket appears for it. Rows
    // merged by town lose their name if it differs, as in ":9.30/3".
    const struct {
        const char *what;
        StatementPlan plan;
        const char *lines;
    } cases[] = {
        {"as they came", {}, "żuk zając ćma cis dąb Żuk =104.30/6"},
        {"Polish order; equal ones stay", {.order = {{Name}}, .total = false}, "cis ćma dąb zając żuk Żuk"},
        {"amounts by value, empty ones least",
         {.order = {{Amount, true}}, .total = false},
         "zając Żuk cis żuk ćma dąb"},
        {"a second order", {.order = {{Kind, true}, {Amount}}, .total = false}, "ćma żuk Żuk zając dąb cis"},
        {"groups in any case",
         {.groups = {{Town}}},
         "[ dąb 0.00/1] [Lublin zając 100.00/1] [Łódź żuk cis Żuk 9.30/3] [Mława ćma -5.00/1] =104.30/6"},
        {"an inner group ends with the outer one",
         {.groups = {{Town, true, false}, {Kind}}},
         "[Mława [hurt ćma -5.00/1] [ŁÓDŹ [detal cis 0.20/1] [hurt żuk Żuk 9.10/2] [Lublin [hurt zając 100.00/1] "
         "[ [detal dąb 0.00/1] =104.30/6"},
        {"three levels",
         {.groups = {{Kind}, {Town, false, false}, {Name}}, .total = false},
         "[detal [ [dąb dąb 0.00/1] [ŁÓDŹ [cis cis 0.20/1] 0.20/2] "
         "[hurt [Lublin [zając zając 100.00/1] [Łódź [żuk żuk Żuk 9.10/2] [Mława [ćma ćma -5.00/1] 104.10/4]"},
        {"merged rows go by their sums and keep what they share",
         {.order = {{Amount, true}}, .merged = {Town}},
         "zając:100.00/1 :9.30/3 dąb:0.00/1 ćma:-5.00/1 =104.30/6"},
        {"rows merge inside their group",
         {.groups = {{Kind}}, .merged = {Town}},
         "[detal dąb:0.00/1 cis:0.20/1 0.20/2] [hurt zając:100.00/1 żuk:9.10/2 ćma:-5.00/1 104.10/4] =104.30/6"},
    };
    for (auto [what, plan, lines] : cases) {
        // The same for every case, so it is set here, on the copy that the loop made.
        plan.summed = {Amount};
        EXPECT_EQ(shown(arrangeStatement(rows, plan), plan), lines) << what;
        // Without rows there is not even a total line.
        EXPECT_TRUE(arrangeStatement({}, plan).empty()) << what;
    }
}

TEST(Arrangement, LosesNoGroszBesideLargeAmounts)
{
    // One large amount and 10,000 times 0.01, which is 100 more. Near 900000000000 a double moves
    // in steps of about 0.00012, so adding this way in doubles would drift by about 0.10.
    std::vector<StatementLine> rows(10'001, row("", "", "", 0.01_zl));
    rows.front() = row("", "", "", 900000000000_zl);
    const auto lines = arrangeStatement(rows, {.summed = {Amount}});
    EXPECT_EQ(std::get<Currency>(lines.back().values[Amount].key), 900000000100_zl);
}
