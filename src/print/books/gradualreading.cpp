/*
 * Reads the books in portions of days and adds the finished pages to a printout. `begin` may put a
 * first page there and leaves a callback in `rest`; each call of it enters readOn, which either
 * reads one portion and returns true, or reads to the end, adds the pages and returns false.
 * Before every call the change marks of the tables are compared, and a difference starts the
 * reading afresh.
 */
#include "print/books/gradualreading.h"
#include "base/errors.h"
#include "core/progress.h"
#include "core/remembered.h"
#include "engine/readtogether.h"

static QList<qint64> changesOfBooks()
{
    return changesOf({"KSIEGA", "KSIEGPOZ", "KSIEGVAT", "KSIEGLP", "KONTRAH", "KONTRADR", "ZDARZEN", "KNTRKTKS"});
}

GradualReading::GradualReading(QDate first, QDate last)
    : m_first(first), m_last(last), m_folder(database().firmFolder())
{
    if (!first.isValid() || !last.isValid())
        throw Error("Wybierz najpierw odpowiedni okres.");
}

void GradualReading::begin(std::shared_ptr<GradualReading> reading, Printout &printout, ReadOn extent)
{
    constexpr int rowsAtOnce = 4'000;
    if (extent == ReadOn::Some && reading->count() > rowsAtOnce)
        reading->addFirstPage(printout);
    const bool isBegun = !printout.documents().empty();
    if (isBegun) {
        const PrintoutPage &first = printout.documents().front().pages.front();
        reading->m_firstFile = first.file;
        reading->m_firstText = first.text();
    }
    // The callback holds the shared pointer, so the reading lives as long as the printout may
    // still ask for more.
    printout.rest = [reading](Printout &whole, ReadOn some) { return reading->readOn(whole, some); };
    if (!isBegun)
        printout.readOn(ReadOn::ToTheEnd);
}

bool GradualReading::readOn(Printout &printout, ReadOn extent)
{
    constexpr int rowsAtOnce = 2'000, rowsInNoTime = 20'000;
    constexpr int mostBeginnings = 3; // while others write all the time
    // The days read so far belong to one firm; going on in another folder would mix two books.
    if (database().firmFolder() != m_folder)
        throw AbortError();
    std::optional<ReadTogether> together(std::in_place, database()); // what is compared and what is read
    // m_changes is empty at first, so the first call also comes through here and gives m_next and
    // m_rows their values.
    if (const QList<qint64> changes = changesOfBooks(); changes != m_changes) {
        m_changes = changes;
        m_rows = count();
        m_next = m_first;
        ++m_begun;
        clear(m_rows);
    }
    // 40,000 rows over 365 days give 364 * 2,000 / 40,000 = 18 days at once.
    const int days = std::max(int(m_first.daysTo(m_last) * rowsAtOnce / std::max(m_rows, 1)), 1);
    const auto readSome = [&] {
        const QDate end = lastOf(m_next, days);
        read(m_next, end);
        m_next = end.addDays(1);
    };
    // From the fourth beginning on, the rest is read within one call, so that constant changes
    // can't restart it forever.
    if (extent == ReadOn::Some && m_begun <= mostBeginnings && m_next <= m_last) {
        readSome();
        return true;
    }
    Progress progress(rowsInNoTime, m_rows, printout.name(), "Czytanie księgi");
    while (m_next <= m_last) {
        readSome();
        progress.setPosition(int(m_rows * m_first.daysTo(m_next) / (m_first.daysTo(m_last) + 1)));
        if (progress.broken())
            throw AbortError();
    }
    together.reset();
    addPages(printout);
    PrintoutPage &first = printout.document(1).pages.front();
    // Only an unchanged first page may keep the old file; otherwise the screen would go on showing
    // outdated text.
    if (!m_firstFile.isEmpty() && first.text() == m_firstText)
        first.file = m_firstFile; // it stays on the screen
    return false;
}
