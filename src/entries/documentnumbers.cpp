#include "entries/documentnumbers.h"

#include "base/polish.h"
#include "base/text.h"
#include <QRegularExpression>

QString numberInAnyWriting(const QString &number)
{
    static const QRegularExpression leadingZeros(R"((?<!\d)0+(?=\d))");
    return LettersAndDigitsOnly(PolishUpperCase(number).remove(leadingZeros));
}

/// The numbers in a number, years in two digits: 3, 14 for "FV 03/2014".
static QStringList partsOf(const QString &number)
{
    static const QRegularExpression digits(R"(0*(\d+))");
    QStringList parts;
    for (auto found = digits.globalMatch(number); found.hasNext();) {
        const QString part = found.next().captured(1);
        const bool isYear = part.size() == 4 && part.startsWith("20");
        parts << (isYear ? QString::number(part.last(2).toInt()) : part);
    }
    return parts;
}

/// Whether `part` is what remains when something is left out of `whole`.
template <typename List> static bool isLeftOf(const List &part, const List &whole)
{
    qsizetype found = 0;
    for (const auto &one : whole)
        if (found < part.size() && part[found] == one)
            ++found;
    return found == part.size();
}

bool mayBeOneNumber(const QString &one, const QString &other)
{
    static const QRegularExpression notLetters("[^\\p{L}]+");
    const QString letters = PolishUpperCase(one).remove(notLetters), others = PolishUpperCase(other).remove(notLetters);
    const QStringList parts = partsOf(one), otherParts = partsOf(other);
    return !parts.isEmpty() && !otherParts.isEmpty() && (isLeftOf(parts, otherParts) || isLeftOf(otherParts, parts))
        && (isLeftOf(letters, others) || isLeftOf(others, letters));
}

bool isNumberOfTakings(const QString &number)
{
    return number.compare(u"Paragony", Qt::CaseInsensitive) == 0
        || number.compare(u"Sprzedaż dzienna", Qt::CaseInsensitive) == 0;
}
