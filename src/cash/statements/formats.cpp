#include "cash/statements/formats.h"

#include "base/errors.h"
#include "base/formats.h"
#include "base/text.h"
#include "cash/importcontractor.h"
#include "core/messages.h"
#include <algorithm>
#include <map>

static const StatementFormat formats_[]{
    {"Multibank (MT940)", readMt940, OperationMark::StatementNumber},
    {"VideoTEL", readVideoTel, OperationMark::NumberAndTexts},
    {"Raiffeisen", readRaiffeisen, OperationMark::Texts},
    {"PBSBank", readPbs, OperationMark::Number, true, "z zerową kwotą lub walutą inną niż PLN"},
    {"BZWBK", readBzwbk, OperationMark::LastNumber, true, "z zerową kwotą lub walutą inną niż PLN",
     "W obecnej wersji programu importowane mogą być wyłącznie przelewy w PLN, natomiast w podanym pliku walutą "
     "jest: "},
    {"ProfiPIEK", readProfiPiek, OperationMark::Nothing, true, "z zerową kwotą", nullptr, true},
};

const StatementFormat &statementFormat(const QString &system)
{
    const auto *format = std::ranges::find(formats_, system, &StatementFormat::system);
    if (format == std::end(formats_))
        throw Error("Błąd w definicji systemów bankowych");
    return *format;
}

CodePage lettersOf(const QString &system, const QByteArray &bytes)
{
    const StatementFormat &format = statementFormat(system);
    return format.forDesks ? CodePage::Mazovia : format.read == readMt940 ? mt940Letters(bytes) : CodePage::Latin2;
}

void checkAccounts(const BankStatement &statement, const StatementFormat &format, const QString &ownAccount)
{
    const QString own = DigitsOnly(ownAccount);
    for (const BankStatement::Account &account : statement.accounts) {
        const QString digits = DigitsOnly(account.number);
        if (own.isEmpty() || (!own.contains(digits) && !digits.contains(own)))
            throw Error("Podany plik dotyczy konta \r\n" + account.number
                        + "\r\nnatomiast edytowany raport dotyczy konta " + own);
        if (!account.currency.isEmpty() && account.currency != u"PLN")
            throw Error(format.otherCurrency ? format.otherCurrency + account.currency : otherCurrency);
    }
}

/// "\r\nŁączna liczba …": what a file holds beside the payments of this report.
static QString countsOf(const BankStatement &statement, const StatementFormat &format, int inside)
{
    const auto line = [](const QString &what, int count) {
        return QString("\r\nLiczba pozycji %1%2.").arg(what).arg(count);
    };
    const QString inFile = inside == 0 ? "w pliku " : "";
    return QString("\r\nŁączna liczba pozycji w pliku: %1, w tym:").arg(statement.lines)
        + (inside == 0 ? QString() : line("do odczytu w ramach bieżącego raportu ", inside))
        + line(inFile + "z niezgodną datą: ", int(statement.entries.size()) - inside)
        + line((format.forDesks ? inFile : "w pliku ") + format.emptyLines + ": ", statement.empty);
}

void keepInside(BankStatement &statement, const StatementFormat &format, const StatementReport &report, QDate closed)
{
    std::vector<StatementEntry> &entries = statement.entries;
    const auto dayOf = [](const StatementEntry &entry) { return entry.date.date(); };
    const auto isOutside = [&](const StatementEntry &entry) {
        return dayOf(entry) < report.from.date() || dayOf(entry) > report.to.date();
    };
    const int inside = int(entries.size() - std::ranges::count_if(entries, isOutside));
    if (format.partly && inside == 0) {
        InfoMsg("Wybrany plik nie zawiera żadnych operacji w ramach bieżącego raportu (" + report.name + ")."
                + countsOf(statement, format, 0));
        throw AbortError();
    }
    if (entries.empty()) {
        InfoMsg("Wybrany plik nie zawiera żadnych operacji bankowych.");
        throw AbortError();
    }
    if (format.partly && inside < int(entries.size())) {
        if (!userAgrees("Wybrany plik zawiera pozycje z datą spoza zakresu dat raportu. "
                        + countsOf(statement, format, inside) + "\r\n Czy chcesz odczytać plik?"))
            throw AbortError();
        std::erase_if(entries, isOutside);
    }
    const auto [first, last] = std::ranges::minmax(entries, {}, dayOf);
    if (inside < int(entries.size())) {
        ErrorMsg("W podanym pliku znajdują się operacje z okresu " + formatDate(dayOf(first)) + " - "
                 + formatDate(dayOf(last)) + ", a zakres dat bieżącego raportu to " + formatDate(report.from.date())
                 + " - " + formatDate(report.to.date()) + ".");
        throw AbortError();
    }
    if (closed.isValid() && dayOf(first) <= closed) {
        ErrorMsg("W podanym pliku znajdują się operacje z zamkniętego już okresu.");
        throw AbortError();
    }
}

KnownOperation operationOf(const StatementEntry &entry)
{
    return {entry.date.date(), entry.amount, entry.otherSide(), entry.number, entry.texts};
}

QString toText(const KnownOperation &operation)
{
    return QStringList{operation.day.toString(Qt::ISODate), operation.amount.toString(), operation.otherSide,
                       operation.number, operation.texts}
        .join('\n');
}

KnownOperation operationFrom(const QString &text)
{
    const auto line = [&text](int number) { return text.section('\n', number, number); };
    return {QDate::fromString(line(0), Qt::ISODate), Currency::fromText(line(1)).value_or(0), line(2), line(3),
            text.section('\n', 4)};
}

std::vector<bool> readBefore(const std::vector<StatementEntry> &entries, const std::vector<KnownOperation> &known,
                             OperationMark mark)
{
    using Key = std::tuple<QDate, qint64, QString>;
    std::multimap<Key, const KnownOperation *> left;
    for (const KnownOperation &operation : known)
        left.emplace(Key{operation.day, operation.amount.raw(), accountDigits(operation.otherSide)}, &operation);

    const auto isMeant = [mark](const StatementEntry &entry, const KnownOperation &operation) {
        const auto lastNumber = [](const QString &number) { return number.section(u'/', 1); };
        switch (mark) {
        case OperationMark::Number:
        case OperationMark::StatementNumber:
            return entry.number == operation.number;
        case OperationMark::LastNumber:
            return lastNumber(entry.number) == lastNumber(operation.number);
        case OperationMark::Texts:
        case OperationMark::NumberAndTexts:
            return operation.texts.contains(entry.texts); // a user may have added his own
        case OperationMark::Nothing:
            return true;
        }
        return false;
    };
    std::vector<bool> before;
    for (const StatementEntry &entry : entries) {
        const Key key{entry.date.date(), entry.amount.raw(), accountDigits(entry.otherSide())};
        auto [operation, end] = left.equal_range(key);
        while (operation != end && !isMeant(entry, *operation->second))
            ++operation;
        before.push_back(operation != end);
        if (before.back())
            left.erase(operation);
    }
    return before;
}
