/*
 * Turns names, currency codes and rates of imported documents into row identifiers, adding rows
 * where none is found. takeCurrency first makes sure the currency exists, then lets noteCurrency
 * fill the entry, and finally attaches the rate rows; noteCurrency alone writes nothing to the
 * dictionaries.
 */
#include "incoming/importdictionaries.h"

#include "core/typedrows.h"
#include "currencies/currencies.h"
#include "currencies/currencylist.h"
#include "data/dm.h"

int DictionaryKeys::operator[](const QString &name)
{
    m_table.EnsureOpen();
    // Cut to the column's size before the search, so that a long name finds the shortened row it
    // was stored as, instead of adding another.
    const QString text = name.trimmed().left(m_table[m_column].size());
    if (text.isEmpty())
        return 0;
    // A reference into the hash: the return at the end fills it, so a repeated name skips the
    // table. The hash minds case while the search doesn't, so "Kg" and "kg" get two hash entries
    // but one row.
    int &id = m_known[text];
    if (id != 0)
        return id;
    const FilteredMeanwhile all(m_table, {});
    const SilentMeanwhile silent(m_table);
    if (!m_table.locateKnown(m_column, {text}, LocateOption::CaseInsensitive)) {
        m_table.append();
        m_table[m_column] = text;
        m_table.post();
    }
    return id = m_table["@I"].asInteger();
}

/// A new row of a table that no window shows.
static int added(const QString &table, const ColumnValues &values)
{
    QzTable rows(table);
    rows.SetSilentFlags(true);
    rows.open();
    rows.append();
    for (const auto &[column, value] : values)
        rows[column].setValue(value);
    rows.post();
    return rows["@I"].asInteger();
}

int importedCurrency(const QString &code)
{
    if (code.isEmpty())
        return DM().zlotyId();
    const int known = dataModule<TdtmWaluty>().FindByCode(code);
    return known > 0 ? known : added("WALUTY", {{"NAZWA_NUM", currencyPlace(code)}});
}

/// The row of the bank's rate that a document names; 0 for one that isn't kept: the rate of a day is that of all firms.
static int rowOfRate(int currency, const ImportDocument::Rate &rate)
{
    if (!rate.day.isValid())
        return 0;
    const auto known = rowOf<int, Currency>(
        R"(SELECT "@I","KURS" FROM bin."WALPOZ" WHERE "@I_WALUTY"=?1 AND "DATA"=?2 ORDER BY "@I" LIMIT 1)",
        {currency, rate.day});
    // A stored rate that differs is left alone: with 4.32 kept and 4.30 in the document the result
    // is 0, and the entry carries its own rate without naming a row.
    if (known)
        return std::get<Currency>(*known) == rate.rate ? std::get<int>(*known) : 0;
    return added(
        "WALPOZ",
        {{"@I_WALUTY", currency}, {"DATA", rate.day}, {"KURS", rate.rate.toDouble()}, {"Tabela", rate.table.left(20)}});
}

static const ImportDocument::Rate &rateOf(const ImportDocument &document)
{
    return document.rate.rate.isZero() ? document.vatRate : document.rate;
}

void noteCurrency(EntryToBook &entry, const ImportDocument &document)
{
    entry.currency =
        document.currency.isEmpty() ? DM().zlotyId() : dataModule<TdtmWaluty>().FindByCode(document.currency);
    if (isForeignCurrency(entry.currency) && !rateOf(document).rate.isZero())
        entry.rate = rateOf(document).rate; // else the bank's one of that day
}

/// Unless the gross amount in the currency has the VAT, too: then all of it is owed so.
static bool isVatOwedInPln(const ImportDocument &document)
{
    // Net 100 and gross 123 in the currency give false; 100 and 100 give true. Rows lacking either
    // amount don't count, so a document without any such pair gives true.
    return document.vatInPln.value_or(std::ranges::none_of(document.rows, [](const ImportDocument::Row &row) {
        return row.netForeign && row.grossForeign && *row.netForeign != *row.grossForeign;
    }));
}

void takeCurrency(EntryToBook &entry, const ImportDocument &document)
{
    // Has to come before noteCurrency, which only looks the code up and would not find a currency
    // that is yet to be added.
    importedCurrency(document.currency); // may be a new one
    noteCurrency(entry, document);
    if (!isForeignCurrency(entry.currency))
        return;
    entry.others.emplaceBack("VatInPLN", isVatOwedInPln(document));
    const ImportDocument::Rate &rate = rateOf(document);
    const ImportDocument::Rate &vatRate = document.vatRate.rate.isZero() ? rate : document.vatRate;
    if (rate.rate.isZero())
        return;
    const int row = rowOfRate(entry.currency, rate), vatRow = rowOfRate(entry.currency, vatRate);
    // The VAT rate is written even when its row is 0, so a rate that differs from the stored one
    // isn't lost. "NBP" is set only when both rates have a row.
    entry.others << ColumnValues{{"@IKurs", row},
                                 {"@IKursV", vatRow},
                                 {"KursV", QVariant::fromValue(vatRate.rate)},
                                 {"NBP", row > 0 && vatRow > 0}};
}
