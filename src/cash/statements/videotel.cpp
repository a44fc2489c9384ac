// VideoTEL: an account line "ACC", operations "TRN" and an end "END", with commas between quoted fields.

#include "base/text.h"
#include "cash/statements/filelines.h"
#include "cash/statements/statement.h"

// Builds one entry from a "TRN" line. Field 1 goes into a made-up operation number, fields 2 and 3
// are dates, field 4 is the amount, and the text comes last. The second argument of quotedFields()
// is one more than the highest index read here.
static StatementEntry operationOf(const FileLine &line, const StatementTarget &target)
{
    // The layout is chosen by the year of the target and not by the file: from 2012 on the text is
    // field 8, for 2011 and earlier it is field 7.
    const int textField = target.from.year() > 2011 ? 8 : 7; // where the text stands
    const QStringList fields = quotedFields(line, textField + 1);
    StatementEntry entry{.line = line.number};
    dateIn(line, fields[2], "dd/MM/yyyy"); // of the bank's books; it must be right all the same
    entry.date = dateIn(line, fields[3], "dd/MM/yyyy", 1990, "Niepoprawny odczyt daty ");
    entry.amount = amountIn(line, fields[4]);

    const QString text = fields[textField];
    entry.texts = DecodeLineBreaks(text);
    const QString mark = "Nr operacji:";
    // An account is looked for in the first 32 characters only. Where there is none, the payer's
    // name is taken from the text before the mark, cut to 32 characters.
    entry.account = accountIn(text.left(32));
    if (entry.account.isEmpty())
        entry.payer = DecodeLineBreaks(text.section(mark, 0, 0).left(32)).simplified();
    if (const auto at = text.indexOf(mark); at >= 0)
        entry.number = text.sliced(at + mark.size()).trimmed();
    else
        entry.number = fields[1] + '/' + DigitsOnly(fields[3]) + QString::number(line.number);
    return entry;
}

/// The last line counts the operations and tells the balance after them.
static void checkEnd(const FileLine &line, const BankStatement &statement, std::optional<Currency> balance)
{
    // value() is used below because the count and the balance may be missing; an empty one isn't
    // checked.
    const QStringList end = quotedFields(line, 1);
    // `balance` is a copy of the opening one. An opening of 100.00 with entries of 50.00 and
    // -20.00 must close at 130.00.
    for (const StatementEntry &entry : statement.entries)
        if (balance)
            *balance += entry.amount;
    const QString count = end.value(1), closing = end.value(2);
    if ((!count.isEmpty() && count.toInt() != int(statement.entries.size()))
        || (balance && !closing.isEmpty() && amountIn(line, closing) != *balance))
        refuseCutFile(line.number);
}

BankStatement readVideoTel(const QByteArray &bytes, const StatementTarget &target)
{
    BankStatement statement;
    const std::vector<FileLine> lines = linesOf(bytes);
    // A file without lines counts as ended, so lines.back() below is reached only when there is a
    // line.
    bool ended = lines.empty();
    std::optional<Currency> opening;
    for (const FileLine &line : lines) {
        const QString kind = line.text.section(u',', 0, 0).remove(u'"');
        if (kind == u"ACC") {
            const QStringList fields = quotedFields(line, 5);
            if (DigitsOnly(fields[2]).size() < 12)
                refuseLine(line.number, "Podany plik nie zawiera prawidłowego konta bankowego");
            statement.accounts.push_back({fields[2], fields[4]});
            // The size is 1 only just after the first "ACC" line was added, so later accounts
            // don't replace the opening balance.
            if (fields.size() > 5 && statement.accounts.size() == 1)
                opening = amountIn(line, fields[5]);
        } else if (kind == u"TRN") {
            statement.entries.push_back(operationOf(line, target));
        } else if (kind == u"END") {
            // The check sees the entries read so far, and lines after "END" are not looked at.
            checkEnd(line, statement, opening);
            ended = true;
            break;
        }
    }
    // A missing "END" means a cut file only if an account or an operation was read before.
    if (!ended && !(statement.accounts.empty() && statement.entries.empty()))
        refuseCutFile(lines.back().number);
    if (statement.accounts.empty() && !statement.entries.empty())
        refuseLine(statement.entries.front().line, otherCurrency);
    statement.lines = int(statement.entries.size());
    return statement;
}
