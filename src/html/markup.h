#pragma once

#include <QByteArray>
#include <QString>

/// The text of a page file, by the character set that its META line names (Windows-1250 without one).
QString decodePage(const QByteArray &file);

/// The page with every length in its tags and style sheets multiplied by `unit`: pixels, points, and attributes such as
/// width=120. Percentages, relative sizes and the text that is read stay.
QByteArray scaledMarkup(const QString &html, int unit);
