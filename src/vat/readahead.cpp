#include "vat/readahead.h"

#include "core/opendatabase.h"
#include "core/session.h"
#include "ledger/monthsums.h"
#include "vat/debtcorrections.h"
#include "vat/yearplan.h"

bool readDeclarationsAhead(QDeadlineTimer end)
{
    const QString folder = database().firmFolder();
    if (folder.isEmpty() || database().inTransaction() || !MonthSums::areKept(folder))
        return false;
    return ReadDebtsAhead(planYear(WorkingPeriodEnd().year(), WorkingDate()).open(), end); // in January often last year
}
