/*
 * Works through the firms' folders on a timer, in batches of eight until a tick has used its 15
 * milliseconds, and stops once no folder is left.
 */
#include "edecl/windows/filingsahead.h"

#include "core/progress.h"
#include "core/sharedfiles.h"
#include "edecl/firmfilings.h"
#include <QApplication>
#include <QDeadlineTimer>

FilingsAhead::FilingsAhead(const OfficeFirms &firms, QWidget &dialog) : QTimer(&dialog), m_dialog(dialog)
{
    constexpr int between = 5; // milliseconds
    if (isDatabaseOnServer()) // nothing of it is kept
        return;
    m_unread = foldersOf(firms);
    callOnTimeout([this] { readOn(); });
    start(between);
}

void FilingsAhead::readOn()
{
    constexpr int piece = 15; // milliseconds
    constexpr qsizetype atOnce = 8; // firms
    // While another modal window or a progress caption is up, the tick passes unused and the next
    // one tries again.
    if (QApplication::activeModalWidget() != &m_dialog || !progressCaption().isEmpty())
        return;
    const QDeadlineTimer end(piece);
    while (!m_unread.isEmpty() && !end.hasExpired())
        readNext(atOnce);
    if (m_unread.isEmpty())
        stop();
}

void FilingsAhead::readNext(qsizetype count)
{
    const QStringList next = m_unread.first(std::min(count, m_unread.size()));
    // The folders leave the list before they are read, so a firm that fails is not tried again.
    m_unread.remove(0, next.size());
    readFilings(next);
    for (const QString &folder : next)
        try {
            vat7Of(folder);
            sentFrom(folder);
        } catch (const Error &) { // the step that needs this firm tells what is wrong
        }
}
