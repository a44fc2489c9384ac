#pragma once

class WindowRegistry;

/// Announces the windows of the ledger.
void registerLedgerWindows(WindowRegistry &windows);
