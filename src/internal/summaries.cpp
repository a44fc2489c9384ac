#include "internal/summaries.h"

#include "base/formats.h"
#include "internal/texttable.h"

static const QString newLine = "\r\n";

static QString line(qsizetype length)
{
    return QString(length, u'-');
}

// --- One amount a line

static Summary oneAmountEach(const std::vector<SummaryLine> &lines, const char *who, int column)
{
    QStringList text{line(85), QString("|            Nr           |   Data   |") + who + "|  Kwota netto  |",
                     '|' + line(83) + '|'};
    Currency total;
    for (const SummaryLine &one : lines) {
        text << textLine("|^25|<10|<30|>15|",
                         {one.number, formatDate(one.date), one.contractor, formatAmount(one.amount)});
        total += one.amount;
    }
    text << line(84) + '|' << textLine(">68|>15|", {"RAZEM ", formatAmount(total)}) << QString(68, u' ') + line(17);
    return {text.join(newLine), {{.column = column, .amount = total}}};
}

Summary salesSummary(const std::vector<SummaryLine> &sales)
{
    return oneAmountEach(sales, "            Nabywca           ", 6);
}

Summary farmPurchasesSummary(const std::vector<SummaryLine> &purchases)
{
    return oneAmountEach(purchases, "           Kontrahent         ", 13);
}

// --- Exchange differences

static const char differencesHead[] =
    "|        |        |      |                  |                              |     ||           DO ZAPŁATY          "
    " ||      ZAPŁACONO    ||             |\r\n"
    "| Data   | Data   |Lp.   |  Numer dowodu    |          Kontrahent          | Wal.||-------------------------------"
    "-||-------------------||Różnica kurs.|\r\n"
    "| zapłaty| wpisu  |księga|                  |                              |     ||  w walucie | kurs |    w PLN  "
    " || kurs |    w PLN   ||             |\r\n"
    "|--------|--------|------|------------------|------------------------------|-----||------------|------|-----------"
    "-||------|------------||-------------|";

/// What the payment brought more to a seller, or cost more to a buyer; `amount` is the difference or its part.
static Currency signedOf(const PaidInCurrency &payment, Currency amount)
{
    const bool usual = payment.side == (payment.sale ? 0 : 1); // of a correction it is the other way round
    return usual ? amount : -amount;
}

static QString differencesText(const std::vector<PaidInCurrency> &payments, bool sales, Currency &total)
{
    QStringList text{sales ? "SPRZEDAŻ" : "ZAKUP", line(152), differencesHead};
    const qsizetype head = text.size();
    const auto day = [](QDate date) { return date.toString("dd-MM-yy"); };
    Currency ofVat;
    for (const PaidInCurrency &p : payments) {
        if (p.sale != sales)
            continue;
        const Currency difference = signedOf(p, p.difference);
        text << textLine("|<8|<8|>6|^18|<30|^5||>12|>6|>12||>6|>12||>13|",
                         {day(p.paid), day(p.entered), p.lp == 0 ? "" : QString::number(p.lp), p.number, p.contractor,
                          p.currency, formatAmount(p.asked), formatAmount(p.rate, 4), formatAmount(p.askedPln),
                          formatAmount(p.ratePaid, 4), formatAmount(p.paidPln), formatAmount(difference)});
        total += difference;
        ofVat += signedOf(p, p.ofVat);
    }
    if (text.size() == head)
        return text.first() + newLine + "brak wpisów";
    text << line(137) + '|' + line(13) + '|';
    if (!ofVat.isZero())
        text << textLine(">137|>13|", {"VAT w tych różnicach nie jest przychodem ani kosztem ", formatAmount(-ofVat)});
    total -= ofVat;
    text << textLine(">137|>13|", {"RAZEM ", formatAmount(total)}) << QString(137, u' ') + line(15);
    return text.join(newLine);
}

Summary exchangeDifferences(const std::vector<PaidInCurrency> &payments)
{
    constexpr int revenue = 7, cost = 13;
    Currency gained, lost;
    Summary summary{
        differencesText(payments, true, gained) + newLine + newLine + differencesText(payments, false, lost), {}};
    if (!gained.isZero())
        summary.positions.push_back({gained > 0 ? revenue : cost, gained.abs(), "z dokumentów sprzedaży"});
    if (!lost.isZero())
        summary.positions.push_back({lost > 0 ? cost : revenue, lost.abs(), "z dokumentów zakupu"});
    return summary;
}
