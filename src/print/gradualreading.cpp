/*
 * Reads a large printout's data in steps. begin may show a provisional first page and leaves a
 * callback in the printout; each call of it goes through readOn to read, which takes one more
 * piece or all the rest, and the real pages are added once everything is there. The numbers from
 * changes, compared before each piece, decide whether what was read still holds or the reading
 * starts over.
 */
#include "print/gradualreading.h"
#include "base/errors.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "engine/readtogether.h"

GradualReading::GradualReading(QString message, QString caption)
    : m_message(std::move(message)), m_caption(std::move(caption)), m_folder(database().firmFolder())
{
}

void GradualReading::begin(std::shared_ptr<GradualReading> reading, Printout &printout, ReadOn extent)
{
    constexpr int rowsAtOnce = 300;
    if (extent == ReadOn::Some && reading->count() > rowsAtOnce) {
        const ReadTogether together(database());
        reading->addFirstPage(printout);
    }
    const bool isBegun = !printout.documents().empty();
    if (isBegun) {
        printout.document(1).pages.resize(1);
        PrintoutPage &first = printout.document(1).pages.front();
        first.file = printout.pageFile("_first", 1, 1); // another page may have its name later
        reading->m_firstFile = first.file;
        reading->m_firstText = first.text();
    }
    // The callback holds the shared pointer, so the reading lives as long as the printout keeps
    // it.
    printout.rest = [reading](Printout &whole, ReadOn some) { return reading->readOn(whole, some); };
    if (!isBegun)
        printout.readOn(ReadOn::ToTheEnd);
}

bool GradualReading::read(ReadOn extent, const QString &name)
{
    constexpr int rowsInNoTime = 20'000;
    constexpr int mostBeginnings = 3; // while others write all the time
    if (m_begun > 0 && isRead())
        return true;
    // Another firm may be open by now, and its rows must not join those already read.
    if (database().firmFolder() != m_folder)
        throw AbortError();
    const ReadTogether together(database()); // what is compared and what is read
    if (m_begun == 0 || changes() != m_changes) {
        if (m_begun++ > 0)
            renew();
        m_changes = changes();
        m_rows = start(count());
    }
    // From the fourth beginning on, a request for a piece is carried through to the end, so steady
    // changes can't restart the reading for ever.
    if (extent == ReadOn::Some && m_begun <= mostBeginnings && !isRead()) {
        readSome();
        return false;
    }
    Progress progress(rowsInNoTime, m_rows, m_caption.isEmpty() ? name : m_caption, m_message);
    while (!isRead()) {
        progress.setPosition(readSome());
        if (!progress.broken())
            continue;
        if (endsWhereBroken())
            break;
        throw AbortError();
    }
    return true;
}

bool GradualReading::readOn(Printout &printout, ReadOn extent)
{
    if (!read(extent, printout.name()))
        return true;
    addPages(printout);
    if (m_firstFile.isEmpty() || printout.documents().empty())
        return false;
    PrintoutPage &first = printout.document(1).pages.front();
    if (first.text() == m_firstText)
        first.file = m_firstFile; // it stays on the screen
    return false;
}
