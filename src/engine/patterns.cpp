#include "engine/patterns.h"

#include "base/currency.h"
#include "base/formats.h"
#include <cmath>

namespace {

/// What one of the up to three parts of a pattern asks for.
struct NumberPattern {
    explicit NumberPattern(const QString &pattern)
    {
        QChar quote;
        bool digitsSeen = false;
        bool behindPoint = false;
        for (const QChar c : pattern) {
            if (!quote.isNull() || c == u'\'' || c == u'"') {
                if (quote.isNull())
                    quote = c;
                else if (c == quote)
                    quote = QChar();
                else
                    (digitsSeen ? suffix : prefix) += c;
            } else if (c == u'0' || c == u'#') {
                digitsSeen = true;
                if (behindPoint)
                    (c == u'0' ? places : optionalPlaces) += 1;
                else if (c == u'0' || leadingZeros > 0)
                    ++leadingZeros;
            } else if (c == u'.') {
                digitsSeen = behindPoint = true;
            } else if (c == u',') {
                thousands = true;
            } else {
                (digitsSeen ? suffix : prefix) += c;
            }
        }
        placeholders = digitsSeen;
    }

    QString prefix;
    QString suffix;
    int leadingZeros = 0;
    int places = 0;
    int optionalPlaces = 0;
    bool thousands = false;
    bool placeholders = false;
};

/// The parts between ";"; in quotes that is a letter like others.
QStringList partsOf(const QString &pattern)
{
    QStringList parts{QString()};
    QChar quote;
    for (const QChar c : pattern) {
        if (c == u';' && quote.isNull()) {
            parts.append(QString());
            continue;
        }
        if (quote.isNull() ? c == u'\'' || c == u'"' : c == quote)
            quote = quote.isNull() ? c : QChar();
        parts.last() += c;
    }
    return parts;
}

QString digitsOf(Currency number, int places)
{
    return number.rounded(places).toString(places);
}

QString digitsOf(double number, int places)
{
    return QString::number(std::copysign(std::floor(std::fabs(number) * std::pow(10.0, places) + 0.5000001), number)
                               / std::pow(10.0, places),
                           'f', places);
}

template <class Number> QString formatted(const QString &pattern, int sign, Number absolute)
{
    const QStringList parts = partsOf(pattern);
    const bool ownNegative = sign < 0 && parts.size() > 1 && !parts[1].isEmpty();
    const NumberPattern part(sign == 0 && parts.size() > 2 ? parts[2] : ownNegative ? parts[1] : parts[0]);
    if (!part.placeholders)
        return part.prefix;
    QString digits = digitsOf(absolute, std::min(part.places + part.optionalPlaces, 10));
    const auto point = digits.indexOf(u'.');
    QString whole = point < 0 ? digits : digits.left(point);
    QString fraction = point < 0 ? QString() : digits.mid(point + 1);
    while (fraction.size() > part.places && fraction.endsWith(u'0'))
        fraction.chop(1);
    const bool isZero = whole == u'0' && fraction.count(u'0') == fraction.size();
    whole = part.leadingZeros == 0 && whole == u'0' ? QString() : whole.rightJustified(part.leadingZeros, u'0');
    if (part.thousands && !formats().thousands.isNull())
        for (auto at = whole.size() - 3; at > 0; at -= 3)
            whole.insert(at, formats().thousands);
    const QString text =
        part.prefix + whole + (fraction.isEmpty() ? QString() : formats().decimalPoint + fraction) + part.suffix;
    return sign < 0 && !ownNegative && !isZero ? u'-' + text : text;
}

} // namespace

QString formatByPattern(const QString &pattern, Currency number)
{
    return formatted(pattern, number.sign(), number.abs());
}

QString formatByPattern(const QString &pattern, double number)
{
    return formatted(pattern, number < 0 ? -1 : number > 0 ? 1 : 0, std::fabs(number));
}
