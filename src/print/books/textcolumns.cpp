/*
 * Puts an entry's event and its own description into the event column, and counts the same lines
 * for cutting pages, so the two functions must apply the same limit.
 */
#include "print/books/textcolumns.h"
#include <algorithm>

static constexpr int longestText = 31; // lines of an entry's own description

QString TextColumns::eventOf(const BookEntry &entry)
{
    QStringList texts;
    if (!entry.event.isEmpty())
        texts << event.wrap(entry.event);
    if (!entry.ownText.isEmpty())
        texts << event.wrap(entry.ownText, longestText);
    return texts.join(u'\n');
}

int TextColumns::eventLines(const BookEntry &entry)
{
    return (entry.event.isEmpty() ? 0 : event.lineCount(entry.event))
        + (entry.ownText.isEmpty() ? 0 : std::min(event.lineCount(entry.ownText), longestText));
}
