#pragma once

class IniFile;
class TdtmKsiega;

// In the first versions a payment neither settled its part of the VAT nor told its entry what is left to pay. Books
// from that time make up for it when they are opened for the first time after their conversion. Others have no note of
// it, and are left alone.

/// Notes in the settings of an installation that the firm's books came from tables that were files. Those that had it
/// done by an earlier version say so.
void noteOldPayments(IniFile &settings, int firm);
void forgetOldPayments(IniFile &settings, int firm); ///< the firm gets other books

/// Lets the payments of the current firm settle their entries, where that is noted.
void settleOldPayments(TdtmKsiega &ledger);

/// VAT that waited for a payment may be due on another day by the rules of today: its rows are reckoned anew when books
/// come in, once for each firm. What was declared stays as it is.
void rebuildOldVat(TdtmKsiega &ledger);
