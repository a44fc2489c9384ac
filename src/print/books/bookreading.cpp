#include "print/books/bookreading.h"
#include "base/clock.h"
#include "base/dates.h"
#include "base/errors.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "data/dm.h"
#include "data/typednow.h"
#include "print/books/frame.h"
#include "print/books/ledgerpages.h"
#include "print/books/monthreading.h"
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

/// What the pages of a book are written from, when somebody turns to them.
struct ReadBook {
    RegisterHeading heading;
    QString firm;
    PageColours colours;
    TextColumns texts;
    std::vector<BookEntry> entries;

    void add(QDate from, QDate to, int pageLines); ///< the entries of these days, which follow the others
    QString textOf(const BookPage &page, const Html &title);
};

void ReadBook::add(QDate from, QDate to, int pageLines)
{
    std::vector<BookEntry> added = readBook(heading.book, from, to, heading.options);
    if (heading.book == Book::Ledger)
        measureLedger(added, texts, pageLines);
    else if (heading.book == Book::Revenue)
        measureRevenue(added, texts);
    else
        measureRegister(added, heading, texts);
    entries.insert(entries.end(), std::make_move_iterator(added.begin()), std::make_move_iterator(added.end()));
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
        writeRegisterPage(text, firm, heading, page, entries, texts);
    return text.end();
}

BookRules rulesFor(const RegisterHeading &heading, const BookPeriod &period, const std::vector<BookEntry> &entries)
{
    const Book book = heading.book;
    const QDate firstEntry = !isVatRegister(book)
        ? firstNumberedDay(firstDayRead(book, period.from, heading.quarterly), YearEndDate(period.to))
        : entries.empty() ? QDate()
                          : entries.front().date;
    const QDate opening = bookOpeningDay(startOfFirm(), period.from, period.to, firstEntry);
    BookRules rules;
    rules.byMonths = !heading.options.laterPeriods;
    rules.from = TRokMiesiac::of(std::max(StartOfMonthDate(period.from), opening));
    rules.to = TRokMiesiac::of(lastDayPrinted(period, entries));
    if (isVatRegister(book)) {
        rules.restart = heading.quarterly ? BookRules::Restart::Quarter : BookRules::Restart::Month;
        rules.opening =
            std::max(TRokMiesiac::of(opening), TRokMiesiac::of(firstDayRead(book, period.from, heading.quarterly)));
    } else {
        rules.opening = TRokMiesiac::of(opening);
        if (DM().CurrentFirmValue("W roku").toInt() == period.from.year())
            rules.firstPage = std::max(DM().CurrentFirmValue("Pierwsza strona").toInt(), 1);
    }
    return rules;
}

int rowsOf(Book book, QDate from, QDate to)
{
    const char *sql = isVatRegister(book) ? R"(SELECT count(*) FROM firm."KSIEGVAT" WHERE "Data Vat" BETWEEN ? AND ?)"
                                          : R"(SELECT count(*) FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ? AND ?)";
    return database().value(sql, {from, to}).toInt();
}

} // namespace

void addBookPages(Printout &printout, const RegisterHeading &heading, const BookPeriod &period)
{
    const auto &[book, quarterly, branch, options] = heading;
    const QDate last = lastDayRead(book, period);
    const QDate first = options.laterPeriods ? period.from : firstDayRead(book, period.from, quarterly);
    askAboutTyping(first, last);
    const auto read = std::make_shared<ReadBook>(ReadBook{.heading = heading,
                                                          .firm = session().firm().name,
                                                          .colours = printout.settings.colours,
                                                          .texts = textsOf(heading, first, printout.settings),
                                                          .entries = {}});
    const int lines = pageLines(book, printout.settings, options.shortForm, quarterly);
    QDate end = last;
    if (options.laterPeriods) // one run, in its own order
        read->add(first, last, lines);
    else
        end = readMonths(first, last, rowsOf(book, first, last), printout.name(),
                         [&](QDate from, QDate to) { read->add(from, to, lines); });

    const std::vector<BookEntry> &entries = read->entries;
    BookRules rules = rulesFor(heading, period, entries);
    rules.pageLines = lines;
    if (end < last)
        rules.to = std::min(rules.to, TRokMiesiac::of(end));
    const std::vector<BookPage> pages = cutPages(entries, rules);
    if (pages.empty() && end < last)
        throw AbortError();
    if (pages.empty())
        throw Error("Wybrany okres jest wcześniejszy od pierwszego miesiąca księgi.");
    if (book == Book::Ledger)
        checkAdvertising(std::span(entries).subspan(
            pages.front().first, pages.back().first + size_t(pages.back().count) - pages.front().first));
    std::optional<PageName> name;
    for (const BookPage &page : pages) {
        if (!name || page.firstLp == 1)
            name = pageNameOf(heading, page.month);
        const int document = printout.addDocument(monthText(page.month));
        printout.addLater(name->prefix, document, 1, plainText(name->title.text()),
                          [read, page, title = name->title] { return read->textOf(page, title); });
    }
}
