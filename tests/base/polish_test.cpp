/*
 * Changes the case of Polish letters and puts texts in alphabetical order. The order is checked
 * twice: on a sorted list that can be read by eye, then on all pairs and triples of awkward texts,
 * in UTF-16 and in UTF-8.
 */
#include "base/polish.h"
#include <QStringList>
#include <algorithm>
#include <gtest/gtest.h>

TEST(Polish, MapsThePolishLettersOnly)
{
    EXPECT_EQ(PolishUpperCase(u"zażółć gęślą jaźń, ä"), "ZAŻÓŁĆ GĘŚLĄ JAŹŃ, ä");
    EXPECT_EQ(PolishLowerCase(u"ZAŻÓŁĆ GĘŚLĄ JAŹŃ, Ä"), "zażółć gęślą jaźń, Ä");
    EXPECT_TRUE(samePolishText(u"Łódź", u"ŁÓDŹ"));
    EXPECT_FALSE(samePolishText(u"Łódź", u"Lodz"));
}

TEST(Polish, SortsByTheAlphabet)
{
    QStringList texts{"żaba", "źrebak", "zebra", "Müllerz", "Müller", "Muller", "Mueller", "łan", "Łan", "dom", "ćma",
                      "Ćma",  "cło",    "car",   "Ący",     "ab",     "a",      "A",       "9",   "12",  " x"};
    std::sort(texts.begin(), texts.end(), [](auto &a, auto &b) { return comparePolish(a, b) < 0; });
    // Digits go one by one, so 12 is before 9. Case decides only between texts equal otherwise: A,
    // a, ab. Ą is a letter after a, so Ący follows ab, while ü differs from u only in a tie.
    EXPECT_EQ(texts.join('|'),
              " x|12|9|A|a|ab|Ący|car|cło|Ćma|ćma|dom|Łan|łan|Mueller|Muller|Müller|Müllerz|zebra|"
              "źrebak|żaba");
}

// An index breaks when an order is not total, or when different texts count as the same.
TEST(Polish, OrderIsTotalAndTheSameInUtf8)
{
    const QStringList texts{"",  "a", "A", "ą", "Ą", "á", "aB", "Ab",  "ab", "z",
                            "ż", "–", "€", "Ж", "ж", "😀", "a ", "ab1", "ß"};
    for (auto sensitivity : {Qt::CaseInsensitive, Qt::CaseSensitive})
        for (const QString &a : texts)
            for (const QString &b : texts) {
                const int order = comparePolish(a, b, sensitivity);
                // Even without regard to case, a and A don't compare as equal.
                EXPECT_EQ(order == 0, a == b) << a.toStdString() << " " << b.toStdString();
                EXPECT_EQ(order, -comparePolish(b, a, sensitivity));
                EXPECT_EQ(order, comparePolish(a.toStdString(), b.toStdString(), sensitivity));
                // If a is before b and b before c, a has to be before c.
                for (const QString &c : texts)
                    EXPECT_FALSE(order < 0 && comparePolish(b, c, sensitivity) < 0
                                 && comparePolish(a, c, sensitivity) >= 0);
            }
    EXPECT_LT(comparePolish(u"abd", u"ABE"), 0);
    // With case, the first letter already decides, as A is before a; without it, d is before e.
    EXPECT_GT(comparePolish(u"abd", u"ABE", Qt::CaseSensitive), 0);
}
