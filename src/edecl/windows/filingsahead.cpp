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
    for (const OfficeFirm &firm : firms)
        m_unread << firm.folder;
    callOnTimeout([this] { readOn(); });
    start(between);
}

void FilingsAhead::readOn()
{
    constexpr int piece = 15; // milliseconds
    if (QApplication::activeModalWidget() != &m_dialog || !progressCaption().isEmpty())
        return;
    const QDeadlineTimer end(piece);
    while (!m_unread.isEmpty() && !end.hasExpired())
        try {
            readFilings(m_unread.takeFirst());
        } catch (const Error &) { // the step that needs this firm tells what is wrong
        }
    if (m_unread.isEmpty())
        stop();
}
