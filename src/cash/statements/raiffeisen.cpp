// Raiffeisen: payments received on accounts that the bank keeps for each payer of a firm.

#include "base/errors.h"
#include "base/text.h"
#include "cash/statements/filelines.h"
#include "cash/statements/statement.h"
#include <algorithm>

static const QString ownBank = QStringLiteral("17501312");

static StatementEntry paymentOf(const FileLine &line, const QStringList &fields, bool inGrosze, const QString &file)
{
    StatementEntry entry{.line = line.number, .number = file};
    const QString account = StripSeparators(fields[6]);
    if (account.mid(2, ownBank.size()) != ownBank)
        throw Error(QString("Linia nr:%1\r\nLinia nie zawiera prawidłowego konta bankowego").arg(line.number));
    entry.account = accountOf(account);
    if (entry.account.isEmpty())
        refuseLine(line.number, "Podany plik nie zawiera prawidłowego konta bankowego");
    entry.date = dateIn(line, fields[1], "yyyyMMdd", 2010, "Niepoprawny odczyt daty ");
    entry.amount = amountIn(line, fields[2]);
    if (inGrosze && (fields[2].contains(u'.') || fields[2].contains(u',')))
        refuseLine(line.number, "Niepoprawna kwota " + fields[2] + ": w takim pliku kwoty są w groszach");
    if (inGrosze)
        entry.amount = entry.amount.share(1, 100, 2);
    entry.texts = QString(fields[11]).replace(u'|', QStringLiteral("\r\n"));
    entry.description = QString(fields[11]).replace(u'|', u' ');
    return entry;
}

/// The first or last line counts the payments, and the last one adds them up.
static void checkSums(const FileLine &line, const QString &count, const QString &sum,
                      const std::vector<StatementEntry> &payments)
{
    Currency all;
    for (const StatementEntry &payment : payments)
        all += payment.amount;
    if ((!count.isEmpty() && count.toInt() != int(payments.size()))
        || (!sum.isEmpty() && amountIn(line, sum).share(1, 100, 2) != all))
        refuseCutFile(line.number);
}

BankStatement readRaiffeisen(const QByteArray &bytes, const StatementTarget &target)
{
    BankStatement statement;
    const std::vector<FileLine> lines = linesOf(bytes);
    bool longRecords = false; // two fields stand before each record, and amounts are in zł
    QString announced; ///< how many there are
    qsizetype width = 12; ///< fields of a record
    for (const FileLine &line : lines) {
        if (line.text.isEmpty())
            continue;
        QStringList fields = quotedFields(line, 1);
        if (line.number == 1 && fields[0] != u"110") {
            longRecords = fields[0] == u"01" && fields.value(1) == ownBank;
            announced = fields.value(longRecords ? 4 : 2);
            continue;
        }
        ++statement.lines;
        if (fields[0].size() != (longRecords ? 2 : 3) || DigitsOnly(fields[0]) != fields[0])
            refuseCutFile(line.number); // its begin is missing
        if (longRecords && fields[0] != u"02")
            checkSums(line, fields.value(1), {}, statement.entries);
        if (longRecords)
            fields = fields.mid(2);
        if (fields.value(0) == u"999")
            checkSums(line, fields.value(3), fields.value(2), statement.entries);
        if (fields.value(0) != u"110")
            continue;
        if (fields.size() < width)
            refuseCutFile(line.number);
        width = fields.size();
        statement.entries.push_back(paymentOf(line, fields, !longRecords, target.file));
    }
    if (!lines.empty())
        checkSums(lines.back(), announced, {}, statement.entries);
    // All payments of one payer stand together.
    std::ranges::stable_sort(statement.entries, {}, &StatementEntry::account);
    return statement;
}
