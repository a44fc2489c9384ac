#include "cash/settlement.h"

#include "base/errors.h"
#include "base/formats.h"

CashAmounts changeCashAmount(CashAmounts amounts, CashTyped which, Currency amount, const CashItem &item)
{
    const ExchangeRate exchange = item.exchange();
    amount = amount.rounded();
    (which == CashTyped::Zloty         ? amounts.paid.pln
         : which == CashTyped::Foreign ? amounts.paid.foreign
                                       : amounts.inReport) = amount;
    if (!exchange.isKnown())
        return amounts;
    if (item.paysZlotyFromForeign()) {
        if (which == CashTyped::InReport)
            amount = exchange.toPln(amount);
        else
            amounts.inReport = exchange.fromPln(amount);
        amounts.paid = {amount, amount};
    } else if (which == CashTyped::Zloty) {
        amounts.paid.foreign = exchange.fromPln(amount);
    } else {
        amounts.paid = {exchange.toPln(amount), amount};
    }
    return amounts;
}

CashAmounts changeCashRate(CashAmounts amounts, const CashItem &item)
{
    return changeCashAmount(amounts, CashTyped::Foreign, amounts.paid.foreign, item);
}

DualAmount paidWithZloty(Currency asked, Currency pln, const CashItem &item)
{
    if (item.settlement.key == item.zloty)
        return {std::min(asked, pln), std::min(asked, pln)};
    const ExchangeRate exchange = item.exchange();
    const auto costAt = [&](Currency rate) { return ExchangeRate{rate, exchange.unit}.toPln(asked); };
    if (pln > costAt(exchange.rate + Currency::fromRaw(1)))
        return {exchange.toPln(asked), asked};
    return {pln, pln < costAt(exchange.rate - Currency::fromRaw(1)) ? exchange.fromPln(pln) : asked};
}

Currency PaymentRowRate(Currency toPayRate, bool currenciesOn)
{
    if (toPayRate.isZero() && currenciesOn)
        throw Error(ErrorKind::InvalidValue, "Nieokreślony kurs waluty");
    return toPayRate.isZero() ? Currency(1) : toPayRate;
}

QString settlementQuestion(Currency paid, Currency toPay, const QString &code, const CashItem &item)
{
    const auto shown = [&code](Currency amount) { return formatAmount(amount) + (code.isEmpty() ? "" : ' ' + code); };
    if (paid == toPay)
        return {};
    if (paid < toPay)
        return QString("Wpisana kwota (%1) jest mniejsza niż określona w powiązanej płatności (%2). Kontynuować?")
            .arg(shown(paid), shown(toPay));
    if (item.report.key != item.settlement.key)
        throw Error(ErrorKind::InvalidValue,
                    QString("Jeśli waluta rozrachunków różni się od waluty raportu to wpisana kwota (%1) nie może być "
                            "większa niż w powiązanej płatności (%2).")
                        .arg(shown(paid), shown(toPay)));
    return QString("Wpisana kwota (%1) jest większa niż określona w powiązanej płatności (%2).\rNadpłata (%3) będzie "
                   "potraktowana jako zaliczka na poczet przyszłych płatności.\rKontynuować?")
        .arg(shown(paid), shown(toPay), shown(paid - toPay));
}

CashTurnover itemTurnover(std::span<const CashRow> rows, const CashItem &item)
{
    CashTurnover turnover;
    for (const CashRow &row : rows) {
        const auto &[paid, inReport] = row.amounts;
        const Currency ofReport = item.report.key == item.zloty ? paid.pln
            : item.paysZlotyFromForeign()                       ? inReport
                                                                : paid.foreign;
        (row.side == 0 ? turnover.received : turnover.paid) += {paid.pln, ofReport};
    }
    return turnover;
}
