#pragma once

#include "core/closedperiod.h"
#include "core/datamodule.h"
#include "vehicles/costs.h"
#include <QSet>

namespace VehicleMessage {
/// To the window of trips or invoices: the user gave the row a date, which may still change.
inline constexpr TableMessage DateTyped{1190};
} // namespace VehicleMessage

/// The firm's vehicles, each with its trips, the invoices for its running and, from both, its costs by months. A month
/// whose costs went into an internal document closes the vehicle's records up to its end, within its year.
///
/// Trips, invoices and costs are those of the vehicle on which `tblSam` stands. The twelve months of a year come with
/// its first trip or invoice, and are stored together with each one.
class VehicleRecords : public DataModule {
public:
    VehicleRecords();

    QzTable tblSam{*this, "tblSam", "SAM"}; ///< opens its details too
    QzTable tblPrzej{*this, "tblPrzej", "PRZEJ"};
    QzTable tblFaktSam{*this, "tblFaktSam", "FAKTSAM"};
    QzTable tblKosztPrzeb{*this, "tblKosztPrzeb", "KOSPRZEB"};
    QzTable tblTrasy{*this, "tblTrasy", "TRASY"};
    QzTable tblCele{*this, "tblCele", "CELE"};
    QzTable tblRodzZak{*this, "tblRodzZak", "RODZZAK"};
    QzTable tblUzytSam{*this, "tblUzytSam", "UZYTSAM"};

    /// Up to which day the vehicle's records of a year are closed: by the firm's books, or by a month of that year with
    /// an internal document. Null when nothing is.
    QDate VehicleClosedDate(int year) const;
    void CheckVehicleClosedPeriod(RowOperation operation, QDate date) const; ///< throws

    /// The costs of the vehicle's year; all 0 where nothing is recorded.
    VehicleYear yearOfCosts(int year) const;

    /// The highest reading after a trip of the vehicle; -1 when there is none.
    double LastOdometerReading(QDate until = {9999, 12, 31}) const;

private:
    bool settlesCosts() const { return tblSam["Prywatny"].asBoolean(); }
    bool provesVat() const { return tblSam["Vat100Procent"].asBoolean(); }
    QDate endOfUse() const;
    void checkUsePeriod(QDate date) const;

    // vehicles.cpp
    void bindVehicles();
    void takeOverOldUsers() const;
    void proposeShortName(const Field &typed);
    void checkVehicle() const;
    void warnOfRowsOutside(const QzTable &rows, const QString &which) const;
    void checkDeleteVehicle() const;
    void bindDictionaries();

    // trips.cpp
    void bindTrips();
    void newTrip();
    void rateTyped();
    void firstReadingFollows();
    static Currency rateAt(QDate day, int engine);
    void warnOfNewEngine() const;
    void valueFollows();
    void readingFollows();
    void readingTyped();
    bool contradictsReadings() const;
    void checkTrip();
    void numberTrips(int vehicle, QDate month) const;

    // records.cpp
    void bindInvoices();
    void checkInvoice() const;
    void bindCosts();
    void bindRecords(QzTable &rows);
    void settle(int vehicle, const QSet<QDate> &changed) const;
    void costTyped();

    QSet<QDate> m_months; ///< first days of those that the row being written or deleted belongs to
};
