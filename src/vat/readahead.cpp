/*
 * Prepares what a VAT-7 needs from large books, either in idle time up to a deadline or as a list
 * of steps that the caller runs one by one. Neither does anything unless month sums are kept for
 * the firm's folder.
 */
#include "vat/readahead.h"

#include "core/opendatabase.h"
#include "core/session.h"
#include "ledger/keptsums.h"
#include "ledger/vatperiods.h"
#include "vat/debtcorrections.h"
#include "vat/yearplan.h"

bool readDeclarationsAhead(QDeadlineTimer end)
{
    const QString folder = database().firmFolder();
    if (folder.isEmpty() || database().inTransaction() || !MonthSums::areKept(folder))
        return false;
    return ReadDebtsAhead(planYear(WorkingPeriodEnd().year(), WorkingDate()).open(), end); // in January often last year
}

std::deque<std::function<void()>> readingBeforeVat7(int year)
{
    const QString folder = database().firmFolder();
    if (!MonthSums::areKept(folder))
        return {};
    // Each step captures its year or periods by value, since it is run only after this function
    // has returned.
    std::deque<std::function<void()>> steps;
    const MonthSums &registers = keptRegisters(RegisterPart::Entries);
    if (registers.areMissing(folder, year))
        steps.emplace_back([year] { registersOfYear(year); });
    if (registers.areMissing(folder, year - 1))
        steps.emplace_back([year] { TaxedShareOf(session().firm().number, year - 1); });
    if (const std::vector<DeclarationPeriod> open = planYear(year, WorkingDate()).open(); !areDebtsStored(open))
        steps.emplace_back([open] { CorrectVatForBadDebts(open); });
    return steps;
}
