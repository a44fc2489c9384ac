/*
 * Times the storing of one document: a ledger entry, a depreciation, a payment of an invoice and a
 * sale, each once after a simulated restart and once more straight after. storeDocument() opens
 * CashBooks, restarts where asked, looks up an unpaid instalment and only then times the call. The
 * store functions take no arguments, so payInvoice() gets that instalment through a variable of
 * the namespace.
 */
#include "cash/dtmkasa.h"
#include "internal/generated.h"
#include "internal/posting.h"
#include "ledger/booking.h"
#include "oldbooks.h"
#include "sale.h"
#include <benchmark/benchmark.h>

// The first document that is stored after a start of the program, in books of five years with 100,000 documents each,
// and the next one. None may take longer than 100 milliseconds.

namespace {

/// As the user starts the program in the morning.
void startAgain(OldBooks &books)
{
    // Windows and settings are shut before the database is reopened, then all is built up again:
    // settings, data modules, firm, month, tables. The tables come last, so they open for the
    // chosen firm and outside the timing.
    deleteWindows();
    userIni(1).close();
    books.db.reopen();
    userIni(1).open(session().binFile("user1.ini"));
    DataModules::makeKept();
    SetCurrentFirm(1);
    workIn(12);
    OpenAllTables();
}

void storeEntry()
{
    bookEntry({.entered = QDate(lastYear, 12, 31), .number = "DW", .positions = {{.column = 13, .amount = 50}}});
}

void storeDepreciation()
{
    // Both steps are in the time: the document is stored first, and its new id is what gets
    // booked.
    bookInternalDocument(storeInternalDocument({.kind = InternalKind::Depreciation,
                                                .date = QDate(lastYear, 12, 31),
                                                .event = eventNamed("Amortyzacja"),
                                                .positions = {{.column = 13, .amount = 50}}})
                             .id);
}

int instalment = 0; ///< that nobody has paid

void payInvoice()
{
    bookCashItems(
        {{.report = 901, .date = QDate(lastYear, 12, 31).startOfDay(), .payments = {{.payment = instalment}}}});
}

struct CashBooks : OldBooks {
    CashBooks()
    {
        storeUncounted(R"(INSERT INTO firm."DOCTYPE"("@I","Nazwa","Rodzaj","@IWaluta","Uklad","Pierwszy","Wroku",
                                                     "UkladKP","PierwszyKP","WrokuKP")
                          VALUES(901,'KASA',7,1,'RK/#',1,?1,'KP #',1,?1))",
                       {lastYear});
        // The report runs from the start of 1 December to the end of 31 December, so the payment
        // that payInvoice() dates at the start of the 31st falls in it.
        storeUncounted(R"(INSERT INTO firm."KASA"("@I","@IKasa","Rodzaj","@IWaluta","Od","Do")
                          VALUES(901,901,0,1,?1,?2))",
                       {QDate(lastYear, 12, 1).startOfDay(), QDate(lastYear, 12, 31).endOfDay()});
    }
};

void storeDocument(benchmark::State &state, void (*store)(), bool isFirst)
{
    auto &books = openBooksOf<CashBooks>();
    if (isFirst)
        startAgain(books);
    // Looked up in each case, as an earlier payInvoice() may have settled the last one found.
    instalment = database().value(R"(SELECT max("@I") FROM firm."PLATNOSC" WHERE "@IKP" IS NULL)").toInt();
    for (auto _ : state)
        store();
}

const bool registered = [] {
    using Store = void (*)();
    for (const auto &[name, store] :
         std::initializer_list<std::pair<std::string, Store>>{{"bookEntry", storeEntry},
                                                              {"bookInternalDocument", storeDepreciation},
                                                              {"payInvoice", payInvoice},
                                                              {"typeSale", storeSale}})
        for (const auto &[when, isFirst] : {std::pair{"/first", true}, {"/next", false}})
            benchmark::RegisterBenchmark(("entry/" + name + when).c_str(), storeDocument, store, isFirst)
                ->Iterations(1)
                ->MeasureProcessCPUTime()
                ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
