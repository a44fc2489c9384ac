/*
 * Turns text and binary floating-point numbers into amounts and does the arithmetic that needs
 * rounding. Shares and roundings go the same way: the product is formed in 128 bits, divided()
 * rounds it to whole units of a decimal place, and narrowed() brings it back to 64 bits or throws.
 * Reading text reports failure by an empty result instead. The last helpers work on plain doubles
 * and share nothing with the exact type.
 */
#include "base/currency.h"

#include "base/errors.h"
#include <algorithm>
#include <cmath>
#include <limits>
#include <ostream>

__extension__ typedef __int128 Wide;

static Currency narrowed(Wide value)
{
    if (value > std::numeric_limits<qint64>::max() || value < std::numeric_limits<qint64>::min())
        throw Error(ErrorKind::InvalidValue, QStringLiteral("Za duża kwota"));
    return Currency::fromRaw(qint64(value));
}

/// a / b, halves away from zero.
static Wide divided(Wide a, Wide b)
{
    if (b == 0)
        throw Error(ErrorKind::InvalidValue, QStringLiteral("Dzielenie przez zero"));
    // The sign moves to the numerator, because the rounding below needs a positive divisor.
    if (b < 0)
        a = -a, b = -b;
    // Integer division cuts towards zero, so half a divisor is added to the magnitude first: 25 /
    // 10 gives (50 + 10) / 20 = 3, and -25 / 10 gives -3.
    return a < 0 ? -((-a * 2 + b) / (b * 2)) : (a * 2 + b) / (b * 2);
}

/// The raw value of one unit in that decimal place: 100 for grosze.
static qint64 unitOf(int decimals)
{
    qint64 unit = 1;
    // 0 gives 10000 and -1 gives 100000; from 4 places on the unit stays 1, so rounding changes
    // nothing.
    for (int place = decimals; place < 4; ++place)
        unit *= 10;
    return unit;
}

// Times 10000 this is 9.2e18, just below the largest qint64, so std::llround() can't overflow.
static constexpr double most = 9.2e14;

Currency Currency::nearest(double value)
{
    // std::clamp() lets NaN through, which fromDouble() would refuse; infinities become the
    // limits.
    return std::isnan(value) ? Currency() : fromDouble(std::clamp(value, -most, most));
}

Currency Currency::fromDouble(double value)
{
    if (!std::isfinite(value) || std::fabs(value) > most)
        throw Error(ErrorKind::InvalidValue, QStringLiteral("Za duża kwota"));
    return fromRaw(std::llround(value * scale));
}

/// Between groups of digits: blanks that don't break lines are those of spreadsheets.
static bool isGroupSeparator(QChar c)
{
    return c == u' ' || c == QChar(0xA0) || c == QChar(0x2009) || c == QChar(0x202F);
}

// Digits gather in one integer and the point is only counted. "1 234,5" gives 12345 with one
// decimal, and three more zeros make it 12345000 ten-thousandths.
std::optional<Currency> Currency::fromText(QStringView text)
{
    Wide raw = 0;
    int decimals = -1;
    bool negative = false;
    bool digits = false;
    bool grouped = false; // a separator stood there: three digits have to follow
    int group = 0; // digits since then
    const auto isGroupWhole = [&] { return !grouped || group == 3; };
    text = text.trimmed();
    for (const QStringView unit : {u"zł", u"PLN"})
        if (text.endsWith(unit, Qt::CaseInsensitive))
            text = text.chopped(unit.size()).trimmed();
    if (!text.isEmpty() && QStringView(u"-+\u2212").contains(text[0])) {
        negative = text[0] != u'+';
        text = text.mid(1);
    }
    for (const QChar c : text) {
        if (c >= u'0' && c <= u'9') {
            digits = true;
            // "1.00005" has raw 10000 at its fifth decimal and becomes 10001. The sign is applied
            // at the end, so negative amounts round away from zero too.
            if (decimals >= 4) { // the fifth decimal rounds, the rest is noise
                if (decimals++ == 4 && c >= u'5')
                    ++raw;
                continue;
            }
            raw = raw * 10 + (c.unicode() - u'0');
            if (decimals >= 0)
                ++decimals;
            else
                ++group;
            // Checked at each digit, so that a long text can't overflow even 128 bits.
            if (raw > std::numeric_limits<qint64>::max())
                return {};
        } else if ((c == u'.' || c == u',') && decimals < 0) {
            decimals = 0;
        } else if (!isGroupSeparator(c) || decimals >= 0 || !isGroupWhole() || group > 3) {
            // Refused here: foreign characters, a second point, a blank among the decimals, and a
            // blank after an incomplete group or after more than three digits, as in "1234 567".
            return {};
        } else if (digits) {
            // A blank before the first digit, as in "- 5", opens no group.
            grouped = true;
            group = 0;
        }
    }
    if (!digits || !isGroupWhole())
        return {};
    for (int place = std::max(decimals, 0); place < 4; ++place)
        raw *= 10;
    // Filling up the decimals can leave the range again.
    if (raw > std::numeric_limits<qint64>::max())
        return {};
    return fromRaw(qint64(negative ? -raw : raw));
}

Currency Currency::rounded(int decimals) const
{
    const qint64 unit = unitOf(decimals);
    return narrowed(divided(m_raw, unit) * unit);
}

Currency Currency::truncated(int decimals) const
{
    const qint64 unit = unitOf(decimals);
    // The magnitude can't grow, so no range check is needed.
    return fromRaw(m_raw / unit * unit);
}

Currency Currency::share(qint64 part, qint64 whole, int decimals) const
{
    const qint64 unit = unitOf(decimals);
    // The unit is part of the divisor, so rounding happens once. 100 zł times 23 / 123 to grosze:
    // 23000000 / 12300 rounds to 1870, times 100 is 187000, or 18.70 zł.
    return narrowed(divided(Wide(m_raw) * part, Wide(whole) * unit) * unit);
}

QString Currency::toString(int decimals) const
{
    // Unsigned, because the lowest qint64 has no positive counterpart.
    const quint64 size = m_raw < 0 ? 0 - quint64(m_raw) : quint64(m_raw);
    QString fraction = QString::number(size % scale).rightJustified(4, u'0');
    while (fraction.size() > decimals && fraction.endsWith(u'0'))
        fraction.chop(1);
    QString text = m_raw < 0 ? QStringLiteral("-") : QString();
    text += QString::number(size / scale);
    return fraction.isEmpty() ? text : text + u'.' + fraction;
}

Currency &Currency::operator+=(Currency other)
{
    return *this = narrowed(Wide(m_raw) + other.m_raw);
}

Currency operator""_zl(const char *digits)
{
    // The operator receives the number as spelled, so it never passes through a double. A spelling
    // that fromText() refuses makes value() throw.
    return Currency::fromText(QString::fromLatin1(digits)).value();
}

double RoundDecimal(int exponent, double x)
{
    const double place = std::pow(10.0, exponent);
    // 1.005 is stored slightly too small: about 100.49999999999999 units of 0.01. With the addend
    // this passes 101 and gives 1.01.
    const long double units = std::fabs(static_cast<long double>(x)) / place + 0.5000001L;
    const auto whole = static_cast<long double>(static_cast<qint64>(units));
    return static_cast<double>((x < 0 ? -whole : whole) * place);
}

bool MoneyEqual(double a, double b)
{
    return RoundDecimal(-2, a - b) == 0;
}

void PrintTo(Currency amount, std::ostream *out)
{
    *out << amount.toString().toStdString();
}
