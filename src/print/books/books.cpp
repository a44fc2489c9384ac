#include "print/books/books.h"
#include "base/clock.h"
#include "base/dates.h"
#include "base/errors.h"
#include "base/formats.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "data/dm.h"
#include "ledger/vatperiods.h"
#include "print/books/frame.h"
#include "print/books/ledgerpages.h"
#include "print/books/registerlayout.h"
#include "print/books/registerpages.h"
#include <algorithm>
#include <memory>

namespace {

PageSettings bookSettings(Book book)
{
    PageSettings settings;
    settings.landscape = book != Book::Revenue;
    return settings;
}

/// How many lines a page holds under headings and over sums, at the size of its letters. Registers have one sum less
/// than the ledger, but for those of sales in a quarter.
int pageLines(Book book, const PageSettings &settings, bool shortForm, bool quarterly)
{
    const int size = settings.fontSize < 10 ? std::max(settings.fontSize - 1, 1) : settings.fontSize;
    const double lines = 10. / size * (book == Book::Revenue ? 140 / 3. : 44);
    const bool quarterOfSales = quarterly && (book == Book::SalesVat || book == Book::ForeignSalesVat);
    const int more = book == Book::Revenue ? 2 : isVatRegister(book) && !quarterOfSales ? 1 : 0;
    return int(lines) + more - (shortForm ? 1 : 0);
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
QDate firstEntry(Book book, const BookPeriod &period, const std::vector<BookEntry> &entries)
{
    if (!entries.empty() || isVatRegister(book))
        return entries.empty() ? QDate() : entries.front().date;
    return database()
        .value(R"(SELECT "Data wpisu" FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ? AND ? AND "Lp" IS NOT NULL
                  ORDER BY "Data wpisu","@I" LIMIT 1)",
               {period.to, YearEndDate(period.to)})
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

BookRules rulesOf(Book book, const BookPeriod &period, const std::vector<BookEntry> &entries, bool quarterly)
{
    const QDate opening = bookOpeningDay(startOfFirm(), period.from, period.to, firstEntry(book, period, entries));
    BookRules rules;
    rules.from = TRokMiesiac::of(std::max(StartOfMonthDate(period.from), opening));
    rules.to = TRokMiesiac::of(lastDayPrinted(period, entries));
    if (isVatRegister(book)) {
        rules.restart = quarterly ? BookRules::Restart::Quarter : BookRules::Restart::Month;
        rules.opening = std::max(TRokMiesiac::of(opening), TRokMiesiac::of(firstDayRead(book, period.from, quarterly)));
    } else {
        rules.opening = TRokMiesiac::of(opening);
        if (DM().CurrentFirmValue("W roku").toInt() == period.from.year())
            rules.firstPage = std::max(DM().CurrentFirmValue("Pierwsza strona").toInt(), 1);
    }
    return rules;
}

BookPeriod periodOfWork()
{
    const WorkDates &dates = session().dates();
    if (!dates.periodBegin.isValid())
        throw Error("Wybierz najpierw odpowiedni okres.");
    return {dates.periodBegin, dates.periodEnd, dates.periodKind == WholeYear};
}

/// A register is that of a VAT payer who declares monthly, or quarterly; it can't change within.
void checkOneVatStatus(QDate from, QDate to)
{
    const auto inWords = [](QDate month) {
        return formatDate(month) + ": Vat=" + (VatStatusAt(month).vatPayer ? "tak" : "nie")
            + ", Deklaracja=" + (VatDeclarationOf(month) == VatDeclaration::Monthly ? "miesięczna" : "kwartalna");
    };
    const QString first = inWords(StartOfMonthDate(from));
    for (QDate month = StartOfMonthDate(from).addMonths(1); month <= to; month = month.addMonths(1)) {
        const QString other = inWords(month);
        if (other.section(u':', 1) != first.section(u':', 1))
            throw Error("Nie można wydrukować rejestru, gdyż w wybranym okresie (" + formatDate(from) + " - "
                        + formatDate(to) + ") występują różne rodzaje parametrów VAT (okno FIRMY zakładka "
                        + "USTAWIENIA-VAT), tj.:\r" + first + "\r" + other
                        + "\r\rProszę wybrać odpowiedni okres i spróbować ponownie.");
    }
}

/// Whose books of which months a file holds: "… 2026-11 ABC", "… 2026 ABC".
void nameAfter(Printout &printout, QDate from, QDate to)
{
    const auto month = [](QDate day) { return day.toString("yyyy-MM"); };
    const bool year = from.year() == to.year() && from.month() == 1 && to.month() == 12;
    const QString period = year    ? QString::number(from.year())
        : month(from) == month(to) ? month(from)
                                   : month(from) + " - " + month(to);
    printout.fileName = printout.name() + ' ' + period + ' ' + session().firm().name.trimmed();
}

void show(Printout printout)
{
    printout.frame.header = false; // each page has its own
    ShowPrintout(std::move(printout));
}

/// What the pages of a book are written from, when somebody turns to them.
struct ReadBook {
    RegisterHeading heading;
    QString firm;
    PageColours colours;
    std::vector<BookEntry> entries;
    TextColumns texts;

    void measure(int pageLines)
    {
        if (heading.book == Book::Ledger)
            measureLedger(entries, texts, pageLines);
        else if (heading.book == Book::Revenue)
            measureRevenue(entries, texts);
        else
            measureRegister(entries, heading, texts);
    }
    QString textOf(const BookPage &page, const Html &title)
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
};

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

} // namespace

Printout makeBook(Book book, const BookPeriod &period, const RegisterOptions &options)
{
    Printout printout(int(book), bookSettings(book));
    nameAfter(printout, period.from, period.to);
    const bool quarterly = isVatRegister(book) && VatDeclarationOf(period.from) != VatDeclaration::Monthly;
    const QString branch = options.branch < 0
        ? QString()
        : database().value(R"(SELECT "Rejestr" FROM firm."REJKS" WHERE "@I"=?)", {options.branch}).toString();
    const RegisterHeading heading{book, quarterly, branch, options};
    const QDate firstDay = options.laterPeriods ? period.from : firstDayRead(book, period.from, quarterly);
    const auto read =
        std::make_shared<ReadBook>(ReadBook{.heading = heading,
                                            .firm = session().firm().name,
                                            .colours = printout.settings.colours,
                                            .entries = readBook(book, firstDay, lastDayRead(book, period), options),
                                            .texts = textsOf(heading, firstDay, printout.settings)});
    std::vector<BookEntry> &entries = read->entries;

    BookRules rules = rulesOf(book, period, entries, quarterly);
    rules.byMonths = !options.laterPeriods;
    rules.pageLines = pageLines(book, printout.settings, options.shortForm, quarterly);
    read->measure(rules.pageLines);

    const std::vector<BookPage> pages = cutPages(entries, rules);
    if (pages.empty())
        throw Error("Wybrany okres jest wcześniejszy od pierwszego miesiąca księgi.");
    if (book == Book::Ledger)
        checkAdvertising(std::span(entries).subspan(
            pages.front().first, pages.back().first + size_t(pages.back().count) - pages.front().first));
    std::optional<PageName> name;
    for (const BookPage &page : pages) {
        if (!name || page.firstLp == 1)
            name = pageNameOf(heading, page.month);
        const int document =
            printout.addDocument(MonthName(page.month.miesiac) + u' ' + QString::number(page.month.rok));
        printout.addLater(name->prefix, document, 1, plainText(name->title.text()),
                          [read, page, title = name->title] { return read->textOf(page, title); });
    }
    return printout;
}

void PrintLedgerPages(Book book)
{
    show(makeBook(book, periodOfWork(), {}));
}

void PrintVatRegister(Book book, const RegisterOptions &options)
{
    const BookPeriod period = options.from.isValid() ? BookPeriod{options.from, options.to} : periodOfWork();
    checkOneVatStatus(period.from, period.to);
    show(makeBook(book, period, options));
}

void PrintLedgerSummary(Book book)
{
    const TRokMiesiac last = TRokMiesiac::of(periodOfWork().to);
    const std::vector<BookEntry> entries = readBook(book, QDate(last.rok, 1, 1), last.LastDayDate());
    Printout printout(int(book), PageSettings{.landscape = true});
    nameAfter(printout, QDate(last.rok, 1, 1), last.FirstDayDate());
    printout.addDocument();
    (book == Book::LedgerSummary ? WriteLedgerSummary : WriteRevenueSummary)(printout, last, entries);
    show(std::move(printout));
}
