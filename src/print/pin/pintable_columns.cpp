#include "print/pin/pintable.h"

#include "base/errors.h"
#include <QRegularExpression>
#include <numeric>

PinStyles pinStyles(const QString &css)
{
    static const QRegularExpression rule("([^{}]+)\\{([^}]*)\\}");
    PinStyles styles;
    for (const auto &match : rule.globalMatch(css.toLower())) {
        const QString said = match.captured(2);
        const bool all = said.contains("border:") || said.contains("border-style");
        const PinBorders borders{all || said.contains("border-top"), all || said.contains("border-bottom"),
                                 all || said.contains("border-left"), all || said.contains("border-right")};
        for (const QString &selector : match.captured(1).split(u','))
            styles[selector.trimmed().remove(u'.')] = borders;
    }
    return styles;
}

std::vector<int> columnWidths(const std::vector<PinColumn> &columns, int pageWidth, bool fillPage)
{
    int words = 0, asked = 0, free = 0;
    for (const PinColumn &column : columns) {
        words += column.word;
        asked += column.asked;
        free += column.asked == 0;
    }
    if (words > pageWidth)
        throw Error("Za szeroki wydruk. Maksymalna szerokość wydruku wynosi " + QString::number(pageWidth)
                    + " znaków.");
    std::vector<int> widths;
    for (const PinColumn &column : columns)
        widths.push_back(std::max(column.word,
                                  column.asked > 0 ? column.asked
                                      : asked > 0  ? (pageWidth - asked) / free
                                                   : column.longest));

    // First those give way that have more than their lines need, then all by the same part of what they could give.
    const auto surplus = [&](size_t i) { return widths[i] - columns[i].longest; };
    const auto part = [&](size_t i) {
        return double(widths[i] - columns[i].word) / std::max(1, columns[i].longest - columns[i].word);
    };
    const auto most = [&](const auto &measure) {
        size_t found = 0;
        for (size_t i = 1; i < columns.size(); ++i)
            if (measure(i) > measure(found))
                found = i;
        return found;
    };
    int total = std::accumulate(widths.begin(), widths.end(), 0);
    for (; total > pageWidth; --total) {
        const size_t rich = most(surplus);
        --widths[surplus(rich) > 0 ? rich : most(part)];
    }
    for (size_t i = 0; i < columns.size(); ++i)
        for (; surplus(i) < 0; ++widths[i])
            if (total < pageWidth)
                ++total;
            else if (const size_t rich = most(surplus); surplus(rich) > 0)
                --widths[rich];
            else
                return widths;
    if (fillPage)
        widths.back() += pageWidth - total;
    return widths;
}
