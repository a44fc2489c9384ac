#include "cash/booking.h"

#include "cash/balances.h"
#include "cash/dtmkasa.h"
#include "contractors/kdm.h"
#include "core/closedperiod.h"
#include "core/program.h"
#include "engine/condition.h"
#include <map>

GivenRate cashRate(const CashItem &currencies, QDate date, const RateLookup &how)
{
    const int foreign = currencies.ofRate().key;
    if (foreign == currencies.zloty)
        return {foreign, {}, {{1}}};
    const QDate day = rateDayOfMoney(date);
    return {foreign, day, dataModule<TdtmWaluty>().RateAtDate(foreign, day, how)};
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

    /// Without its payments.
    void store(const CashItemValues &values)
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
        m_stored.push_back({item, values.payments});
    }
    /// The payments of all items, and what follows from them. Answers the keys of the items.
    QList<int> settle() const
    {
        std::vector<InstalmentToPay> instalments;
        for (const auto &[item, payments] : m_stored)
            for (const CashPayment &payment : payments)
                if (payment.payment != 0)
                    instalments.push_back({item, payment.payment, payment.amount});
        if (!instalments.empty())
            payInstalments(instalments);
        QList<int> ids;
        for (const auto &[item, payments] : m_stored) {
            ids << item.id;
            for (const CashPayment &payment : payments) {
                const int row = payment.payment != 0 ? payment.payment
                                                     : addPayment(item, payment.side, payment.amount, payment.text);
                if (!payment.more.isEmpty())
                    updateRow("PLATNOSC", row, payment.more);
            }
        }
        QHash<int, QList<Row>> paid;
        const auto [condition, keys] = keyCondition(R"("@IKP")", ids);
        for (const Row &row : storedRows("PLATNOSC", condition, keys))
            paid[row["@IKP"].asInteger()] << row;
        for (const auto &[item, payments] : m_stored)
            updateRow("KP", item.id, turnoverColumns(item.money, paid.value(item.id)));
        for (const auto &[id, report] : m_reports)
            settleReport(id);
        return ids;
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
        const Currency rate =
            values.rate > 0 ? values.rate : cashRate(currencies, date.date(), {.quiet = true}).given.rate.rate;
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
                database().value("SELECT \"Osoba\" FROM " + contractors.KontrT.sqlName() + R"( WHERE "@I"=?1)",
                                 {values.contractor}));
        }
        for (const auto &[column, value] : values.more)
            m_items[column].setValue(value);
    }

    QzTable m_items{"KP"};
    QzTable m_desks{"DOCTYPE"};
    TNr m_numbers;
    std::map<int, CashReport> m_reports;
    std::vector<std::pair<PayingItem, std::vector<CashPayment>>> m_stored;
};

} // namespace

QList<int> bookCashItems(const std::vector<CashItemValues> &items)
{
    Booking booking;
    Transaction together(database(), database().firmFolder());
    for (const CashItemValues &item : items)
        booking.store(item);
    const QList<int> ids = booking.settle();
    together.commit();
    Transaction::afterCommit(database(), [] { dataModule<TdtmKasa>().showStored(); });
    return ids;
}
