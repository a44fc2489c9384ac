#include "base/codepages.h"
#include "base/files.h"
#include "print/html.h"
#include "vehicles/fixture.h"
#include "vehicles/pages.h"
#include <QRegularExpression>

namespace {

struct VehiclePages : VehicleTest { };

/// What a page says, without the blanks of its table.
QString textOf(const PrintoutDocument &document)
{
    QString text = plainText(decodeWin1250(readFile(document.pages.front().file)));
    return text.mid(text.indexOf("EWIDENCJA")).replace(QChar(0xA0), u' ').simplified();
}

} // namespace

TEST_F(VehiclePages, TripsHaveAPageForEachMonthWithSums)
{
    setPeriod("1.1.2014", "31.3.2014");
    settleAlsoVat();
    trip("7.1.2014", 55, 12345);
    trip("28.1.2014", 255, 12400);
    trip("3.3.2014", 33, 12700);
    trip("1.4.2014", 67, 12733);
    const Printout printout = tripRecord(records);
    ASSERT_EQ(printout.documents().size(), 2U);
    EXPECT_EQ(printout.documents()[1].entry(), "[0002] Marzec 2014");
    EXPECT_EQ(
        textOf(printout.documents()[0]),
        "EWIDENCJA PRZEJAZDÓW za okres od 01-01-2014 do 31-03-2014 Marka: Skoda, Pojemność: 900cm3 i więcej, Nr "
        "rejestracyjny: WX 12345 Lp Data Trasa Cel wyjazdu Stan licznika Długość trasy Stawka Wartość Użytkownik "
        "Uwagi przed po 1 07-01-2014 Łódź 12 345,00 12 400,00 55,00 0,8358 45,97 Jan Jeż 2 28-01-2014 Łódź 12 400,00 "
        "12 655,00 255,00 0,8358 213,13 Jan Jeż Podsumowanie 310,00 259,10 Stan licznika na początek okresu: 12 345,00 "
        "na "
        "koniec okresu: 12 655,00 Zatwierdził (pieczątka/podpis)");
    EXPECT_TRUE(textOf(printout.documents()[1]).contains("okresu: 12 700,00 na koniec okresu: 12 733,00"));
}

TEST_F(VehiclePages, ANewCarBeginsAtZero)
{
    setPeriod("1.1.2014", "31.1.2014");
    settleAlsoVat();
    trip("7.1.2014", 150, 0);
    trip("8.1.2014", 150, 150);
    const QString page = textOf(tripRecord(records).documents().front());
    EXPECT_TRUE(page.contains("początek okresu: na koniec okresu: 300,00")) << page.toStdString();
}

TEST_F(VehiclePages, CostsRunFromJanuaryToTheMonth)
{
    invoice("20.1.2014", "500");
    trip("14.1.2014", 400);
    trip("11.2.2014", 500);
    months.Locate("Miesiac", {2});
    const Printout costs = costRecord(records);
    QString text = plainText(decodeWin1250(readFile(costs.firstFile()))).replace(QChar(0xA0), u' ').simplified();
    EXPECT_TRUE(text.contains("za okres Styczeń - Luty 2014")) << text;
    EXPECT_TRUE(
        text.endsWith("Styczeń 334,32 500,00 334,32 334,32 500,00 334,32 Luty 417,90 165,68 752,22 500,00 500,00"))
        << text;
    EXPECT_EQ(invoiceRecord(records).documents().size(), 1U);
}
