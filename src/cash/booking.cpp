#include "cash/booking.h"

#include "cash/balances.h"
#include "cash/dtmkasa.h"
#include "contractors/kdm.h"
#include "core/closedperiod.h"
#include "core/program.h"
#include "core/settings.h"
#include "data/currencies.h"
#include <map>
#include <set>

GivenRate cashRate(const CashItem &currencies, QDate date, bool quiet)
{
    const int foreign =
        currencies.settlement.key == currencies.zloty ? currencies.report.key : currencies.settlement.key;
    if (foreign == currencies.zloty)
        return {foreign, {}, {{1}}};
    const QDate day = ProgIniReadBool(u"Kasa", u"KasaKursZDniaPoprzedniego", true) ? date.addDays(-1) : date;
    return {foreign, day, dataModule<TdtmWaluty>().RateAtDate(foreign, day, {.quiet = quiet})};
}

namespace {

/// Writes items through a table of its own: the one in which the user types stays where it is.
class Booking {
public:
    Booking()
    {
        m_items.setSqlLayer("none", "0"); // it only takes new rows
        m_items.open();
        m_desks.open();
    }

    int store(const CashItemValues &values)
    {
        const CashReport &report = reportOf(values.report);
        const QDateTime date = cashTime(values.date.isNull() ? dateInReport(report, workingTime()) : values.date);
        check(report, date);
        m_items.append();
        fill(values, report, date);
        if (!values.isNumbered)
            numberCashItem(m_numbers, m_items, report, m_desks);
        m_items["NumerKp"] = cashNumber(m_items, report.ofBank);
        const PayingItem item = payingItem(m_items, report);
        m_items.post();
        for (const CashPayment &payment : values.payments) {
            int row = payment.payment;
            if (row != 0)
                payInstalment(item, row, payment.amount);
            else
                row = addPayment(item, payment.side, payment.amount, payment.text);
            if (!payment.more.isEmpty())
                UpdateRow("PLATNOSC", row, payment.more);
        }
        UpdateRow("KP", item.id, turnoverColumns(item));
        return item.id;
    }
    void settleReports() const
    {
        for (const auto &[id, report] : m_reports)
            settleReport(id);
    }

private:
    const CashReport &reportOf(int id)
    {
        const auto [known, isNew] = m_reports.try_emplace(id);
        if (isNew)
            known->second = cashReport(id);
        return known->second;
    }

    static void check(const CashReport &report, const QDateTime &date)
    {
        if (report.id == 0)
            throw Error("Nieokreślony raport");
        if (report.closed && !hasRight("KAS_ModyfZamk"))
            throw Error("Raport zamknięty");
        CheckClosedPeriod(RowOperation::Post, false, date.date());
        if (date < cashTime(report.from) || date > cashTime(report.to))
            throw Error(outsideReport(report));
    }

    void fill(const CashItemValues &values, const CashReport &report, const QDateTime &date)
    {
        const auto set = [this](const char *field, const QVariant &value) { m_items[field].setValue(value); };
        const CashItem currencies = cashCurrencies(report, values.settlementCurrency, values.rate);
        const Currency rate = values.rate > 0 ? values.rate : cashRate(currencies, date.date(), true).given.rate.rate;
        if (rate <= 0)
            throw Error("Nieokreślony kurs waluty");
        set("@IKB", report.id);
        set("Rodzaj", int(values.kind));
        set("RodzajKonta", int(values.kind));
        set("KasaRodzaj", int(report.ofBank));
        set("@IDoc", report.numbering());
        set("DivideIntoUsers", report.perUser);
        set("@AutoUklad", true);
        set("Data", date);
        set("@IWalutaR", currencies.settlement.key);
        set("Kurs", QVariant::fromValue(rate));
        set("@NrInny", values.number);
        set("@IOpis1", values.description == 0 ? QVariant() : values.description);
        set("Opis2", values.text);
        if (report.otherUser > 0)
            set("@F7", report.otherUser + 500);
        if (values.contractor > 0) {
            auto &contractors = dataModule<TKDM>();
            set("@IKontrah", values.contractor);
            if (const int address = contractors.CurrentAddressId(values.contractor))
                set("@IKontrAdr", address);
            set("Osoba",
                database().value("SELECT \"Osoba\" FROM " + contractors.KontrT.SqlName() + R"( WHERE "@I"=?1)",
                                 {values.contractor}));
        }
        for (const auto &[column, value] : values.more)
            m_items[column].setValue(value);
    }

    QzTable m_items{"KP"};
    QzTable m_desks{"DOCTYPE"};
    TNr m_numbers;
    std::map<int, CashReport> m_reports;
};

} // namespace

QList<int> BookCashItems(const std::vector<CashItemValues> &items, const std::function<void(int done)> &stored)
{
    QList<int> ids;
    Booking booking;
    Transaction together(database(), database().firmFolder());
    for (const CashItemValues &item : items) {
        ids << booking.store(item);
        if (stored)
            stored(int(ids.size()));
    }
    booking.settleReports();
    together.commit();
    Transaction::afterCommit(database(), [] { dataModule<TdtmKasa>().ShowStored(); });
    return ids;
}
