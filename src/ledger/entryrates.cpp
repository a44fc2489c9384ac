// Entries in a foreign currency: their rates, and what is reckoned anew when one changes.

#include "core/fieldhelpers.h"
#include "core/requiredvalues.h"
#include "data/currencies.h"
#include "data/dm.h"
#include "ledger/dtmksiega.h"
#include "ledger/storedrows.h"
#include <QScopedValueRollback>

bool TdtmKsiega::isForeign() const
{
    return isForeignCurrency(tblKsiega["@IWaluta"].asInteger());
}

/// The currency and the day on which the entry's rates depend. Without a day of issue it is issued as it is entered.
std::pair<int, QDate> TdtmKsiega::ratesWanted() const
{
    if (!isForeign())
        return {DM().ZlotyId(), {}};
    const Field &issued = tblKsiega[tblKsiega["Data wystawienia"].isNull() ? "Data wpisu" : "Data wystawienia"];
    return {tblKsiega["@IWaluta"].asInteger(), rateDay(issued.asDate(), tblKsiega["Data sprzedazy"].asDate())};
}

ExchangeRate TdtmKsiega::rateOfEntry() const
{
    return {tblKsiega["Kurs"].asCurrency(), currencies().UnitOf(tblKsiega["@IWaluta"].asInteger())};
}

void TdtmKsiega::bindRates()
{
    const auto bind = [this](const char *column, void (TdtmKsiega::*check)(const Field &) const,
                             void (TdtmKsiega::*typed)(const Field &)) {
        tblKsiega[column].onValidate += [this, check](const Field &field) {
            if (!m_completing && !tblKsiega.Silent())
                (this->*check)(field);
        };
        tblKsiega[column].onChange += [this, typed](const Field &field) {
            if (!m_completing && !tblKsiega.Silent())
                (this->*typed)(field);
        };
    };
    bind("@IWaluta", &TdtmKsiega::checkCurrency, &TdtmKsiega::currencyTyped);
    for (const char *rate : {"@IKurs", "@IKursV", "Kurs", "KursV"})
        bind(rate, &TdtmKsiega::checkRate, &TdtmKsiega::rateTyped);
    bind("VatInPLN", &TdtmKsiega::checkVatInPln, &TdtmKsiega::vatInPlnTyped);
    tblKsiega["NBP"].onChange += [this](const Field &byBank) {
        if (m_completing || tblKsiega.Silent())
            return;
        if (byBank.asBoolean())
            RefreshEntryRates();
        else
            ClearFields(tblKsiega, {"@IKurs", "@IKursV"}); // they are typed from now on
    };
}

// --- What may be typed

void TdtmKsiega::checkCurrency(const Field &currency) const
{
    refuseIfBooked("Nie można zmieniać waluty");
    if (currency.asInteger() == 0)
        throw Error("Waluta nie może być nieokreślona.");
    askAboutCurrencies(ofContractor("@IWaluta").toInt(), currency.asInteger());
}

void TdtmKsiega::checkRate(const Field &rate) const
{
    if (!rate.name().startsWith(u'@') && !rate.isNull() && rate.asCurrency() <= 0)
        throw Error("Kurs nie może być zerowy.");
    if (!isForeign())
        return;
    const bool ofVat = rate.name().endsWith(u'V');
    if (ofVat && !tblKsiega["Zaplacono"].asCurrency().isZero())
        throw Error("Nie można zmieniać kursu walutowego VAT jeśli zostały już wpisane jakieś zapłaty.");
    refuseIfBooked(ofVat ? "Nie można zmieniać kursu walutowego VAT" : "Nie można zmieniać kursu waluty");
}

void TdtmKsiega::checkVatInPln(const Field &inPln) const
{
    refuseIfBooked("Nie można zmieniać znacznika \"VAT w PLN\"");
    if (!tblKsiega["Zaplacono"].asCurrency().isZero())
        GoOnOnlyIfConfirmed(
            QString("Po zmianie znacznika \"VAT w PLN\" zapłaty wprowadzone na zakładce \"Płatności\" zostaną "
                    "usunięte. Na pewno %1 ten znacznik?")
                .arg(inPln.asBoolean() ? "włączyć" : "wyłączyć"));
}

// --- Rates

void TdtmKsiega::currencyTyped(const Field &)
{
    {
        const QScopedValueRollback completing(m_completing, true);
        tblKsiega["NBP"] = true;
        RefreshEntryRates();
    }
    tblKsiega.NotifyWindow(LedgerMessage::CurrencyChanged);
}

void TdtmKsiega::RefreshEntryRates()
{
    struct Rates {
        Currency rate = 1, ofVat = 1;
        int row = 0, rowOfVat = 0;
    } now;
    const int currencyBefore = std::exchange(m_ratesOf, ratesWanted()).first;
    const auto [currency, day] = m_ratesOf;
    if (isForeign() && !IsOpeningBalance()) {
        if (!tblKsiega["NBP"].asBoolean())
            return; // they are typed
        const DayRate rate = day.isValid() ? currencies().RateAtDate(currency, day) : DayRate();
        // Without a rate nothing may be reckoned: the entry can't be stored before one is typed.
        now = {rate.rate.rate, rate.rate.rate, rate.row, rate.row};
    } else if (!isForeign()) {
        now.row = now.rowOfVat = std::max(currencies().RateAtDate(currency, day, {.quiet = true}).row, 0);
    }
    const QScopedValueRollback completing(m_completing, true);
    const Currency before = tblKsiega["Kurs"].asCurrency(), ofVatBefore = tblKsiega["KursV"].asCurrency();
    SetFieldOrNull(tblKsiega["@IKurs"], now.row);
    SetFieldOrNull(tblKsiega["@IKursV"], now.rowOfVat);
    SetFieldOrNull(tblKsiega["Kurs"], now.rate);
    SetFieldOrNull(tblKsiega["KursV"], now.ofVat);
    if (now.rate != before || now.ofVat != ofVatBefore || currency != currencyBefore) {
        recalcAtRate({before, currencies().UnitOf(currencyBefore)});
        tblKsiega.NotifyWindow(LedgerMessage::RateChanged);
    }
}

/// A rate was typed, or a row of the central bank's chosen. Where the VAT isn't paid in zł there is only one rate, and
/// where none was known yet the first one holds for both.
void TdtmKsiega::rateTyped(const Field &typed)
{
    const QScopedValueRollback completing(m_completing, true);
    const bool ofVat = typed.name().endsWith(u'V');
    const bool oneRate = IsSaleOrPurchase() && !tblKsiega["VatInPLN"].asBoolean();
    const ExchangeRate before = typed.name() == "Kurs" ? ExchangeRate() : rateOfEntry();
    if (typed.name().startsWith(u'@')) {
        const DayRate chosen = currencies().RateAtRow(typed.asInteger());
        for (const QString &end : {QString(), QString("V")})
            if (oneRate || ofVat == !end.isEmpty() || tblKsiega["Kurs" + end].isNull()) {
                SetFieldIfChanged(tblKsiega["@IKurs" + end], typed.asInteger());
                if (chosen.rate.isKnown())
                    SetFieldIfChanged(tblKsiega["Kurs" + end], chosen.rate.rate);
            }
    } else if (ofVat && tblKsiega["Kurs"].isNull()) {
        tblKsiega["Kurs"] = typed;
    } else if (!ofVat && (oneRate || !tblKsiega["NBP"].asBoolean() || tblKsiega["KursV"].isNull())) {
        tblKsiega["KursV"] = typed;
    }
    recalcAtRate(before);
    tblKsiega.NotifyWindow(LedgerMessage::RateChanged);
}

/// The amounts in the currency stand, those in zł follow the rate unless it is the same as `before`: converted to and
/// fro they would lose a grosz.
void TdtmKsiega::recalcAtRate(const ExchangeRate &before)
{
    const int entry = tblKsiega["@I"].asInteger();
    std::vector<StoredPosition> positions = PositionsOf(entry);
    if (positions.empty())
        return;
    tblKsgPoz.finishEdit();
    const ExchangeRate now = rateOfEntry();
    Transaction together(database(), database().firmFolder());
    if (now != before) {
        for (StoredPosition &stored : positions)
            stored.position = changeExchange(stored.position, now);
        UpdatePositionAmounts(positions);
    }
    storeSettled(entry);
    together.commit();
    SetPositionsChanged();
    refreshDetails();
}

// --- VAT that is paid in zł

void TdtmKsiega::vatInPlnTyped(const Field &inPln)
{
    const QScopedValueRollback completing(m_completing, true);
    if (IsSaleOrPurchase() && !inPln.asBoolean()) {
        tblKsiega["@IKursV"] = tblKsiega["@IKurs"];
        tblKsiega["KursV"] = tblKsiega["Kurs"];
    }
    if (HasPositions()) {
        const int entry = tblKsiega["@I"].asInteger();
        Transaction together(database(), database().firmFolder());
        database().exec(R"(DELETE FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {entry});
        storeSettled(entry);
        together.commit();
        SetPositionsChanged();
        refreshDetails();
    }
    tblKsiega.NotifyWindow(LedgerMessage::VatInPlnChanged);
}
