#include "print/books/bookreading.h"
#include "base/clock.h"
#include "base/dates.h"
#include "base/errors.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "data/dm.h"
#include "print/books/frame.h"
#include "print/books/ledgerpages.h"
#include "print/books/registerlayout.h"
#include <algorithm>
#include <cmath>

namespace {

/// How many lines a page holds under headings and over sums, at the size of its letters. Registers have one sum less
/// than the ledger, but for those of sales in a quarter. Wider margins than the usual ones leave room for fewer.
int pageLines(Book book, const PageSettings &settings, bool shortForm, bool quarterly)
{
    const int size = settings.fontSize < 10 ? std::max(settings.fontSize - 1, 1) : settings.fontSize;
    const double lines = 10. / size * (book == Book::Revenue ? 140 / 3. : 44);
    const bool quarterOfSales = quarterly && (book == Book::SalesVat || book == Book::ForeignSalesVat);
    const int more = book == Book::Revenue ? 2 : isVatRegister(book) && !quarterOfSales ? 1 : 0;
    constexpr double lineHeight = 0.34; // millimetres for each point
    const int narrower = std::max(settings.topMargin + settings.bottomMargin - 20, 0);
    const int lost = int(std::ceil(narrower / (lineHeight * size)));
    return std::max(int(lines) + more - (shortForm ? 1 : 0) - lost, 8);
}

/// From where a book is read: its running totals begin there.
QDate firstDayRead(Book book, QDate from, bool quarterly)
{
    return isVatRegister(book) ? QuarterStartIf(quarterly, from) : YearStartDate(from);
}

/// The end of what is printed. Of the current year the entries tell how far it goes.
QDate lastDayRead(Book book, const BookPeriod &period)
{
    return !isVatRegister(book) && period.wholeYear ? YearEndDate(period.to) : period.to;
}

/// A book begins with its first entry, also where that comes after what is printed.
QDate firstNumberedDay(QDate from, QDate to)
{
    return database()
        .value(R"(SELECT "Data wpisu" FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ? AND ? AND "Lp" IS NOT NULL
                  ORDER BY "Data wpisu","@I" LIMIT 1)",
               {from, to})
        .toDate();
}

QDate lastDayPrinted(const BookPeriod &period, const std::vector<BookEntry> &entries)
{
    const QDate now = Clock::today();
    if (!period.wholeYear || period.to.year() != now.year())
        return EndOfMonthDate(period.to);
    const QDate last = entries.empty() ? now : std::max(now, entries.back().date);
    return EndOfMonthDate(last);
}

BookStart startOfFirm()
{
    return {DM().CurrentFirmValue("Data rozp. działalności").toDate(), DM().CurrentFirmValue("W roku").toInt(),
            DM().CurrentFirmValue("WMiesiacu").toInt()};
}

TextColumns textsOf(const RegisterHeading &heading, QDate day, const PageSettings &settings)
{
    if (heading.book == Book::Ledger)
        return ledgerTexts(settings);
    if (heading.book == Book::Revenue)
        return revenueTexts(settings);
    return registerTexts(heading, TRokMiesiac::of(day), settings);
}

/// How the page files of a month are called, and what their title is.
struct PageName {
    const char *prefix;
    Html title;
};
PageName pageNameOf(const RegisterHeading &heading, TRokMiesiac month)
{
    if (heading.book == Book::Ledger)
        return {"_ks", "Księga przychodów i rozchodów"};
    if (heading.book == Book::Revenue)
        return {"_kp", "Ewidencja przychodów (ryczałt)"};
    const RegisterLayout layout = registerLayout(heading.book, month, heading.options.shortForm);
    return {layout.prefix, layout.pageTitle};
}

QString monthName(TRokMiesiac month)
{
    return MonthName(month.miesiac) + u' ' + QString::number(month.rok);
}

} // namespace

void ReadBook::add(QDate from, QDate to, int pageLines)
{
    const size_t before = entries.size();
    std::vector<BookEntry> added = readBook(heading.book, from, to, heading.options);
    entries.insert(entries.end(), std::make_move_iterator(added.begin()), std::make_move_iterator(added.end()));
    measure(before, pageLines);
}

void ReadBook::measure(size_t first, int pageLines)
{
    const std::span<BookEntry> added = std::span(entries).subspan(first);
    if (heading.book == Book::Ledger)
        measureLedger(added, texts, pageLines);
    else if (heading.book == Book::Revenue)
        measureRevenue(added, texts);
    else
        measureRegister(added, heading, texts);
}

QString ReadBook::textOf(const BookPage &page, const Html &title)
{
    PageText text(colours);
    beginBookPage(text, title);
    if (heading.book == Book::Ledger)
        WriteLedgerPage(text, firm, page, entries, texts);
    else if (heading.book == Book::Revenue)
        WriteRevenuePage(text, firm, page, entries, texts);
    else
        WriteRegisterPage(text, firm, heading, page, entries, texts);
    return text.end();
}

BookReading::BookReading(const RegisterHeading &heading, const BookPeriod &period, const Printout &printout)
    : DayReading(heading.options.laterPeriods ? period.from
                                              : firstDayRead(heading.book, period.from, heading.quarterly),
                 lastDayRead(heading.book, period)),
      m_period(period),
      m_pageLines(pageLines(heading.book, printout.settings, heading.options.shortForm, heading.quarterly)),
      m_read(std::make_shared<ReadBook>(ReadBook{.heading = heading,
                                                 .firm = session().firm().name,
                                                 .colours = printout.settings.colours,
                                                 .texts = textsOf(heading, m_first, printout.settings),
                                                 .entries = {}}))
{
}

int BookReading::count() const
{
    const char *sql = isVatRegister(m_read->heading.book)
        ? R"(SELECT count(*) FROM firm."KSIEGVAT" WHERE "Data Vat" BETWEEN ? AND ?)"
        : R"(SELECT count(*) FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ? AND ?)";
    return database().value(sql, {m_first, m_last}).toInt();
}

BookRules BookReading::rulesFor(const std::vector<BookEntry> &entries) const
{
    const auto &[book, quarterly, branch, options] = m_read->heading;
    const QDate firstEntry = !isVatRegister(book) ? firstNumberedDay(m_first, YearEndDate(m_period.to))
        : entries.empty()                         ? QDate()
                                                  : entries.front().date;
    const QDate opening = bookOpeningDay(startOfFirm(), m_period.from, m_period.to, firstEntry);
    BookRules rules;
    rules.byMonths = !options.laterPeriods;
    rules.pageLines = m_pageLines;
    rules.from = TRokMiesiac::of(std::max(StartOfMonthDate(m_period.from), opening));
    rules.to = TRokMiesiac::of(lastDayPrinted(m_period, entries));
    if (isVatRegister(book)) {
        rules.restart = quarterly ? BookRules::Restart::Quarter : BookRules::Restart::Month;
        rules.opening =
            std::max(TRokMiesiac::of(opening), TRokMiesiac::of(firstDayRead(book, m_period.from, quarterly)));
    } else {
        rules.opening = TRokMiesiac::of(opening);
        if (DM().CurrentFirmValue("W roku").toInt() == m_period.from.year())
            rules.firstPage = std::max(DM().CurrentFirmValue("Pierwsza strona").toInt(), 1);
    }
    return rules;
}

/// Entries are in the order of their days, or within each month in another one.
QDate BookReading::lastOf(QDate first, int days) const
{
    const RegisterOptions &options = m_read->heading.options;
    const QDate last = DayReading::lastOf(first, days);
    return options.laterPeriods                         ? m_last
        : options.order == RegisterOptions::ByIssueDate ? std::min(EndOfMonthDate(last), m_last)
                                                        : last;
}

void BookReading::clear(int count)
{
    m_read->entries.clear();
    m_read->entries.reserve(size_t(count)); // a large book isn't moved while the user works
}

void BookReading::read(QDate from, QDate to)
{
    m_read->add(from, to, m_pageLines);
}

void BookReading::addFirstPage(Printout &printout)
{
    ReadBook read = *m_read;
    const QDate begin = std::max(m_first, StartOfMonthDate(m_period.from));
    const bool mayBeginLater = startOfFirm().keptSince() > begin; // with its first entry
    std::vector<BookPage> pages;
    QDate next = begin;
    const auto isKnown = [&] {
        if (pages.empty())
            return false;
        const BookPage &first = pages.front();
        const bool isMonthRead = next > first.month.LastDayDate() && (!read.entries.empty() || !mayBeginLater);
        return isMonthRead || first.first + size_t(first.count) < read.entries.size();
    };
    for (int days = 1; !isKnown() && next <= m_last; days = std::min(4 * days, 31)) {
        const QDate used = !isVatRegister(read.heading.book) ? nextUsedDay(next)
            : mayBeginLater && read.entries.empty()
            ? firstRegisterDay(read.heading.book, next, m_last, read.heading.options)
            : nextUsedDay(next, "KSIEGVAT", "Data Vat");
        const QDate end = std::min(lastOf(used, days), EndOfMonthDate(used)); // a page holds one month
        read.add(used, end, m_pageLines);
        pages = cutPages(read.entries, rulesFor(read.entries));
        next = end.addDays(1);
    }
    if (pages.empty())
        return;
    BookPage page = pages.front();
    if (begin != m_first)
        page.number = 0;
    const PageName name = pageNameOf(read.heading, page.month);
    const int document = printout.addDocument(monthName(page.month));
    printout.addLater("_first", document, 1, plainText(name.title.text()),
                      [text = read.textOf(page, name.title)] { return text; });
}

void BookReading::addPages(Printout &printout)
{
    const std::vector<BookEntry> &entries = m_read->entries;
    const RegisterHeading &heading = m_read->heading;
    const std::vector<BookPage> pages = cutPages(entries, rulesFor(entries));
    if (pages.empty())
        throw Error("Wybrany okres jest wcześniejszy od pierwszego miesiąca księgi.");
    if (heading.book == Book::Ledger)
        checkAdvertising(std::span(entries).subspan(
            pages.front().first, pages.back().first + size_t(pages.back().count) - pages.front().first));
    printout.clearDocuments(); // the first page was shown until now
    std::optional<PageName> name;
    for (const BookPage &page : pages) {
        if (!name || page.firstLp == 1)
            name = pageNameOf(heading, page.month);
        const int document = printout.addDocument(monthName(page.month));
        printout.addLater(name->prefix, document, 1, plainText(name->title.text()),
                          [read = m_read, page, title = name->title] { return read->textOf(page, title); });
    }
}
