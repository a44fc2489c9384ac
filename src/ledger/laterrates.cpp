#include "ledger/laterrates.h"

#include "base/formats.h"
#include "core/typedrows.h"
#include "data/dm.h"

QString LaterRate::text() const
{
    const auto one = [](const DayRate &rate) { return formatAmount(rate.rate.rate, 4) + " z " + formatDate(rate.day); };
    return one(taken) + ", a jest już " + one(ofDay);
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
        if (!rates.HasNewRate(given, rate))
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

QString questionAboutLaterRates(QDate from, QDate to)
{
    constexpr std::size_t named = 10;
    const std::vector<LaterRate> found = laterRates(from, to);
    QString lines;
    for (std::size_t i = 0; i < std::min(found.size(), named); ++i)
        lines += "\r- " + found[i].number + ": " + found[i].text();
    if (found.size() > named)
        lines += "\r- i inne";
    return lines.isEmpty() ? QString()
                           : "Te dokumenty mają kurs z wcześniejszego dnia, bo właściwego jeszcze nie było:" + lines
            + "\r\rOtwórz je w księdze (F6), a program je przeliczy. Z zapłaconych trzeba najpierw zdjąć zapłatę. "
              "Kontynuować mimo to?";
}
