#pragma once

#include "print/settings.h"
#include <QFontMetricsF>
#include <QHash>
#include <array>

/// Breaks texts into the lines that a column of a printed table holds, by the metrics that print them. Pages are cut by
/// the number of lines; the texts themselves are only broken for the pages that are written.
class ColumnText {
public:
    enum Letters { Small, Normal, Bold }; ///< "xx-small", or as large as the page's text
    /// `percent` is the column's part of the sheet.
    ColumnText(const PageSettings &settings, double percent, Letters letters = Small);

    /// The lines, joined by "\n"; at most `most` of them.
    QString wrap(const QString &text, int most = 1000);
    int lineCount(const QString &text); ///< of what `wrap` answers

    // For tables whose columns are wider where a word needs it. In pixels, with the room around the text.
    static double sheetWidth(const PageSettings &settings);
    void setWidth(double width);
    double leastWidth(const QString &text); ///< that holds the longest word

private:
    double widthOf(QChar sign);
    bool surelyFits(const QString &text);
    bool areDigitsAlikeBeside(QChar sign);
    QString shapeOf(const QString &text);
    double widthOf(const QString &word);
    void addWord(QString word, QStringList &lines, double &room);

    QFontMetricsF m_metrics;
    double m_width;
    QHash<QString, double> m_widths; ///< the same words come again and again
    QHash<QString, int> m_lineCounts; ///< … and so do whole texts
    // Of the signs that Polish texts have:
    static constexpr size_t signs = 0x180;
    std::array<double, signs> m_signWidths{}; ///< 0 for those that aren't known yet
    enum Alike : char { Unknown, Yes, No };
    std::array<Alike, signs> m_digitsAlike{}; ///< whether they are beside these
};
