// What stored entries keep although they would be reckoned otherwise today: it was declared so, or is paid so.

#include "ledger/closeddeclarations.h"
#include "ledger/dtmksiega.h"
#include "ledger/storedrows.h"

/// VAT that the buyer owes used to wait for his payment. An entry of that time goes on doing so when the month
/// of receipt was declared without it, or that of a payment with it: else the tax would be declared nowhere, or twice.
bool TdtmKsiega::staysOwedOnPayment(int entry, const Row &now) const
{
    const auto isOwed = [](const Row &row) {
        return isOwedOnReceipt(EntryKind(row["Rodzaj"].asInteger()), row["Sposob rozlicz. vat"].asInteger());
    };
    if (!isOwed(now))
        return false;
    const Row before = storedRow(entry);
    if (before["Rodzaj"].isNull() || !isOwed(before))
        return false;
    const bool isCorrected = isTyped(entry) && tblKsiega.state() == DatasetState::Edit;
    const std::vector<VatRow> rows = isCorrected ? m_before.registerRows() : VatRowsOf(entry);
    const QDate received = before["Data otrzym./sprzed."].asDate();
    return received.isValid() && isOwedOnPayment(rows, received)
        && (IsVatDeclared(now["Data otrzym./sprzed."].asDate()) || std::ranges::any_of(rows, [](const VatRow &row) {
                return row.date.isValid() && IsVatDeclared(row.date);
            }));
}

/// What a stored purchase with undeducted VAT asks for, until its positions change: its instalments add up to that,
/// whatever part of the VAT they hold.
std::optional<DualAmount> TdtmKsiega::paidBefore(int entry, const Row &now) const
{
    const auto asks = [](const Row &row) {
        return std::tuple(row["Rodzaj"].asInteger(), row["@IWaluta"].asInteger(), row["Kurs"].asCurrency(),
                          row["VatInPLN"].asBoolean());
    };
    if (isTyped(entry)) {
        DetailsBefore typed;
        typed.read(entry);
        if (tblKsiega.state() != DatasetState::Edit || typed.positions != m_before.positions)
            return {};
    }
    const auto stored = database().select(R"(SELECT "@RB","@RBWal" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry});
    if (stored.isEmpty() || stored[0][0].isNull() || asks(now) != asks(storedRow(entry)))
        return {};
    return DualAmount{RowValue(stored[0][0]).asCurrency(), RowValue(stored[0][1]).asCurrency()};
}
