#include "cash/itemrates.h"

#include "cash/booking.h"
#include "core/closedperiod.h"
#include "core/messages.h"
#include "data/dm.h"

QString outsideReport(const CashReport &report)
{
    return "Data musi zawierać się w okresie\r" + FormatReportDate(report.from) + " - " + FormatReportDate(report.to)
        + '.';
}

void ItemRates::setDate(const QDateTime &date)
{
    const auto completing = tblKP.completing();
    tblKP["Data"] = cashTime(date);
}

void ItemRates::dateTyped()
{
    if (tblKP.isCompleting())
        return;
    m_cash.modes.WhyThatDate.clear();
    const CashReport report = m_cash.report();
    const QDateTime date = tblKP["Data"].asDateTime(), nearest = dateInReport(report, date);
    if (nearest != date) {
        WarningMsg(outsideReport(report));
        tblKP["Data"] = cashTime(nearest);
    }
    noteClosedPeriod(tblKP["Data"]);
    tblKP.NotifyWindow(CashItemDateChanged);
    if (!isTyped())
        set();
}

/// The bank's own rate stays when the item gets another date.
bool ItemRates::isTyped() const
{
    const Currency rate = tblKP["Kurs"].asCurrency();
    if (rate <= 0 || (m_rate.currency == 0 && tblKP.state() != DatasetState::Edit))
        return false;
    const auto stored = [this] {
        return cashRate(cashCurrencies(m_cash.report(), tblKP["@IWalutaR"].asInteger(), {}),
                        tblKP["Data"].oldValue().toDate(), {.quiet = true});
    };
    return rate != (m_rate.currency == 0 ? stored() : m_rate).given.rate.rate;
}

void ItemRates::set()
{
    if (tblKP.FillFromBuffer)
        return;
    const CashItem currencies = cashCurrencies(m_cash.report(), tblKP["@IWalutaR"].asInteger(), {});
    const bool isKnownToLack = m_rate.currency == currencies.ofRate().key && !m_rate.given.rate.isKnown();
    m_rate = cashRate(currencies, tblKP["Data"].asDate(), {.isKnownToLack = isKnownToLack});
    if (const Currency rate = m_rate.given.rate.rate; tblKP["Kurs"].asCurrency() != rate)
        tblKP["Kurs"] = rate;
}

void ItemRates::takeNew()
{
    if (tblKP.isEditing() && dataModule<TdtmWaluty>().hasNewRate(m_rate, tblKP["Kurs"].asCurrency()))
        set();
}

void ItemRates::checkSettlementCurrency(int currency) const
{
    const int zloty = DM().zlotyId(), ofReport = m_cash.report().currency;
    if (isForeignCurrency(ofReport) && currency != ofReport && currency != zloty)
        throw Error("W tym raporcie walutą rozrachunków może być tylko " + dataModule<TdtmWaluty>().CodeOf(ofReport)
                    + " lub PLN.");
    if (currency != tblKP["@IWalutaR"].oldValue().toInt() && m_cash.hasDocuments())
        throw Error("Przed zmianą waluty rozrachunków usuń z listy dokumentów automatycznie powiązane operacje.");
}
