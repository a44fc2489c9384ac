#pragma once

#include "print/books/entries.h"
#include "print/settings.h"
#include <QFontMetricsF>
#include <QHash>
#include <array>

/// Breaks texts into the lines that a column of a printed book holds, by the metrics that print them. Pages are cut by
/// the number of lines; the texts themselves are only broken for the pages that are written.
class ColumnText {
public:
    /// `percent` is the column's part of the sheet.
    ColumnText(const PageSettings &settings, double percent);

    /// The lines, joined by "\n"; at most `most` of them.
    QString wrap(const QString &text, int most = 1000);
    int lineCount(const QString &text); ///< of what `wrap` answers

private:
    bool areDigitsAlikeBeside(QChar sign);
    QString shapeOf(const QString &text);
    double widthOf(const QString &word);
    void addWord(QString word, QStringList &lines, double &room);

    QFontMetricsF m_metrics;
    double m_width;
    QHash<QString, double> m_widths; ///< the same words come again and again
    QHash<QString, int> m_lineCounts; ///< … and so do whole texts
    enum Alike : char { Unknown, Yes, No };
    std::array<Alike, 0x180> m_digitsAlike{}; ///< beside these signs, which are all that Polish texts have
};

/// The columns of a page that hold texts of its entries.
struct TextColumns {
    ColumnText document, contractor, event, remarks;

    // The event, and below it the entry's own description.
    QString eventOf(const BookEntry &entry);
    int eventLines(const BookEntry &entry);
};
