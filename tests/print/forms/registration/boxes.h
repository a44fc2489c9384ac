#pragma once

#include "print/html.h"
#include "support/formreading.h"
#include <map>

/// What stands in the boxes of a page by their numbers: the cell below each label. Check marks are "[x]" and "[ ]".
inline std::map<int, QString> boxesOf(const QString &file)
{
    static const QRegularExpression row("<TR>(.*?)</TR>", QRegularExpression::DotMatchesEverythingOption),
        cell("<TD([^>]*)>(.*?)</TD>", QRegularExpression::DotMatchesEverythingOption), label("^(\\d+)\\. "),
        spans("(colspan|rowspan)=(\\d+)");
    std::map<int, QString> boxes;
    std::map<int, int> labels,
        reached; // by column: the box whose value comes below; rows that a cell still reaches into
    const QString text = pageText(file);
    for (const auto &line : row.globalMatch(text)) {
        std::map<int, int> next, further;
        int column = 0;
        const auto skip = [&] {
            while (reached.contains(column)) {
                if (reached[column] > 1)
                    further[column] = reached[column] - 1;
                ++column;
            }
        };
        for (const auto &found : cell.globalMatch(line.captured(1))) {
            skip();
            int columns = 1, rows = 1;
            for (const auto &span : spans.globalMatch(found.captured(1)))
                (span.captured(1) == "colspan" ? columns : rows) = span.captured(2).toInt();
            const QString content = plainText(found.captured(2)).simplified();
            if (const auto labels_ = labels.find(column); labels_ != labels.end())
                boxes[labels_->second] = content;
            else if (const auto number = label.match(content); number.hasMatch())
                next[column] = number.captured(1).toInt();
            for (int i = 0; i < columns; ++i, ++column)
                if (rows > 1)
                    further[column] = rows - 1;
        }
        labels = next;
        reached = further;
    }
    return boxes;
}
