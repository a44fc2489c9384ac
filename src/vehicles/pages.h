#pragma once

#include "print/printout.h"

class VehicleRecords;

// What is printed of the vehicle on which `tblSam` stands.

/// "Ewidencja przejazdów": a page for each month of the period of work with trips, whose columns follow what the
/// vehicle is recorded for.
Printout tripRecord(const VehicleRecords &records);
/// "Zestawienie faktur": the same of its invoices.
Printout invoiceRecord(const VehicleRecords &records);
/// "Zestawienie kosztów": from January to the month on which `tblKosztPrzeb` stands.
Printout costRecord(const VehicleRecords &records);
