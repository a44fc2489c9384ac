/*
 * Turns a choice of book and months into a named printout and shows it. The ledger and VAT paths
 * settle the period, from the session's dates or from the options, and go through makeBook, which
 * names the printout before addBookPages fills it; the VAT path first refuses a period with mixed
 * VAT settings. The monthly summary goes its own way: it reads the entries from January on at once
 * and writes them as one document. What is shown passes through one helper that turns off the
 * common header.
 */
#include "print/books/books.h"
#include "base/dates.h"
#include "base/errors.h"
#include "base/formats.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "data/typednow.h"
#include "entries/vatperiods.h"
#include "print/books/ledgerpages.h"

namespace {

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
            + ", Deklaracja=" + (vatDeclarationOf(month) == VatDeclaration::Monthly ? "miesięczna" : "kwartalna");
    };
    // The first month is the yardstick, so a change that is later undone is found as well as a
    // lasting one. For November to January, December and January are both held against November.
    const QString first = inWords(StartOfMonthDate(from));
    for (QDate month = StartOfMonthDate(from).addMonths(1); month <= to; month = month.addMonths(1)) {
        const QString other = inWords(month);
        // Cuts off the date before the first colon, which differs from month to month, so that
        // only the VAT settings are compared.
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

} // namespace

Printout makeBook(Book book, const BookPeriod &period, const RegisterOptions &options)
{
    Printout printout(int(book), {.landscape = book != Book::Revenue});
    nameAfter(printout, period.from, period.to);
    // Taken from the first month alone; PrintVatRegister has checked beforehand that the other
    // months agree with it.
    const bool quarterly = isVatRegister(book) && vatDeclarationOf(period.from) != VatDeclaration::Monthly;
    const QString branch = options.branch < 0
        ? QString()
        : database().value(R"(SELECT "Rejestr" FROM firm."REJKS" WHERE "@I"=?)", {options.branch}).toString();
    addBookPages(printout, {book, quarterly, branch, options}, period);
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
    // The sums run from January, whatever month the period begins in: for March to May 2026 the
    // entries of 1 January to 31 May are read, and the file name says "2026-01 - 2026-05".
    const TRokMiesiac last = TRokMiesiac::of(periodOfWork().to);
    askAboutTyping(QDate(last.rok, 1, 1), last.LastDayDate());
    const std::vector<BookEntry> entries = readBook(book, QDate(last.rok, 1, 1), last.LastDayDate());
    Printout printout(int(book), PageSettings{.landscape = true});
    nameAfter(printout, QDate(last.rok, 1, 1), last.firstDayDate());
    printout.addDocument();
    (book == Book::LedgerSummary ? WriteLedgerSummary : WriteRevenueSummary)(printout, last, entries);
    show(std::move(printout));
}
