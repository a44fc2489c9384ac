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

/// VAT that the buyer owes, of imported services above all, used to wait for his payment or the seller's invoice.
/// Entries of that time declare it when they were bought, once for each firm; what was to be declared already stays as
/// it is.
void declareOldAcquisitions(TdtmKsiega &ledger);

/// On the cash method, supplies to the EU and services that are taxed abroad used to wait for their payment, too. They
/// are declared when they were made now, once for each firm, but for months that were declared already.
void declareOldSalesAbroad(TdtmKsiega &ledger);

/// The latest day of "nie później niż 180 dni" used to be reckoned from the invoice also when that was issued after the
/// sale. It comes earlier now, once for each firm, but for closed declarations.
void bringOldDeadlinesForward(TdtmKsiega &ledger);
