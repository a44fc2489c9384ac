#pragma once

#include "print/settings.h"
#include <QFontMetricsF>
#include <QHash>

/// Breaks texts into the lines that a column of a printed book holds, by the metrics that print them: the pages are cut
/// by these lines.
class ColumnText {
public:
    /// `percent` is the column's part of the sheet.
    ColumnText(const PageSettings &settings, double percent);

    /// The lines, joined by "\n"; at most `most` of them.
    QString wrap(const QString &text, int most = 1000);
    static int lineCount(const QString &wrapped) { return int(wrapped.count(u'\n')) + 1; }

private:
    QString wrapAll(const QString &text);
    bool areDigitsAlikeBeside(QChar sign);
    double widthOf(QString word);
    void addWord(QString word, QStringList &lines, double &room);

    QFontMetricsF m_metrics;
    double m_width;
    QHash<QString, double> m_widths; ///< the same words come again and again
    QHash<QChar, bool> m_digitsAlike; ///< beside these signs
    QHash<QString, QString> m_wrapped; ///< … and so do whole texts
};
