#pragma once

#include <QString>
#include <QStringView>
#include <compare>
#include <optional>

/// An exact amount of money: a 64-bit count of ten-thousandths, so that 0.01 zł is 100 of them. Sums and differences
/// are exact. Products and quotients are rounded once, halves away from zero, to ten-thousandths; round them to the
/// grosz with `rounded()` where the books ask for it. What leaves the range of 922 billion (10^9) zł throws.
class Currency {
public:
    constexpr Currency() = default;
    constexpr Currency(int whole) : m_raw(qint64(whole) * scale) { } // NOLINT: whole numbers are amounts

    static constexpr qint64 scale = 10000;
    static constexpr Currency fromRaw(qint64 tenThousandths);
    static constexpr Currency fromGrosze(qint64 grosze) { return fromRaw(grosze * 100); }
    static Currency fromDouble(double value); ///< to the nearest ten-thousandth
    /// Other tools store what no `Currency` holds: the nearest one.
    static Currency nearest(double value);
    /// Reads "-1234.5" with a point or a comma, blanks between digits allowed; nothing when it is no number.
    static std::optional<Currency> fromText(QStringView text);

    constexpr qint64 raw() const { return m_raw; }
    double toDouble() const { return double(m_raw) / scale; }
    constexpr bool isZero() const { return m_raw == 0; }
    constexpr int sign() const { return m_raw > 0 ? 1 : m_raw < 0 ? -1 : 0; }
    constexpr Currency abs() const { return fromRaw(m_raw < 0 ? -m_raw : m_raw); }

    /// To `decimals` places (2: grosze, 0: whole zł, -1: tens), halves away from zero.
    Currency rounded(int decimals = 2) const;
    Currency truncated(int decimals = 0) const; ///< towards zero
    /// This amount times `part` / `whole`, rounded once, to `decimals` places: a share or a tax, `gross.share(23, 123,
    /// 2)`.
    Currency share(qint64 part, qint64 whole, int decimals = 4) const;
    Currency share(Currency part, Currency whole, int decimals = 4) const
    {
        return share(part.m_raw, whole.m_raw, decimals);
    }

    /// "1234.50": a point, no thousands separator, at least `decimals` places, no digit lost. For files and messages of
    /// tests; what users read goes through base/formats.h.
    QString toString(int decimals = 2) const;

    constexpr Currency operator-() const { return fromRaw(-m_raw); }
    Currency &operator+=(Currency other);
    Currency &operator-=(Currency other) { return *this += -other; }
    friend Currency operator+(Currency a, Currency b) { return a += b; }
    friend Currency operator-(Currency a, Currency b) { return a -= b; }
    friend Currency operator*(Currency a, Currency b) { return a.share(b.m_raw, scale); }
    friend Currency operator/(Currency a, Currency b) { return a.share(scale, b.m_raw); } ///< by 0 throws
    constexpr auto operator<=>(const Currency &) const = default;

private:
    qint64 m_raw = 0;
};

constexpr Currency Currency::fromRaw(qint64 tenThousandths)
{
    Currency c;
    c.m_raw = tenThousandths;
    return c;
}

/// The amount, or 0 when it is negative.
constexpr Currency positive(Currency amount)
{
    return amount.sign() > 0 ? amount : Currency();
}

/// 12.34_zl is exactly 12.34.
Currency operator""_zl(const char *digits);

/// Rounds `x` to a multiple of 10^`exponent` (-2 for money), halves away from zero. A fraction of 0.4999999 or more
/// rounds up, which absorbs what binary numbers lose of decimal ones.
double RoundDecimal(int exponent, double x);

/// Whether two amounts are the same to the grosz.
bool MoneyEqual(double a, double b);

/// So that a failed test shows the amount.
void PrintTo(Currency amount, std::ostream *out);
