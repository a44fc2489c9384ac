#pragma once

#include <QByteArray>
#include <QStringList>

/// The text of a page file, by the character set that its META line names (Windows-1250 without one).
QString decodePage(const QByteArray &file);

// Users edit layouts, and get some from others.

/// Tells that a page can't be shown because of what its layout asks for.
[[noreturn]] void refusePage();
/// Throws for a page whose elements stand so deep in one another that laying it out would end the program.
void checkNesting(const QString &html);

/// The page with every length in its tags and style sheets multiplied by `unit`: pixels, points, and attributes such as
/// width=120. Percentages, relative sizes and the text that is read stay. No length is more than some sheets of paper.
QByteArray scaledMarkup(const QString &html, int unit);

/// The pieces of a word between which a line may end. Only words too long for a column have several, an address of the
/// web say: they end after its marks. Rows of dots and what non-breaking spaces hold together stay whole.
QStringList breakableParts(const QString &word);
