#pragma once

#include "entries/vatregister.h"
#include "entries/vatstatus.h"
#include <vector>

class Database;

/// The periods of a firm's VAT status as they are stored, in the order of their start.
std::vector<VatPeriod> vatPeriodsOf(int firm);
std::vector<VatPeriod> vatPeriodsOf(Database &general, int firm); ///< in other general data than the open ones

VatPeriod VatStatusAt(QDate date); ///< of the current firm
VatDeclaration vatDeclarationOf(QDate day); ///< how it declares the VAT of a day
inline constexpr int vatDueDay = 25; ///< of the month after a period: until then its VAT is declared and paid
bool paysVatIn(QDate day); ///< whether it does in the month or quarter that is declared with that day
/// Whether it drove a taxi in the period of work. Its card no longer says so once it left VAT.
bool droveTaxi();

/// The share of taxed sales in a year of a firm; nothing when its VAT registers are empty.
std::optional<Currency> taxedShareOf(int firm, int year);
/// What a firm sold in a year while it paid no VAT, as exempt sales: the share is that of the whole year.
YearRegisters salesWithoutVat(int firm, int year);
/// Keeps the share of taxed sales of a year in the current firm's periods, unless a colleague has changed these since
/// they were read. Throws, with the reason, when later periods leave no room for it.
void SaveTaxedShareToVatParams(int year, Currency share, std::vector<VatPeriod> &periods);
