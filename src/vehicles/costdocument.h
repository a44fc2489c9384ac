#pragma once

#include "vehicles/costs.h"
#include <QString>

class VehicleRecords;

/// What the internal document of a vehicle's costs says: whose vehicle it is, and the year up to `month`.
struct CostText {
    QString number, make, owner, user; ///< of the vehicle
    int year = 0;
    int month = 0;
    VehicleYear costs{};
};
QString CostTableText(const CostText &text); ///< lines end with "\r"

/// Whether the month on which `tblKosztPrzeb` stands can be booked: it costs something, and neither it nor a later
/// month of its year is closed.
bool mayBookCosts(const VehicleRecords &records);
/// Earlier months of its year that have a cost and no document. None can be made once this month is booked.
QStringList monthsLeftBehind(const VehicleRecords &records);
/// Books its cost by a new internal document, with which the month is closed. Answers the "@I" of the document; throws,
/// and changes nothing, when it can't be made.
int bookCosts(VehicleRecords &records);
