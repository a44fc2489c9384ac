#pragma once

class CurrentEntry;

// What speaks against the VAT of an entry. All throw.

void checkVat(const CurrentEntry &entry); ///< all of this, before it is stored
void checkVatWindow(const CurrentEntry &entry); ///< it belongs into the ledger window of the other kind
/// The net amount of a car may go to taxed or to mixed sales, not to both.
void checkPurposes(int entry);
