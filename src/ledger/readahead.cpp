#include "ledger/readahead.h"

#include "core/remembered.h"
#include "core/session.h"
#include "ledger/keptsums.h"

bool readBooksAhead(QDeadlineTimer end)
{
    const QString folder = database().firmFolder();
    if (folder.isEmpty() || database().inTransaction() || !MonthSums::areKept(folder))
        return false;
    const int year = WorkingDate().year(); // the year before tells the share of taxed sales
    return keptRegisters(RegisterPart::Entries).readAhead(folder, year, end)
        || keptRegisters(RegisterPart::DebtCorrections).readAhead(folder, year, end)
        || keptColumns().readAhead(folder, year, end)
        || keptRegisters(RegisterPart::Entries).readAhead(folder, year - 1, end)
        || keptRegisters(RegisterPart::DebtCorrections).readAhead(folder, year - 1, end);
}
