/*
 * Checks how a column breaks text into lines: where a number may be split, that no line is wider
 * than the column, and that one object used for many texts breaks them as a fresh one does.
 */
#include "print/columntext.h"

#include <gtest/gtest.h>
#include <random>

TEST(ColumnText, BreaksNumbersBetweenTheirParts)
{
    ColumnText column({}, 100);
    // One digit too narrow for the whole number, so it has to break after a slash.
    column.setWidth(column.leastWidth("5013/07/201"));
    EXPECT_EQ(column.wrap("FV 5013/07/2013"), "FV\n5013/07/\n2013");
}

/// Widths are remembered, and numbers of documents share theirs: that must not move a line's end.
TEST(ColumnText, BreaksEachTextAsIfItWereTheFirst)
{
    // The fixed seed gives the same texts in each run, so a failure can be repeated.
    std::mt19937 random(1);
    const QStringList parts{"FV", "/", "-", " ", "1", "11", "17", "7", "40", "0", "2021", "A", "Żyto", ".", "\n"};
    for (const char *font : {"Arial", "Times New Roman", "DejaVu Sans"}) {
        PageSettings settings;
        settings.fontName = font;
        ColumnText column(settings, 5);
        QFont small(font);
        // Measured at eight times the size, which is why the limit below is multiplied by 8 too.
        small.setPixelSize(qRound(settings.fontSize * 96 / 72.0 * 8) * 3 / 5);
        small.setHintingPreference(QFont::PreferNoHinting);
        const QFontMetricsF metrics(small);
        const double sheet = (210 - settings.leftMargin - settings.rightMargin) * 96 / 25.4;
        for (int i = 0; i < 300; ++i) {
            QString text;
            for (int part = 0; part < 8; ++part)
                text += parts[random() % parts.size()];
            ASSERT_EQ(column.wrap(text).toStdString(), ColumnText(settings, 5).wrap(text).toStdString()) << font;
            // The column has 5% of the sheet less 5 pixels. Without margins that is 793.7 * 0.05 -
            // 5 = 34.7, times 8 about 277.5; the 1 is tolerance.
            for (const QString &line : column.wrap(text).split(u'\n'))
                ASSERT_LE(metrics.horizontalAdvance(line), (sheet * 0.05 - 5) * 8 + 1) << line.toStdString();
            ASSERT_EQ(column.wrap(text, 1), column.wrap(text).section(u'\n', 0, 0));
            ASSERT_EQ(column.lineCount(text), column.wrap(text).count(u'\n') + 1) << text.toStdString();
        }
    }
}
