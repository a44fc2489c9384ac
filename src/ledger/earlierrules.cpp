#include "ledger/earlierrules.h"

#include "core/typedrows.h"
#include "entries/closeddeclarations.h"
#include "entries/settledentry.h"
#include "entries/snapshot.h"
#include "entries/storedrows.h"

OwedVat owedVatOf(int entry, const Row &now, const DetailsBefore *corrected)
{
    using enum OwedVat;
    const auto by = [](const Row &row, OwedVat rule) {
        VatEntry entry = vatEntryOf(row);
        entry.owed = rule;
        return entry;
    };
    if (!dayOwed(by(now, WhenBought)).isValid())
        return WhenBought;
    const Row before = StoredEntry(entry);
    if (before["Rodzaj"].isNull() || !dayOwed(by(before, WhenBought)).isValid())
        return WhenBought;
    const std::vector<VatRow> rows = corrected ? corrected->registerRows() : VatRowsOf(entry);
    const OwedVat stored = isDeclaredSo(by(before, WhenBought), rows) ? WhenBought
        : isDeclaredSo(by(before, OnReceipt), rows)                   ? OnReceipt
                                                                      : OnPayment;
    if (std::ranges::any_of(rows, [](const VatRow &row) { return row.date.isValid() && IsVatDeclared(row.date); }))
        return stored;
    for (const OwedVat rule : {WhenBought, OnReceipt})
        if (rule == stored || !IsVatDeclared(dayOwed(by(now, rule))))
            return rule;
    return OnPayment;
}

std::optional<DualAmount> paidBefore(int entry, const Row &now, const DetailsBefore *corrected)
{
    const auto asks = [](const Row &row) {
        return std::tuple(row["Rodzaj"].asInteger(), row["@IWaluta"].asInteger(), row["Kurs"].asCurrency(),
                          row["VatInPLN"].asBoolean());
    };
    if (corrected) {
        DetailsBefore typed;
        typed.read(entry);
        if (typed.positions != corrected->positions)
            return {};
    }
    for (const auto &[toPay, inCurrency] : rowsOf<Currency, Currency>(
             R"(SELECT "@RB","@RBWal" FROM firm."KSIEGA" WHERE "@I"=?1 AND "@RB" IS NOT NULL)", {entry}))
        if (asks(now) == asks(StoredEntry(entry)))
            return DualAmount{toPay, inCurrency};
    return {};
}
