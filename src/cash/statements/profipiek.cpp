// ProfiPIEK: the cash desks and accounts of that program in one file, each line with the name of its own.

#include "base/text.h"
#include "cash/statements/filelines.h"
#include "cash/statements/statement.h"

BankStatement readProfiPiek(const QByteArray &bytes, const StatementTarget &target)
{
    BankStatement statement;
    for (const FileLine &line : linesOf(bytes, CodePage::Mazovia)) {
        if (line.text.isEmpty())
            continue;
        if (line.text.count(u'|') % 2 != 0 || CsvField(line.text, 20).isEmpty())
            refuseCutFile(line.number);
        const auto field = [&line](int number) { return CsvField(line.text, number).trimmed(); };
        ++statement.lines;
        StatementEntry entry{.line = line.number, .amount = amountIn(line, field(9))};
        if (entry.amount.isZero())
            entry.amount = -amountIn(line, field(8));
        if (entry.amount.isZero())
            ++statement.empty;
        if (entry.amount.isZero() || field(5) != target.name)
            continue;
        if (field(20).toUpper() != u"PLN")
            refuseLine(line.number, otherCurrency);
        entry.date = dateIn(line, field(13), "yyyyMMdd", 1990, "Niepoprawny odczyt daty ");
        entry.desk = {field(14), field(12).toInt(), field(16).toInt()};
        statement.entries.push_back(entry);
    }
    return statement;
}
