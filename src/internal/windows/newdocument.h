#pragma once

class WindowRegistry;

/// Announces the commands of the ledger that make an internal document of a period, each with its dialog:
/// "actDWSprzedazOkresowa", "actRozniceKurs", "actPitDebtDW", "actVatRR". They show the new document.
void registerNewDocuments(WindowRegistry &windows);
