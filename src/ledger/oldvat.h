#pragma once

class IniFile;
class TdtmKsiega;

// In the first versions a payment didn't settle its part of the VAT. Books from that time make up for it when they are
// opened for the first time after their conversion. Others have no note of it, and are left alone.

/// Notes in the settings of an installation that the firm's books came from tables that were files. Those that had it
/// done by an earlier version say so.
void noteOldVat(IniFile &settings, int firm);

/// Settles the VAT of the current firm, where that is noted.
void settleOldVat(TdtmKsiega &ledger);
