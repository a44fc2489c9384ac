#pragma once

#include <QStringList>

// Text on its way to a dot-matrix printer, which prints characters. What changes the print from a place on is a
// character of its own in the text, takes no room on the line, and becomes the printer's bytes at the end.

enum PinMark : char16_t { Pica = 0xE000, Elite, CondenseOn, CondenseOff, BoldOn, BoldOff, SzerokiOn, SzerokiOff };
constexpr int pinMarks = SzerokiOff - Pica + 1;
inline bool isPinMark(QChar c)
{
    return c.unicode() >= Pica && c.unicode() < Pica + pinMarks;
}

int visibleLength(QStringView text);
bool isBlank(QStringView text); ///< nothing is to be seen
int longestWord(QStringView text);

/// Breaks a line between words where it is longer than `width`, and words that are longer themselves.
QStringList wrapped(const QString &line, int width);
/// Bold that goes on over several lines ends with each and begins again: what stands beside them stays plain.
void endBoldWithLines(QStringList &lines);

/// Fills up with blanks to exactly that width.
QString aligned(const QString &text, int width, Qt::Alignment alignment);
