// PBSBank and BZWBK: one line for each operation.

#include "base/text.h"
#include "cash/statements/filelines.h"
#include "cash/statements/statement.h"

static const QString wrongDate = QStringLiteral("Niepoprawny odczyt daty ");

BankStatement readPbs(const QByteArray &bytes, const StatementTarget &)
{
    BankStatement statement;
    for (const FileLine &line : linesOf(bytes)) {
        if (line.text.isEmpty())
            continue;
        const QStringList fields = quotedFields(line, 11);
        ++statement.lines;
        StatementEntry entry{.line = line.number, .amount = amountIn(line, fields[4])};
        if (entry.amount.isZero() || fields[5] != u"PLN") {
            ++statement.empty;
            continue;
        }
        entry.account = accountOf(fields[7]);
        if (entry.account.isEmpty() && !fields[7].trimmed().isEmpty())
            refuseLine(line.number, "Podany plik nie zawiera prawidłowego konta bankowego");
        entry.date = dateIn(line, fields[0], "dd-MM-yyyy", 2010, wrongDate);
        entry.number = DigitsOnly(fields[3]);
        entry.texts = DecodeLineBreaks(fields[9] + " - " + fields[10]);
        entry.description = DecodeLineBreaks(fields[9]);
        statement.entries.push_back(entry);
    }
    return statement;
}

/// The bank writes a "|" of a title as it stands: the fields behind it, the amounts among them, would move.
static void joinTitle(QStringList &fields, qsizetype columns)
{
    constexpr int title = 4;
    while (fields.size() > columns)
        fields[title] += '|' + fields.takeAt(title + 1);
}

BankStatement readBzwbk(const QByteArray &bytes, const StatementTarget &)
{
    BankStatement statement;
    qsizetype columns = 0; ///< that the second line names
    for (const FileLine &line : linesOf(bytes)) {
        if (line.number == 1) {
            const QStringList heading = closedFields(line, u'|', 7);
            statement.accounts.push_back({heading[5], heading[6]});
        }
        if (line.number == 2)
            columns = line.text.count(u'|');
        if (line.number <= 2 || line.text.isEmpty())
            continue;
        QStringList fields = closedFields(line, u'|', 14);
        if (columns >= 14)
            joinTitle(fields, columns);
        ++statement.lines;
        StatementEntry entry{.line = line.number, .account = accountOf(fields[5])};
        if (entry.account.isEmpty())
            entry.payer = DecodeLineBreaks(fields[5].trimmed().isEmpty() ? fields[3] : fields[5]).simplified();
        entry.date = dateIn(line, fields[1], "dd-MM-yyyy", 2010, wrongDate);
        // A payment is a payment also where it stands with its minus.
        const Currency received = amountIn(line, fields[11]);
        entry.amount = received.isZero() ? -amountIn(line, fields[10]).abs() : received;
        entry.number = fields[0] + '/' + fields[13];
        entry.texts = DecodeLineBreaks(fields[4] + " - " + fields[3]);
        entry.description = DecodeLineBreaks(fields[3]);
        if (entry.amount.isZero())
            ++statement.empty;
        else
            statement.entries.push_back(entry);
    }
    return statement;
}
