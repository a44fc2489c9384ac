#include "ledger/earlierrules.h"

#include "base/row.h"
#include "core/opendatabase.h"
#include "core/typedrows.h"
#include "ledger/closeddeclarations.h"
#include "ledger/detailsbefore.h"
#include "ledger/settledentry.h"
#include "ledger/storedrows.h"

bool staysOwedOnPayment(int entry, const Row &now, const DetailsBefore *corrected)
{
    const auto isOwed = [](const Row &row) {
        return isOwedOnReceipt(EntryKind(row["Rodzaj"].asInteger()), row["Sposob rozlicz. vat"].asInteger());
    };
    if (!isOwed(now))
        return false;
    const Row before = StoredEntry(entry);
    if (before["Rodzaj"].isNull() || !isOwed(before))
        return false;
    const std::vector<VatRow> rows = corrected ? corrected->registerRows() : VatRowsOf(entry);
    const QDate received = before["Data otrzym./sprzed."].asDate();
    return received.isValid() && isOwedOnPayment(rows, received)
        && (IsVatDeclared(now["Data otrzym./sprzed."].asDate()) || std::ranges::any_of(rows, [](const VatRow &row) {
                return row.date.isValid() && IsVatDeclared(row.date);
            }));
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
