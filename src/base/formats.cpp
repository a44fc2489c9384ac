#include "base/formats.h"

#include "base/errors.h"
#include <QRegularExpression>

static Formats current;

const Formats &formats()
{
    return current;
}

FormatsGuard::FormatsGuard(Formats other) : m_before(std::exchange(current, std::move(other)))
{
}

FormatsGuard::~FormatsGuard()
{
    current = std::move(m_before);
}

QString formatAmount(Currency amount, int decimals)
{
    const QString plain = amount.rounded(decimals).toString(decimals);
    const auto point = plain.indexOf(u'.');
    QString whole = point < 0 ? plain : plain.left(point);
    const int first = whole.startsWith(u'-') ? 1 : 0;
    if (!current.thousands.isNull())
        for (auto at = whole.size() - 3; at > first; at -= 3)
            whole.insert(at, current.thousands);
    return point < 0 ? whole : whole + current.decimalPoint + plain.mid(point + 1);
}

QString formatMoney(Currency amount, int decimals)
{
    return formatAmount(amount, decimals) + current.currencySuffix;
}

QString formatDate(QDate date)
{
    return date.toString(current.date);
}

QString formatDateTime(const QDateTime &time)
{
    return time.isValid() ? time.toString(current.date + u' ' + current.time) : QString();
}

QDate parseDate(const QString &text)
{
    // Day, month and year in the order of the format, whatever stands between them. On the keypad one types 01032024.
    static const QRegularExpression parts(QStringLiteral(R"(^\s*(\d{1,4})[-./ ](\d{1,2})[-./ ](\d{1,4})\s*$)"));
    static const QRegularExpression digits(QStringLiteral(R"(^\s*(\d\d)(\d\d)(\d{4}|\d\d)\s*$)"));
    static const QRegularExpression digitsFromYear(QStringLiteral(R"(^\s*(\d{4})(\d\d)(\d\d)\s*$)"));
    auto match = parts.match(text);
    if (!match.hasMatch())
        match = (current.date.startsWith(u'y') ? digitsFromYear : digits).match(text);
    const bool yearFirst = current.date.startsWith(u'y') || match.capturedLength(1) > 2;
    int day = match.captured(yearFirst ? 3 : 1).toInt();
    int year = match.captured(yearFirst ? 1 : 3).toInt();
    if (year < 100 && match.hasMatch())
        year += year < 50 ? 2000 : 1900;
    const QDate date(year, match.captured(2).toInt(), day);
    if (!match.hasMatch() || !date.isValid() || year < 1800) // "12-03-201" lacks a digit
        throw SystemError(ErrorKind::InvalidDate, u'\'' + text + QStringLiteral("' is not a valid date"));
    return date;
}

Currency parseAmount(const QString &text)
{
    if (const auto amount = Currency::fromText(text))
        return *amount;
    throw SystemError(ErrorKind::InvalidFloat, u'\'' + text + QStringLiteral("' is not a valid floating point value"));
}

void refuseThirdDecimal(const QString &text)
{
    static const QRegularExpression thirdDecimal(QStringLiteral("[.,]\\d{3}"));
    if (text.contains(thirdDecimal))
        throw Error(ErrorKind::InvalidFloat,
                    "Kwota \"" + text
                        + "\" ma więcej niż dwie cyfry po przecinku. Wpisz tysiące bez kropki, a grosze dwiema "
                          "cyframi.");
}
