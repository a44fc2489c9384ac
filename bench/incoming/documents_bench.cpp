// 10,000 documents of an invoicing program come in within a minute, also into full books and a second time.

#include "../limits.h"
#include "base/files.h"
#include "core/session.h"
#include "incoming/documentimport.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include <QElapsedTimer>

namespace {

constexpr int documentCount = 10'000;

/// Sales and purchases of a year with three rows and a payment each, of 2,000 contractors that the firm doesn't know.
QByteArray documents()
{
    std::vector<ImportDocument> documents;
    for (int i = 0; i < documentCount; ++i) {
        // The same i % 2000 makes the name and the NIP, so the five documents of a contractor
        // agree about him.
        const QString who = "Kontrahent " + QString::number(i % 2000);
        ImportDocument d;
        // Numbers divisible by three become purchases: 3,334 of them, against 6,666 sales.
        const bool sale = i % 3 != 0;
        d.kind = sale ? EntryKind::Sale : EntryKind::Purchase;
        // Steps of seven days wrap at 360, so the dates lie between 1 January and 25 December,
        // inside the work period that importDocuments sets.
        d.date = d.other = QDate(2024, 1, 1).addDays(i * 7 % 360);
        d.due = d.date.addDays(14);
        d.number = "FV/" + QString::number(i);
        d.contractor = {.shortName = who, .name = {who + " sp. z o.o.", "Radom"}, .nip = makeNip(i % 2000 + 500'000)};
        d.event = "usługa";
        for (const char *rate : {"23", "8", "5"}) {
            // Document 0 has 100 net in each row, so the rows come to 123, 108 and 105 gross and
            // its payment to 336.
            const Currency net(100 + i % 50), vat = net.share(QString(rate).toInt(), 100, 2);
            d.rows.push_back({.column = sale ? "7" : "10", .net = net, .rate = rate, .vat = vat, .gross = net + vat});
        }
        Currency gross;
        for (const ImportDocument::Row &row : d.rows)
            gross += row.gross;
        d.payments = {{.toPay = gross, .due = d.due, .form = "Przelew"}};
        documents.push_back(d);
    }
    return writeImportText(documents);
}

} // namespace

static void importDocuments(benchmark::State &state)
{
    AgreeingUser user;
    const OpenDatabase db;
    makeBooks(database(), {.contractors = 500, .documents = int(state.range(0)), .year = 2024});
    database().setDurable(true);
    WorkDates dates;
    dates.date = QDate(2024, 12, 31);
    dates.periodBegin = QDate(2024, 1, 1);
    dates.periodEnd = QDate(2024, 12, 31);
    session().setDates(dates);
    session().setFirm({1, "FIRMA", database().firmFolder()});
    replaceFile(session().binFile("program.ini"), "[Firma_1]\r\n"); // as every installation has it
    const QString file = db.folder() + "/import.buf";
    replaceFile(file, documents());
    // Runs one import of the whole file and returns its seconds. Each call has an import object of
    // its own, so the count covers this run alone; if it isn't exactly 10,000 for the expected
    // outcome, the benchmark is marked as failed.
    const auto seconds = [&](DocumentOutcome::What expected) {
        DocumentImport import;
        QElapsedTimer time;
        time.start();
        import.run(file);
        if (import.results.count(expected) != documentCount)
            state.SkipWithError("not all documents came in once");
        return double(time.elapsed()) / 1000;
    };
    for (auto _ : state) {
        // The order matters: the first run brings the documents in, and the second must find them
        // there and skip them. For the same reason there is one iteration, as another would import
        // nothing.
        Limits::atMost(state, "first_s", seconds(DocumentOutcome::Imported), 60);
        Limits::atMost(state, "again_s", seconds(DocumentOutcome::Skipped), 60);
    }
}
BENCHMARK(importDocuments)->Arg(1000)->Arg(100'000)->Iterations(1)->Unit(benchmark::kSecond);

int main(int argc, char **argv)
{
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return Limits::result();
}
