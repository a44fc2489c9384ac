#include "ledger/laterrates.h"

#include "base/formats.h"
#include "core/firstlines.h"
#include "core/typedrows.h"
#include "data/dm.h"

QString LaterRate::text() const
{
    const auto one = [](const DayRate &rate) { return formatAmount(rate.rate.rate, 4) + " z " + formatDate(rate.day); };
    return one(taken) + ", a jest już " + one(ofDay);
}

/// What stood in for a day without a rate, as the table was at that time. Who chose another one, or read it from
/// another program's invoice, keeps it.
static DayRate standIn(int currency, QDate day, const QDateTime &then)
{
    for (const char *nearest : {R"("DATA"<=?2 ORDER BY "DATA" DESC)", R"("DATA">?2 ORDER BY "DATA")"})
        if (const auto found = rowOf<int>(QString(R"(SELECT "@I" FROM bin."WALPOZ" WHERE "@I_WALUTY"=?1
                                                     AND ("@F7DataCzas" IS NULL OR "@F7DataCzas"<=?3) AND %1,"@I" LIMIT 1)")
                                              .arg(nearest),
                                          {currency, day, then}))
            return dataModule<TdtmWaluty>().RateAtRow(std::get<0>(*found));
    return {};
}

static std::vector<LaterRate> laterRatesWhere(const QString &condition, const QVariantList &values)
{
    auto &rates = dataModule<TdtmWaluty>();
    std::vector<LaterRate> found;
    for (const auto &[entry, number, stored, currency, issued, sold, rate, row] :
         rowsOf<int, QString, QDateTime, int, QDate, QDate, Currency, int>(
             R"(SELECT k."@I",k."Nr dowodu",coalesce(k."@F6DataCzas",k."@F7DataCzas"),k."@IWaluta",
                       coalesce(k."Data wystawienia",k."Data wpisu"),k."Data sprzedazy",k."Kurs",k."@IKurs"
                FROM firm."KSIEGA" AS k JOIN bin."WALPOZ" AS r ON r."@I"=k."@IKurs"
                WHERE k."NBP"=1 AND k."@IKurs"=k."@IKursV" AND k."Kurs"=k."KursV"
                  AND EXISTS(SELECT 1 FROM bin."WALPOZ" AS q WHERE q."@I_WALUTY"=r."@I_WALUTY" AND q."DATA"<>r."DATA"
                             AND q."@F7DataCzas">coalesce(k."@F6DataCzas",k."@F7DataCzas")) AND )"
                 + condition + R"( ORDER BY k."Data wpisu",k."@I")",
             values)) {
        const GivenRate given{currency, rateDay(issued, sold), rates.RateAtRow(row)};
        if (!rates.HasNewRate(given, rate) || standIn(currency, given.day, stored).row != row)
            continue;
        const DayRate ofDay = rates.QuotedRate(currency, given.day);
        if (hasRows(R"(bin."WALPOZ" WHERE "@I"=?1 AND "@F7DataCzas">?2)", {ofDay.row, stored}))
            found.push_back({entry, number, given.given, ofDay});
    }
    return found;
}

std::vector<LaterRate> laterRates(QDate from, QDate to)
{
    return laterRatesWhere(R"(k."Data wpisu" BETWEEN ?1 AND ?2)", {from, to});
}

std::optional<LaterRate> laterRateOf(int entry)
{
    const std::vector<LaterRate> found = laterRatesWhere(R"(k."@I"=?1)", {entry});
    return found.empty() ? std::nullopt : std::optional(found.front());
}

static std::vector<LaterRate> itemsWhere(const QString &condition, const QVariantList &values)
{
    auto &rates = dataModule<TdtmWaluty>();
    std::vector<LaterRate> found;
    for (const auto &[item, number, date, stored, currency, rate] :
         rowsOf<int, QString, QDate, QDateTime, int, Currency>(
             R"(SELECT i."@I",i."NumerKp",i."Data",coalesce(i."@F6DataCzas",i."@F7DataCzas"),r."@IWaluta",i."Kurs"
                FROM firm."KP" AS i JOIN firm."KASA" AS r ON r."@I"=i."@IKB"
                WHERE EXISTS(SELECT 1 FROM bin."WALPOZ" AS q WHERE q."@I_WALUTY"=r."@IWaluta" AND q."DATA"<=i."Data"
                             AND q."@F7DataCzas">coalesce(i."@F6DataCzas",i."@F7DataCzas")) AND )"
                 + condition + R"( ORDER BY i."Data",i."@I")",
             values)) {
        const QDate day = rateDayOfMoney(date);
        const DayRate taken = standIn(currency, day, stored), ofDay = rates.QuotedRate(currency, day);
        if (taken.rate.rate == rate && ofDay.rate.isKnown() && ofDay.day != taken.day)
            found.push_back({item, (number + " z " + formatDate(date)).trimmed(), taken, ofDay});
    }
    return found;
}

std::vector<LaterRate> laterRatesOfMoney(QDate from, QDate to)
{
    return itemsWhere(R"(i."Data">=?1 AND i."Data"<?2)", {from, to.addDays(1)});
}

std::optional<LaterRate> laterRateOfItem(int item)
{
    const std::vector<LaterRate> found = itemsWhere(R"(i."@I"=?1)", {item});
    return found.empty() ? std::nullopt : std::optional(found.front());
}

static QString doubt(const QString &which, const std::vector<LaterRate> &found, const QString &how)
{
    QStringList lines;
    for (const LaterRate &one : found)
        lines << one.number + ": " + one.text();
    return lines.isEmpty()
        ? QString()
        : which + " mają kurs z innego dnia, bo właściwego jeszcze nie było:\r" + firstLines(lines) + "\r\r" + how;
}

QString doubtAboutLaterRates(QDate from, QDate to)
{
    return doubt("Te dokumenty", laterRates(from, to),
                 "Otwórz je w księdze (F6), a program je przeliczy. Z zapłaconych trzeba najpierw zdjąć zapłatę.");
}

QString doubtAboutLaterRatesOfMoney(QDate from, QDate to)
{
    return doubt("Te pozycje raportów kasowych i bankowych", laterRatesOfMoney(from, to),
                 "Otwórz je (F6), a program je przeliczy.");
}
