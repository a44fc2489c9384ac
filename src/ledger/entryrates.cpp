#include "ledger/entryrates.h"

#include "checks/payments.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "data/dm.h"
#include "entries/storedrows.h"
#include "ledger/messages.h"

/// The currency and the day on which the entry's rates depend. Without a day of issue it is issued as it is entered.
GivenRate EntryRates::ratesWanted() const
{
    if (!m_entry.isForeign())
        return {DM().zlotyId(), {}};
    const Field &issued = tblKsiega[tblKsiega["Data wystawienia"].isNull() ? "Data wpisu" : "Data wystawienia"];
    return {tblKsiega["@IWaluta"].asInteger(), rateDay(issued.asDate(), tblKsiega["Data sprzedazy"].asDate())};
}

EntryRates::EntryRates(CurrentEntry &entry, EntryDetails &details, TypedBack &typedBack, QzTable &positions)
    : m_entry(entry), m_details(details), m_typedBack(typedBack), tblKsiega(entry.tblKsiega), tblKsgPoz(positions)
{
    const auto bind = [this](const char *column, void (EntryRates::*check)(const Field &) const,
                             void (EntryRates::*typed)(const Field &)) {
        tblKsiega[column].onValidate += [this, check](const Field &field) {
            if (tblKsiega.followsTyping())
                (this->*check)(field);
        };
        tblKsiega[column].onChange += [this, typed](const Field &field) {
            if (tblKsiega.followsTyping())
                (this->*typed)(field);
        };
    };
    bind("@IWaluta", &EntryRates::checkCurrency, &EntryRates::currencyTyped);
    for (const char *rate : {"@IKurs", "@IKursV", "Kurs", "KursV"})
        bind(rate, &EntryRates::checkRate, &EntryRates::rateTyped);
    bind("VatInPLN", &EntryRates::checkVatInPln, &EntryRates::vatInPlnTyped);
    tblKsiega["NBP"].onChange += [this](const Field &byBank) {
        if (!tblKsiega.followsTyping())
            return;
        if (byBank.asBoolean())
            RefreshEntryRates();
        else
            ClearFields(tblKsiega, {"@IKurs", "@IKursV"}); // they are typed from now on
    };
}

// --- What may be typed

void EntryRates::checkCurrency(const Field &currency) const
{
    refuseIfBooked(tblKsiega, currency, "Nie można zmieniać waluty");
    if (currency.asInteger() == 0)
        throw Error("Waluta nie może być nieokreślona.");
    askAboutCurrencies(m_entry.ofContractor("@IWaluta").toInt(), currency.asInteger());
}

void EntryRates::checkRate(const Field &rate) const
{
    if (!rate.name().startsWith(u'@') && !rate.isNull() && rate.asCurrency() <= 0)
        throw Error("Kurs nie może być zerowy.");
    if (!m_entry.isForeign())
        return;
    const bool ofVat = rate.name().endsWith(u'V');
    if (ofVat && !tblKsiega["Zaplacono"].asCurrency().isZero())
        throw Error("Nie można zmieniać kursu walutowego VAT jeśli zostały już wpisane jakieś zapłaty.");
    refuseIfBooked(tblKsiega, rate,
                   ofVat ? "Nie można zmieniać kursu walutowego VAT" : "Nie można zmieniać kursu waluty");
}

void EntryRates::checkVatInPln(const Field &inPln) const
{
    refuseIfBooked(tblKsiega, inPln, "Nie można zmieniać znacznika \"VAT w PLN\"");
    if (!tblKsiega["Zaplacono"].asCurrency().isZero())
        goOnOnlyIfConfirmed(
            QString("Po zmianie znacznika \"VAT w PLN\" zapłaty wprowadzone na zakładce \"Płatności\" zostaną "
                    "usunięte. Na pewno %1 ten znacznik?")
                .arg(inPln.asBoolean() ? "włączyć" : "wyłączyć"));
}

void EntryRates::askAboutCurrencies(int ofContractor, int ofEntry, const QString &whatFollows) const
{
    if (ofContractor == 0 || ofEntry == 0 || ofContractor == ofEntry || m_entry.modes.ImportMode)
        return;
    goOnOnlyIfConfirmed("Waluta kontrahenta (" + dataModule<TdtmWaluty>().CodeOf(ofContractor)
                        + ") różni się od waluty wpisu (" + dataModule<TdtmWaluty>().CodeOf(ofEntry) + "). "
                        + whatFollows + "Kontynuować?");
}

// --- Rates

void EntryRates::currencyTyped(const Field &)
{
    if (m_typedBack.takeBack("@IWaluta")) {
        noteRates();
        m_details.follow();
    } else {
        const auto completing = tblKsiega.completing();
        tblKsiega["NBP"] = true;
        RefreshEntryRates();
    }
    m_typedBack.followed();
    tblKsiega.NotifyWindow(LedgerMessage::CurrencyChanged);
}

void EntryRates::followDates()
{
    const GivenRate wanted = ratesWanted();
    const Currency rate = tblKsiega["Kurs"].asCurrency();
    const bool chosen = tblKsiega["KursV"].asCurrency() != rate; // only its user gives the VAT another one
    if (wanted.currency != m_rate.currency || wanted.day != m_rate.day
        || (!chosen && dataModule<TdtmWaluty>().hasNewRate(m_rate, rate)))
        RefreshEntryRates();
}

void EntryRates::RefreshEntryRates()
{
    struct Rates {
        Currency rate = 1, ofVat = 1;
        int row = 0, rowOfVat = 0;
    } now;
    const GivenRate hadBefore = std::exchange(m_rate, ratesWanted());
    const int currencyBefore = hadBefore.currency, currency = m_rate.currency;
    const QDate day = m_rate.day;
    if (m_entry.isForeign() && !m_entry.IsOpeningBalance()) {
        if (!tblKsiega["NBP"].asBoolean())
            return; // they are typed
        const bool isSame = currency == currencyBefore;
        if (day.isValid())
            m_rate.given = dataModule<TdtmWaluty>().RateAtDate(
                currency, day, {.isKnownToLack = isSame && !hadBefore.given.rate.isKnown()});
        if (isSame && !m_rate.given.rate.isKnown())
            return; // the table has none: what its user typed stays
        const DayRate &rate = m_rate.given;
        // Without a rate nothing may be reckoned: the entry can't be stored before one is typed.
        now = {rate.rate.rate, rate.rate.rate, rate.row, rate.row};
    } else if (!m_entry.isForeign()) {
        now.row = now.rowOfVat = std::max(dataModule<TdtmWaluty>().RateAtDate(currency, day, {.quiet = true}).row, 0);
    }
    const auto completing = tblKsiega.completing();
    const Currency before = tblKsiega["Kurs"].asCurrency(), ofVatBefore = tblKsiega["KursV"].asCurrency();
    setFieldOrNull(tblKsiega["@IKurs"], now.row);
    setFieldOrNull(tblKsiega["@IKursV"], now.rowOfVat);
    setFieldOrNull(tblKsiega["Kurs"], now.rate);
    setFieldOrNull(tblKsiega["KursV"], now.ofVat);
    if (now.rate != before || now.ofVat != ofVatBefore || currency != currencyBefore) {
        recalcAtRate();
        tblKsiega.NotifyWindow(LedgerMessage::RateChanged);
    }
}

/// A rate was typed, or a row of the central bank's chosen. Where the VAT isn't paid in zł there is only one rate, and
/// where none was known yet the first one holds for both.
void EntryRates::rateTyped(const Field &typed)
{
    const auto completing = tblKsiega.completing();
    const bool ofVat = typed.name().endsWith(u'V');
    const bool oneRate = m_entry.IsSaleOrPurchase() && !tblKsiega["VatInPLN"].asBoolean();
    if (typed.name().startsWith(u'@')) {
        const DayRate chosen = dataModule<TdtmWaluty>().rateAtRow(typed.asInteger());
        // The rate of the day was missing, and now replaces what was proposed for both.
        const auto isOfDay = [&](const QString &end) {
            return m_rate.day.isValid() && tblKsiega["@IKurs" + end].asInteger() == m_rate.given.row
                && dataModule<TdtmWaluty>().quotedRate(m_rate.currency, m_rate.day).row == typed.asInteger();
        };
        for (const QString &end : {QString(), QString("V")})
            if (oneRate || ofVat == !end.isEmpty() || tblKsiega["Kurs" + end].isNull() || isOfDay(end)) {
                setFieldIfChanged(tblKsiega["@IKurs" + end], typed.asInteger());
                if (chosen.rate.isKnown())
                    setFieldIfChanged(tblKsiega["Kurs" + end], chosen.rate.rate);
            }
    } else if (ofVat && tblKsiega["Kurs"].isNull()) {
        tblKsiega["Kurs"] = typed;
    } else if (!ofVat && (oneRate || !tblKsiega["NBP"].asBoolean() || tblKsiega["KursV"].isNull())) {
        tblKsiega["KursV"] = typed;
    }
    recalcAtRate();
    tblKsiega.NotifyWindow(LedgerMessage::RateChanged);
}

void EntryRates::recalcAtRate()
{
    std::vector<StoredPosition> positions = positionsOf(m_entry.id());
    const ExchangeRate now = m_entry.exchange();
    if (positions.empty()) {
        m_ofAmounts = now;
        return;
    }
    tblKsgPoz.finishEdit();
    Transaction together(database(), database().firmFolder());
    if (now != m_ofAmounts) {
        tblKsiega.noteEdit();
        for (StoredPosition &stored : positions)
            stored.position = changeExchange(stored.position, now);
        updatePositionAmounts(positions);
    }
    m_details.follow();
    together.commit();
    m_ofAmounts = now;
    keepSettled();
}

void EntryRates::catchUp()
{
    if (m_entry.exchange() != m_ofAmounts)
        recalcAtRate();
}

// --- VAT that is paid in zł

void EntryRates::vatInPlnTyped(const Field &inPln)
{
    const auto completing = tblKsiega.completing();
    if (m_entry.IsSaleOrPurchase() && !inPln.asBoolean()) {
        tblKsiega["@IKursV"] = tblKsiega["@IKurs"];
        tblKsiega["KursV"] = tblKsiega["Kurs"];
    }
    if (m_entry.hasPositions())
        m_details.follow();
    keepSettled();
    tblKsiega.NotifyWindow(LedgerMessage::VatInPlnChanged);
}

void EntryRates::keepSettled()
{
    if (!m_entry.IsCurrencyVatInPln())
        return;
    Transaction together(database(), database().firmFolder());
    if (database().exec(R"(UPDATE firm."KSIEGPOZ" SET "R"=0 WHERE "@IKsiega"=?1 AND "R"<>0)", {m_entry.id()}) == 0)
        return;
    m_details.follow();
    together.commit();
    WarningMsg("W dokumentach krajowych w walucie nie można wykluczać poszczególnych pozycji z rozrachunków/płatności. "
               "W polu \"R\" zostanie przywrócona wartość TAK.");
}
