/*
 * Writes amounts of money in Polish words, with the noun forms that the numbers ask for, and cuts
 * patterns at their "N". CurrencyInWords rounds the amount, splits it into whole złotys and
 * grosze, and has each group of three digits spelled by HundredsInWords. Number words and nouns
 * bring their own trailing blank, so pieces are simply joined.
 */
#include "base/amounttext.h"

#include "base/errors.h"

namespace {

struct Counted {
    const char *one;
    const char *few;
    const char *many;
};

constexpr Counted billions{"miliard ", "miliardy ", "miliardów "};
constexpr Counted millions{"milion ", "miliony ", "milionów "};
constexpr Counted thousands{"tysiąc ", "tysiące ", "tysięcy "};
constexpr Counted zlotys{"złoty ", "złote ", "złotych "};
constexpr Counted groszes{"grosz ", "grosze ", "groszy "};

// A last digit of 2 to 4 takes `few` unless the tens digit is 1: 22 takes it, while 12 and 21 take
// `many`.
const char *form(const Counted &word, qint64 n)
{
    if (n == 1)
        return word.one;
    const bool few = n % 10 >= 2 && n % 10 <= 4 && n / 10 % 10 != 1;
    return few ? word.few : word.many;
}

// An empty group is left out together with its noun, so 1 000 005 mentions no thousands.
QString counted(qint64 n, const Counted &word)
{
    return n == 0 ? QString() : HundredsInWords(int(n)) + form(word, n);
}

// Keeps the count of billions at 999 or less, the most that HundredsInWords can spell.
constexpr qint64 tooLarge = 1'000'000'000'000;

} // namespace

QString HundredsInWords(int number)
{
    static const char *const hundreds[]{"",         "sto ",      "dwieście ",  "trzysta ",  "czterysta ",
                                        "pięćset ", "sześćset ", "siedemset ", "osiemset ", "dziewięćset "};
    static const char *const tens[]{"",
                                    "",
                                    "dwadzieścia ",
                                    "trzydzieści ",
                                    "czterdzieści ",
                                    "pięćdziesiąt ",
                                    "sześćdziesiąt ",
                                    "siedemdziesiąt ",
                                    "osiemdziesiąt ",
                                    "dziewięćdziesiąt "};
    static const char *const units[]{"",
                                     "jeden ",
                                     "dwa ",
                                     "trzy ",
                                     "cztery ",
                                     "pięć ",
                                     "sześć ",
                                     "siedem ",
                                     "osiem ",
                                     "dziewięć ",
                                     "dziesięć ",
                                     "jedenaście ",
                                     "dwanaście ",
                                     "trzynaście ",
                                     "czternaście ",
                                     "piętnaście ",
                                     "szesnaście ",
                                     "siedemnaście ",
                                     "osiemnaście ",
                                     "dziewiętnaście "};
    // Numbers below twenty have words of their own: 215 is "dwieście piętnaście ", while 245 takes
    // a word for the tens and one for the units.
    const int rest = number % 100;
    const QString text = hundreds[number / 100 % 10];
    return rest < 20 ? text + units[rest] : text + tens[rest / 10] + units[rest % 10];
}

QString DigitSyllable(QChar digit)
{
    static const char *const syllables[]{"zer", "jed", "dwa", "trz", "czt", "pię", "sze", "sie", "osi", "dzi"};
    return digit >= u'0' && digit <= u'9' ? syllables[digit.unicode() - u'0'] : "";
}

QString CurrencyInWords(Words style, Currency amount)
{
    // Rounding comes before the split, so that a fraction close to the next złoty is carried into
    // `whole`, and a tiny negative amount is plain zero without "minus".
    const Currency size = amount.abs().rounded();
    const qint64 whole = size.raw() / Currency::scale;
    const int grosze = int(size.raw() % Currency::scale / 100);
    if (size.isZero())
        return style == Words::Zloty ? "zero złotych" : "zero";
    if (whole >= tooLarge)
        throw Error(ErrorKind::InvalidValue,
                    "Nie można określić słownej reprezentacji liczby: " + amount.toString()
                        + "\r\nPodana liczba jest za duża lub zawiera niedozwolone znaki");
    QString text = amount.sign() < 0 ? "minus " : "";
    if (style == Words::Syllables) {
        for (const QChar digit : QString::number(whole))
            text += '*' + DigitSyllable(digit);
        // Grosze have no leading zero in this style, unlike in Hundredths.
        return text + '*' + QString::number(grosze) + "/100";
    }
    text += counted(whole / 1'000'000'000, billions) + counted(whole / 1'000'000 % 1000, millions)
        + counted(whole / 1000 % 1000, thousands) + HundredsInWords(int(whole % 1000));
    // Below one złoty there are no words, and "05/100" stands alone.
    if (style == Words::Hundredths)
        return text + QString::number(grosze).rightJustified(2, u'0') + "/100";
    // The noun follows the whole number, not its last group: 1001 takes "złotych".
    if (whole != 0)
        text += form(zlotys, whole);
    // Takes off the blank behind the last word; there is at least one word, as zero has returned
    // above.
    return (text + counted(grosze, groszes)).chopped(1);
}

QString TextBeforeN(const QString &pattern)
{
    // Without an "N" the index is -1, for which left() would give the whole pattern; the floor of
    // 0 makes it empty.
    return pattern.left(std::max<qsizetype>(0, pattern.indexOf(u'N')));
}

QString TextAfterN(const QString &pattern)
{
    return pattern.mid(pattern.indexOf(u'N') + 1);
}
