#pragma once

#include "engine/database.h"

class IniFile;

/// Fills what books of earlier versions lack: the zloty as the currency of entries and payments, net totals, dates that
/// had one column. Only empty columns are filled, so that newer books stay as they are. `folder` is the firm's in
/// `books`; `general` has the currencies and forms of payment that it will work with. What doesn't add up is left for
/// the check of the books, where their user sees it. `hasForeignRests`: the entries tell what is left to pay in their
/// currency, so that nothing is where they are empty.
void completeOldLedger(Database &books, const QString &folder, Database &general, bool hasForeignRests);

/// The same for users, firms and their accounts, once there are currencies.
void completeOldGeneralData(Database &general);

/// The column for the date of sale once held others than the one that counted, until the first start of a later version
/// put that there, up to 2013, and noted it in its settings. What differs since then, its user typed. `settings` came
/// with the books; where they know nothing of the firm, nothing changes.
void correctOldSaleDates(Database &books, const QString &folder, const IniFile &settings, int firm);
