/*
 * Fills the kept sums of months in small portions, the most needed first: this year's registers
 * and columns, then last year's registers, then older years backwards. Each `readAhead` answers
 * whether something is left, and the first that says so ends the call, so the next call goes
 * through the same order again.
 */
#include "ledger/readahead.h"

#include "core/remembered.h"
#include "core/session.h"
#include "ledger/keptsums.h"

/// Of years before the present one only printouts ask, beside the share of taxed sales.
static bool readYearsAhead(const QString &folder, int year, QDeadlineTimer end)
{
    // The comparison as text leaves out empty dates. An empty ledger gives no date and thus year
    // 0, at which the loop doesn't start.
    const QString sql = QString(R"(SELECT min("Data wpisu") FROM %1."KSIEGA" WHERE "Data wpisu">'1990')");
    const int first = database().value(sql.arg(database().schema(folder))).toDate().year();
    for (; year >= first && first > 0; --year)
        if (keptColumns().readAhead(folder, year, end) || keptColumnsBy(ColumnsBy::Event).readAhead(folder, year, end)
            || keptColumnsBy(ColumnsBy::Contract).readAhead(folder, year, end))
            return true;
    return false;
}

bool readBooksAhead(QDeadlineTimer end)
{
    const QString folder = database().firmFolder();
    if (folder.isEmpty() || database().inTransaction() || !MonthSums::areKept(folder))
        return false;
    const int year = WorkingDate().year(); // the year before tells the share of taxed sales
    static Remembered<std::pair<QString, int>, bool> isAllRead;
    // Taken before the reading, so that the finished state is remembered for the tables as they
    // were at its start.
    const QList<qint64> changes = changesOf({"KSIEGA", "KSIEGPOZ", "KSIEGVAT"});
    if (isAllRead.knows({folder, year}, changes))
        return false;
    const bool isMore = keptRegisters(RegisterPart::Entries).readAhead(folder, year, end)
        || keptRegisters(RegisterPart::DebtCorrections).readAhead(folder, year, end)
        || keptColumns().readAhead(folder, year, end)
        || keptRegisters(RegisterPart::Entries).readAhead(folder, year - 1, end)
        || keptRegisters(RegisterPart::DebtCorrections).readAhead(folder, year - 1, end)
        || readYearsAhead(folder, year, end);
    // Only a complete pass is remembered. Later idle calls then return at once, until a table, the
    // firm or the working year changes.
    if (!isMore)
        isAllRead.get({folder, year}, changes, [] { return true; });
    return isMore;
}
