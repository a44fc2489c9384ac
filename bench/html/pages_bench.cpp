/*
 * Measures how long a form page takes to appear, how long a ledger page takes to lay out, and what
 * writing 500 ledger pages to a PDF costs in time and memory. The printouts are made before the
 * timed loops; inside them the pages go through Sheets, to an image in showForm and to writePdf in
 * printLedger. main sets up Qt before any benchmark runs.
 */
#include "print/forms/sample.h"
#include "print/paper/pdf.h"
#include <QFile>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <benchmark/benchmark.h>

// What users wait for: a dense official form on the screen, and the ledger of a year as one file.

namespace {

/// Reads, lays out and paints a page, as the preview does for each.
void showForm(benchmark::State &state)
{
    Printout printout(219);
    WriteVAT7_12Page1(printout, 1, samplePrint(219, sampleVatRow(2012, 4)));
    const PrintoutPage &page = printout.documents()[0].pages[0];
    Sheets sheets(printout);
    QImage screen(sheets.paper(page).toSize() * 1.5, QImage::Format_RGB32);
    for (auto _ : state) {
        const HtmlPage laidOut = sheets.layOut(page);
        screen.fill(Qt::white);
        // Ends with each round, so the next fill finds no painter at work on the image.
        QPainter painter(&screen);
        painter.scale(1.5, 1.5);
        sheets.paintContent(painter, laidOut, 0);
    }
}
BENCHMARK(showForm)->Unit(benchmark::kMillisecond);

double memory() // megabytes in use
{
    QFile status("/proc/self/status");
    // A line such as "VmRSS: 204800 kB" loses its label, and its first word divided by 1024 gives
    // 200.
    if (status.open(QIODevice::ReadOnly))
        for (const QByteArray &line : status.readAll().split('\n'))
            if (line.startsWith("VmRSS:"))
                return line.mid(6).simplified().split(' ')[0].toDouble() / 1024;
    return 0;
}

Printout ledger(int pages)
{
    Printout printout(212, {.landscape = true});
    for (int number = 1; number <= pages; ++number) {
        Page page(printout, "_ks", printout.addDocument("Styczeń 2020"));
        page.head("Księga");
        WriteVat7PageStyles(page, "#bcbcbc");
        page.body();
        page.line("<TABLE width=\"100%\" frame=\"void\" cellspacing=0 cellpadding=0>");
        for (int line = 0; line < 44; ++line) {
            page.line("<TR>");
            // Page 1 runs from 1000 to 1703 grosze and page 2 starts at 2000, so no amount in the
            // ledger comes twice.
            for (int column = 0; column < 16; ++column)
                page.cell({.css = "stylLT", .align = "right", .bg = FixedBgWhite},
                          div("Naglowek", amountHtml(Currency::fromGrosze(number * 1000 + line * 16 + column))));
            page.line("</TR>");
        }
        page.line("</TABLE>");
        page.save();
    }
    return printout;
}

/// Reads and lays out one page of the ledger.
void layOutLedgerPage(benchmark::State &state)
{
    const Printout printout = ledger(1);
    for (auto _ : state)
        benchmark::DoNotOptimize(Sheets(printout).layOut(printout.documents()[0].pages[0]).sheetCount());
}
BENCHMARK(layOutLedgerPage)->Unit(benchmark::kMillisecond);

void printLedger(benchmark::State &state)
{
    const Printout printout = ledger(500);
    for (auto _ : state) {
        Sheets sheets(printout);
        const PrintRun run = sheets.run({.document = -1});
        double early = 0, late = 0;
        writePdf(sheets, run, printout.workFolder() + "/ledger.pdf", "Księga", protectedPdf, [&](const Side &side) {
            // Two readings tell whether memory grows with the number of pages. One stays 0 if no
            // side has its number.
            if (side.number == 50)
                early = memory();
            if (side.number == 500)
                late = memory();
            return true;
        });
        state.counters["MB_at_50_pages"] = early;
        state.counters["MB_at_500_pages"] = late;
    }
}
BENCHMARK(printLedger)->Unit(benchmark::kSecond)->Iterations(1);

} // namespace

int main(int argc, char **argv)
{
    // Qt chooses its platform when the application is created, so this must come before; no
    // display is needed then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
