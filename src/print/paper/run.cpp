/*
 * Works out which printed pages a choice takes, in which order and with which numbers. Numbers are
 * given before from, to and parity leave anything out, so a page carries the same number whether
 * it is printed alone or with the rest.
 */
#include "print/paper/run.h"
#include <algorithm>
#include <array>

namespace {

bool passes(Parity parity, int number)
{
    return parity == Parity::All || (number % 2 == 0) == (parity == Parity::Even);
}

} // namespace

bool isBook(const Printout &printout)
{
    constexpr std::array kinds = {212, 213, 214, 216, 217, 218, 249, 250, 251, 252, 259, 269};
    // Kinds above 1000 count as the kind 1000 below them: 1212 is treated as 212.
    return std::ranges::find(kinds, printout.kind > 1000 ? printout.kind - 1000 : printout.kind) != kinds.end();
}

std::vector<const PrintoutPage *> chosenPages(const Printout &printout, const PrintChoice &choice)
{
    std::vector<const PrintoutPage *> pages;
    // The callback runs for each page file in the range of documents and files, before from, to
    // and parity are looked at. So the files whose printed pages are left out are listed too:
    // their counts are needed for the numbering.
    printRun(printout, choice, [&pages](const PrintoutPage &page) {
        pages.push_back(&page);
        return 1;
    });
    return pages;
}

PrintRun printRun(const Printout &printout, const PrintChoice &choice, const SheetCount &sheets)
{
    const auto &all = printout.documents();
    const size_t first = choice.document < 0 ? 0 : size_t(choice.document);
    // A place behind the last document gives an empty range.
    const size_t end = choice.document < 0 ? all.size() : std::min(all.size(), first + 1);
    const bool fill = choice.fillDuplex && choice.parity == Parity::All;
    const bool byTitle = isBook(printout);

    PrintRun run;
    for (size_t d = first; d < end; ++d) {
        const PrintoutDocument &document = all[d];
        std::vector<Side> sides;
        const int pageEnd = std::min(choice.pageTo, int(document.pages.size()));
        for (int p = std::max(choice.pageFrom, 1); p <= pageEnd; ++p) {
            const PrintoutPage &page = document.pages[size_t(p - 1)];
            for (int sheet = 0, count = sheets(page); sheet < count; ++sheet)
                sides.push_back({&document, &page, sheet, ++run.total, int(sides.size()) + 1, 0});
        }

        // The first document is tested first, so there is always one before it when titles are
        // compared.
        const bool beginsSheet = d == first || !byTitle || document.title != all[d - 1].title;
        bool begun = false;
        for (Side &side : sides) {
            side.documentTotal = int(sides.size());
            if (side.number < choice.from || side.number > choice.to || !passes(choice.parity, side.number))
                continue;
            // After 3 sides an empty one is added, and the document begins as the fifth, on a
            // front. The empty side isn't counted in the total.
            if (fill && beginsSheet && !begun && run.sides.size() % 2)
                run.sides.push_back({});
            begun = true;
            run.sides.push_back(side);
        }
    }
    return run;
}

// From 2 to 5 with odd numbers, 3 and 5 pass; three copies make 6.
int sheetsFor(const PrintChoice &choice)
{
    int pages = 0;
    for (int number = choice.from; number <= choice.to; ++number)
        pages += passes(choice.parity, number);
    return pages * choice.copies;
}
