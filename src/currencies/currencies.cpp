#include "currencies/currencies.h"

#include "base/dates.h"
#include "base/formats.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "currencies/currencylist.h"
#include "data/dm.h"

TdtmWaluty::TdtmWaluty() : DataModule("dtmWaluty")
{
    tblWaluty.ownDetails(tblWalutyPoz, "@I_WALUTY");
    tblWalutyPoz.setIndexName("IWaluta_Data");
    bindCurrencies();
    bindRates();
}

// --- Typing currencies and rates

void TdtmWaluty::bindCurrencies()
{
    tblWaluty["Mnoznik"].displayFormat = "0";
    tblWaluty.on.calcFields += [this] {
        const Field &place = tblWaluty["NAZWA_NUM"];
        tblWaluty["Kraj"] = place.isNull() ? QString() : currencyCountry(place.asInteger());
        tblWaluty["Mnoznik"] = CurrencyUnit(place.asInteger());
    };
    tblWaluty.on.beforePost += [this] {
        const Field &code = tblWaluty["NAZWA_NUM"];
        if (code.isNull() || code.asInteger() == noCurrency)
            throw Error("Nieokreślona waluta");
        if (tblWaluty.state() == DatasetState::Edit && code.value() != code.oldValue()
            && (code.oldValue().toInt() == 0 || tblWaluty["@UC"].asInteger() > 0))
            throw Error("Nie można zmienić waluty, która jest używana.");
        if (hasRows(R"(bin."WALUTY" WHERE "NAZWA_NUM"=?1 AND "@I"<>?2)", {code.value(), tblWaluty["@I"].value()}))
            throw Error("Taka pozycja już istnieje");
    };
    tblWaluty.on.afterPost += [this] { offerFirstRates(); };
    tblWaluty.KeptDetails = [] { return "pozycje"; };
    tblWaluty.on.beforeDelete += [this] {
        if (tblWaluty["@I"].asInteger() == DM().zlotyId())
            throw Error("Nie można usunąć waluty PLN.");
    };
}

void TdtmWaluty::bindRates()
{
    QzTable &rate = tblWalutyPoz;
    rate.on.beforeInsert += rate.on.beforeEdit += rate.on.beforeDelete += [this] { EditWithRetry(tblWaluty); };
    keepRateRules(rate);
}

void TdtmWaluty::keepRateRules(QzTable &rate)
{
    rate.on.newRecord += [this, &rate] { proposeRate(rate); };
    rate.on.beforePost += [&rate] { checkRate(rate); };
    rate.on.calcFields += [&rate] {
        QString text = formatAmount(rate["KURS"].asCurrency(), 4);
        if (!rate["DATA"].isNull())
            text += " z " + rate["DATA"].asDate().toString("dd-MM-yy");
        if (!rate["Tabela"].isNull())
            text += " tabela " + rate["Tabela"].asString();
        rate["Kurs z dnia"] = text;
    };
    rate["KURS"].displayFormat = "0.0000";
    rate["KURS"].onValidate += [&rate](const Field &value) {
        if (const int uses = rate["@UC"].asInteger(); uses > 0 && value.asFloat() != value.oldValue().toDouble())
            throw Error(QString("Ten kurs został już wpisany na dokumenty (liczba wpisów: %1). Nie można go "
                                "modyfikować.")
                            .arg(uses));
    };
}

void TdtmWaluty::checkRate(const QzTable &rate)
{
    const bool zloty = rate["@I_WALUTY"].asInteger() == DM().zlotyId();
    refuseWithout(rate, {{"Data", zloty || !rate["DATA"].isNull()}, {"Kurs", rate["KURS"].asCurrency() > 0}});
    if (!zloty
        && hasRows(R"(bin."WALPOZ" WHERE "@I_WALUTY"=?1 AND "DATA"=?2 AND "@I"<>?3)",
                   {rate["@I_WALUTY"].value(), rate["DATA"].value(), rate["@I"].value()}))
        throw Error("Kurs z tego dnia już istnieje.");
    askAboutFarRate(rate, "KURS", rate["@I_WALUTY"].asInteger(), rate["DATA"].asDate());
}

void TdtmWaluty::askAboutFarRate(const QzTable &row, const QString &column, int currency, QDate day)
{
    constexpr int month = 31, year = 366;
    const Currency rate = row[column].asCurrency();
    if (row[column].value() == row[column].oldValue() || rate <= 0 || !isForeignCurrency(currency))
        return;
    const auto ownKey = [&row](const char *table) { return row.tableName() == table ? row["@I"].asInteger() : 0; };
    auto known = rowsOf<Currency, QDate>(
        R"(SELECT "KURS","DATA" FROM bin."WALPOZ" WHERE "@I_WALUTY"=?1 AND "@I"<>?2 AND "KURS">0
                                                    AND "DATA" BETWEEN ?3 AND ?4 ORDER BY "DATA")",
        {currency, ownKey("WALPOZ"), day.addDays(-year), day.addDays(year)});
    if (database().tableExists(database().firmFolder(), "KSIEGA"))
        std::ranges::copy(rowsOf<Currency, QDate>(
                              R"(SELECT "Kurs","Data wpisu" FROM firm."KSIEGA" WHERE "@IWaluta"=?1 AND "@I"<>?2
                                 AND "Kurs">0 AND "Data wpisu" BETWEEN ?3 AND ?4 ORDER BY "Data wpisu")",
                              {currency, ownKey("KSIEGA"), day.addDays(-month), day.addDays(month)}),
                          std::back_inserter(known));

    const auto daysTo = [day](const auto &one) { return std::abs(day.daysTo(std::get<1>(one))); };
    const bool areNear = std::ranges::any_of(known, [&](const auto &one) { return daysTo(one) <= month; });
    if (areNear)
        std::erase_if(known, [&](const auto &one) { return daysTo(one) > month; });
    const auto isUsual = [rate, most = areNear ? 1.1 : 2](const auto &one) {
        const double times = rate.toDouble() / std::get<0>(one).toDouble();
        return std::max(times, 1 / times) <= most;
    };
    if (known.empty() || std::ranges::any_of(known, isUsual))
        return;
    const auto &[nearest, itsDay] = *std::ranges::min_element(known, {}, daysTo);
    goOnOnlyIfConfirmed("Kurs " + formatAmount(rate, 4) + " bardzo różni się od kursu " + formatAmount(nearest, 4)
                            + " z dnia " + formatDate(itsDay) + ". Czy jest prawidłowy?",
                        column);
}

/// The day that a document lacks, else the one after the last. The rate before it mostly differs by little; a first one
/// has to be typed.
void TdtmWaluty::proposeRate(QzTable &rate)
{
    const int currency = rate["@I_WALUTY"].asInteger();
    QDate day = m_missing.value(currency);
    if (!day.isValid() || quotedRate(currency, day).rate.isKnown()) {
        const DayRate last = rateFound(R"("@I_WALUTY"=?1 ORDER BY "DATA" DESC)", {currency});
        day = last.day.isValid() ? last.day.addDays(1) : WorkingDate();
    }
    rate["DATA"] = day;
    if (const DayRate near = nearestRate(currency, day); near.rate.isKnown())
        rate["KURS"] = near.rate.rate;
}

// --- Rates of documents

static QDate workingDayUpTo(QDate day)
{
    while (!IsWorkingDay(day))
        day = day.addDays(-1);
    return day;
}

/// The first rate of the condition, which ends with the order.
DayRate TdtmWaluty::rateFound(const QString &condition, const QVariantList &values)
{
    for (const auto &[id, currency, rate, day] : rowsOf<int, int, Currency, QDate>(
             R"(SELECT "@I","@I_WALUTY","KURS","DATA" FROM bin."WALPOZ" WHERE )" + condition + " LIMIT 1", values))
        return {{rate, unitOf(currency)}, id, day};
    return {};
}

DayRate TdtmWaluty::rateAtRow(int row)
{
    return rateFound(R"("@I"=?1)", {row});
}

/// The rate of that day or of the last working day before it.
DayRate TdtmWaluty::quotedRate(int currency, QDate day)
{
    const DayRate last = rateFound(R"("@I_WALUTY"=?1 AND "DATA"<=?2 ORDER BY "DATA" DESC)", {currency, day});
    return last.rate.isKnown() && last.day >= workingDayUpTo(day) ? last : DayRate();
}

bool TdtmWaluty::hasNewRate(const GivenRate &rate, Currency now)
{
    if (now != rate.given.rate.rate || !rate.day.isValid())
        return false;
    const DayRate quoted = quotedRate(rate.currency, rate.day);
    return quoted.rate.isKnown() && (quoted.row != rate.given.row || quoted.rate != rate.given.rate);
}

/// The latest rate before that day, or else the first one after it.
DayRate TdtmWaluty::nearestRate(int currency, QDate day)
{
    const DayRate before = rateFound(R"("@I_WALUTY"=?1 AND "DATA"<=?2 ORDER BY "DATA" DESC)", {currency, day});
    return before.rate.isKnown() ? before : rateFound(R"("@I_WALUTY"=?1 ORDER BY "DATA")", {currency});
}

DayRate TdtmWaluty::RateAtDate(int currency, QDate day, const RateLookup &how)
{
    if (currency == 0)
        return {{1, 1}};
    const QString code = CodeOf(currency);
    if (code.isEmpty())
        throw Error("Nie można znaleźć wybranej waluty.");
    if (currency == DM().zlotyId())
        return {{1, 1}, rateFound(R"("@I_WALUTY"=?1)", {currency}).row};

    DayRate found = quotedRate(currency, day);
    if (found.rate.isKnown())
        return found;
    const QDate quoted = workingDayUpTo(day);
    const auto reason = [&] {
        return nearestRate(currency, day).rate.isKnown() ? "Nie można określić kursu "
                + (how.prefix + ' ' + code).trimmed() + " na dzień " + formatDate(quoted) + '.'
                                                         : "Waluta " + code + " ma nieokreślone kursy.";
    };
    if (fetchTables(reason(), quoted, how.quiet))
        if (found = quotedRate(currency, day); found.rate.isKnown())
            return found;
    found = nearestRate(currency, day);
    if (!how.quiet) {
        m_missing[currency] = quoted;
        if (found.rate.isKnown() || !how.isKnownToLack)
            WarningMsg(reason()
                       + (found.rate.isKnown() ? " Zostanie przyjęty kurs na dzień " + formatDate(found.day) + '.'
                                               : " Wpisz kurs ręcznie."));
    }
    return found;
}

int TdtmWaluty::unitOf(int currency)
{
    return CurrencyUnit(database().value(R"(SELECT "NAZWA_NUM" FROM bin."WALUTY" WHERE "@I"=?1)", {currency}).toInt());
}

QString TdtmWaluty::CodeOf(int currency)
{
    const QVariant place = database().value(R"(SELECT "NAZWA_NUM" FROM bin."WALUTY" WHERE "@I"=?1)", {currency});
    return place.isNull() ? QString() : currencyCode(place.toInt());
}

int TdtmWaluty::FindByCode(const QString &code)
{
    const QVariant currency =
        database().value(R"(SELECT "@I" FROM bin."WALUTY" WHERE "NAZWA_NUM"=?1)", {currencyPlace(code)});
    return currency.isNull() ? -1 : currency.toInt();
}

bool isForeignCurrency(int currency)
{
    return currency != 0 && currency != DM().zlotyId();
}

QDate rateDay(QDate issued, QDate sold)
{
    const bool bySale = issued.year() >= 2014 && sold.isValid() && sold < issued;
    return (bySale ? sold : issued).addDays(-1);
}

QDate rateDayOfMoney(QDate day)
{
    return ProgIniReadBool(u"Kasa", u"KasaKursZDniaPoprzedniego", true) ? day.addDays(-1) : day;
}
