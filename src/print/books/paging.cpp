/*
 * Finds the day from which a book counts and cuts its entries into pages with their totals.
 * cutPages gives a Pager the months in rising order, each with the index where its entries end.
 * The Pager goes through the entries once and keeps page number, position and running totals in
 * its fields from one page to the next. Therefore earlier months have to pass through it too, even
 * when they aren't printed.
 */
#include "print/books/paging.h"
#include "base/errors.h"
#include "base/formats.h"
#include <algorithm>

Currency BookSums::of(std::initializer_list<int> indexes) const
{
    Currency sum;
    for (const int index : indexes)
        sum += (*this)[index];
    return sum;
}

BookSums &BookSums::operator+=(const BookSums &other)
{
    for (int i = 0; i < count; ++i)
        (*this)[i] += other[i];
    return *this;
}

QDate BookStart::keptSince() const
{
    // A month outside 1 to 12 is drawn to the nearest one, so that it makes a date.
    return std::max(QDate(year, std::clamp(month, 1, 12), 1), TRokMiesiac::of(business).firstDayDate());
}

QDate bookOpeningDay(const BookStart &start, QDate periodFrom, QDate periodTo, QDate firstEntry)
{
    if (!start.business.isValid())
        throw Error("Nie można przygotować wydruku, ponieważ nie określono daty rozpoczęcia działalności gospodarczej "
                    "(FIRMA-DANE).");
    const QDate yearBegins(periodFrom.year(), 1, 1);
    if (!firstEntry.isValid())
        return yearBegins;
    if (firstEntry < start.business)
        throw Error("Nie można przygotować wydruku, ponieważ wykryto wpisy z datą wcześniejszą "
                    + formatDate(firstEntry) + " niż data rozpoczęcia działalności firmy " + formatDate(start.business)
                    + " (FIRMA-DANE).");

    const QDate kept = start.keptSince();
    // An entry older than the month since when the book is kept moves the opening back: kept since
    // May 2024 with a first entry on 10 February opens on 1 February.
    const QDate opening = TRokMiesiac::of(std::min(firstEntry, kept)).firstDayDate();
    if (kept.year() == periodFrom.year())
        return opening;
    if (periodFrom.year() < start.business.year())
        throw Error("Wybrany okres od " + formatDate(periodFrom) + " do " + formatDate(periodTo)
                    + " jest wcześniejszy od daty rozpoczęcia działalności gospodarczej " + formatDate(start.business)
                    + " (FIRMA-DANE).");
    // The book began in another year than the period. With an opening in February 2024, a period
    // in 2025 counts from 1 January 2025.
    return std::max(opening, yearBegins);
}

namespace {

/// Lays pages one behind the other and keeps the totals that run through them.
class Pager {
public:
    // Entries and rules are not copied, so both have to outlive the pager.
    Pager(std::span<const BookEntry> entries, const BookRules &rules)
        : m_entries(entries), m_rules(rules), m_number(rules.firstPage)
    {
    }

    /// The entries up to `end` on as many pages as they need, at least on one.
    void addMonth(TRokMiesiac month, size_t end)
    {
        // Runs once even when the month has no entries, which gives it an empty page with the
        // totals carried.
        do
            addPage(month, end);
        while (m_next < end);
        if (m_rules.byMonths)
            endMonth(month);
    }

    std::vector<BookPage> pages;

private:
    void addPage(TRokMiesiac month, size_t end)
    {
        BookPage page;
        page.first = m_next;
        page.month = month;
        page.number = m_number++;
        // Position and carried totals are taken before the entries of this page change them.
        page.firstLp = m_lp;
        page.before = m_running;
        // With 44 lines to a page, entries of 20, 20 and 10 lines put two here. The break skips
        // both increments, so the third starts the next page. The test of the count lets a page
        // take an entry taller than itself; otherwise addMonth would go round for ever.
        for (int lines = 0; m_next < end; ++m_next, ++page.count) {
            const BookEntry &entry = m_entries[m_next];
            lines += entry.lines;
            if (lines > m_rules.pageLines && page.count > 0)
                break;
            add(entry, page);
        }
        // The members move on after the page is filled, so the next page carries this one as well.
        m_lp += page.count;
        m_running += page.page;
        m_month += page.page;
        page.monthSums = m_month;
        page.monthEnds = m_next == end;
        // In a book that is one run, the last page closes the quarter too.
        page.quarterEnds = page.monthEnds && (!m_rules.byMonths || endsQuarter(month));
        page.receipts = m_receipts;
        page.badDebts = m_badDebts;
        // Pages of months before the printed ones are dropped, but what they added to numbers and
        // totals stays.
        if (!m_rules.byMonths || month >= m_rules.from)
            pages.push_back(page);
    }

    void add(const BookEntry &entry, BookPage &page)
    {
        // A receipt goes to its own total instead of the page's. A bad debt is listed apart
        // besides, and remains in the sums of the page if it isn't a receipt.
        if (entry.receipt)
            addApart(m_receipts, entry);
        else if (entry.kind != EntryKind::Stocktaking) // what the stock was worth on one day isn't added to another's
            page.page += entry.sums;
        if (entry.badDebt)
            addApart(m_badDebts, entry);
    }

    static void addApart(BookPage::Apart &apart, const BookEntry &entry)
    {
        ++apart.count;
        apart.sums += entry.sums;
    }

    void endMonth(TRokMiesiac month)
    {
        // Positions and month sums begin anew with each month, whatever the rule of restart.
        m_lp = 1;
        m_month = {};
        const bool yearEnds = month.miesiac == 12;
        const bool restarts = m_rules.restart == BookRules::Restart::Year ? yearEnds
            : m_rules.restart == BookRules::Restart::Quarter              ? endsQuarter(month)
                                                                          : true;
        // By quarters, April begins with page 1 and nothing carried. The first page number of the
        // rules holds for the opening alone.
        if (restarts) {
            m_number = 1;
            m_running = {};
            m_receipts = m_badDebts = {};
        }
    }

    static bool endsQuarter(TRokMiesiac month) { return IsQuarterEndMonth(month.rok, month.miesiac); }

    std::span<const BookEntry> m_entries;
    const BookRules &m_rules;
    size_t m_next = 0;
    int m_number;
    int m_lp = 1;
    BookSums m_running, m_month;
    BookPage::Apart m_receipts, m_badDebts;
};

} // namespace

std::vector<BookPage> cutPages(std::span<const BookEntry> entries, const BookRules &rules)
{
    Pager pager(entries, rules);
    if (!rules.byMonths) {
        // Everything goes in at once under the first month, whatever the dates of the entries.
        pager.addMonth(rules.from, entries.size());
        return std::move(pager.pages);
    }
    size_t end = 0;
    // With an opening in January and a print of March, January and February are laid out first, so
    // that March has its right page number and carried sums. An opening after the printed months
    // doesn't cut them off.
    for (TRokMiesiac month = std::min(rules.opening, rules.from); month <= rules.to; month.NextMonth()) {
        // Counts on entries in the order of their months. Those dated before the first month fall
        // into it.
        while (end < entries.size() && TRokMiesiac::of(entries[end].date) <= month)
            ++end;
        pager.addMonth(month, end);
    }
    return std::move(pager.pages);
}
