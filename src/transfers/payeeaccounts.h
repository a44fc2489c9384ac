#pragma once

#include "core/detailrows.h"

// The accounts to which transfers go: where they stand, and which one holds for a transfer.

/// That of a contractor: `chosen` of KONTAB when it is one of his, else the one on his card. In a firm with currencies
/// it is one in `currency` ("@I" of WALUTY), the default one before others, where he has any.
QString contractorsAccount(int contractor, int currency, int chosen);

/// That of the tax office in "@IOdbiorca", for the kind of tax and the day of the transfer; "" for none.
QString taxAccountOf(const Row &transfer);

/// The account that its tax office, or ZUS, has on the day of the transfer, where that depends on it. Offices' accounts
/// were others once.
ColumnValues officeAccountValues(const Row &transfer);

/// The payer's own account at ZUS: the one on his last transfer there among `transfers`, of the firm that pays. ""
/// until it is typed once.
QString ownZusAccount(const QString &nip, const QString &transfers = R"(firm."NPRZELEW")");
