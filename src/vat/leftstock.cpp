#include "vat/leftstock.h"

#include "base/formats.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include "ledger/vatperiods.h"

QString doubtAboutLeftStock(const Vat7Row &closing)
{
    const std::vector<VatPeriod> periods = VatPeriodsOf(session().firm().number);
    const QDate from = closing.period.from(), after = closing.period.to().addDays(1);
    const auto ended = std::ranges::find_if(periods, [&](const VatPeriod &period) {
        return !period.vatPayer && period.from > from && period.from <= after
            && vatStatusAt(periods, period.from.addDays(-1)).vatPayer;
    });
    if (ended == periods.end() || !closing.figures.Vs_spis.isZero())
        return {};
    const auto stock = rowOf<QDate, Currency>(
        R"(SELECT k."Data wpisu",(SELECT sum(p."Netto") FROM firm."KSIEGPOZ" AS p
                                  WHERE p."@IKsiega"=k."@I" AND p."Kolumna"=?4)
           FROM firm."KSIEGA" AS k WHERE k."Rodzaj"=?3 AND k."Data wpisu" BETWEEN ?1 AND ?2
           ORDER BY k."Data wpisu" DESC,k."@I" DESC LIMIT 1)",
        {from, ended->from, int(EntryKind::Stocktaking), stocktakingColumn});
    if (!stock || std::get<1>(*stock) <= 0)
        return {};
    return "Od " + formatDate(ended->from) + " firma nie jest już płatnikiem VAT, a według remanentu z "
        + formatDate(std::get<0>(*stock)) + " zostały jej towary za " + formatMoney(std::get<1>(*stock))
        + ".\r\rJeżeli działalność się skończyła, należy się od nich VAT (art.14), o ile odliczono go przy zakupie. "
          "Wpisz go na zakładce Podatek należny, w polu \"Podatek od towarów objętych spisem z natury\".";
}
