/*
 * Writes the page that works out the share of taxed sales and checks both the shares shown on the
 * way and the one it ends with. Only January has amounts; the other eleven months stay zero.
 */
#include "print/books/summaries.h"
#include <QFile>
#include <gtest/gtest.h>

static QString written(int year, const YearSales &january)
{
    std::array<YearSales, 12> months;
    months[0] = january;
    Printout printout(283, PageSettings{.landscape = true});
    QFile page(WriteObliczenieUdzialuSOPage(printout, 1, year, months));
    EXPECT_TRUE(page.open(QIODevice::ReadOnly));
    QString text = plainText(QString::fromLatin1(page.readAll())).simplified();
    return text.replace(QChar(0xa0), u' ');
}

/// The share on the page is the one that declarations take.
TEST(TaxedSharePage, EndsWithTheShareThatIsTaken)
{
    // 980100 of 980100 + 19900 is 98.01%, which is taken as 99%. With less than 50000 of mixed VAT
    // the page for 2012 ends with 100% instead, so one grosz decides.
    YearSales sales{.taxed = 980100, .basicNet = 980100, .exempt = 19900, .mixedVat = 49999.99_zl};
    EXPECT_TRUE(written(2012, sales).contains("98,01%")) << written(2012, sales);
    EXPECT_TRUE(written(2012, sales).endsWith("100%")) << "too little VAT on purchases to matter";
    sales.mixedVat = 50000;
    EXPECT_TRUE(written(2012, sales).endsWith("99%"));
    EXPECT_TRUE(written(2010, sales).endsWith("100%"));
    EXPECT_TRUE(written(2010, sales).contains("4% albo 3%"));
    const QString withTaxi = written(2012, {.taxed = 100, .basicNet = 100, .lowNet = 100, .exempt = 100});
    // With the low rate 200 of 300 are taxed, rounded up to 67%; without it 100 of 200, the 50%
    // that is taken.
    EXPECT_TRUE(withTaxi.contains("67%") && withTaxi.endsWith("50%")) << withTaxi;
    EXPECT_TRUE(withTaxi.contains("stawki 4%") && !withTaxi.contains("500 zł")) << "another reason";
    EXPECT_TRUE(written(2012, {.exempt = 5}).endsWith("0,00%"));
    // No sales at all must give zero too, not a division by zero.
    EXPECT_TRUE(written(2012, {}).endsWith("0,00%"));
}
