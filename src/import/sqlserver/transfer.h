#pragma once

#include "import/sqlserver/vendorserver.h"

/// Takes the data of one entity over from another program's database: into the current firm, or into a new one. What is
/// there already stays, so it can be done again.
class Transfer {
public:
    explicit Transfer(VendorDatabase source) : m_source(std::move(source)) { }

    struct Kinds {
        bool owners = true, contractors = true, assets = true, equipment = true, events = true, vehicles = true;
    } kinds;

    /// Makes a firm of that name with all that the entity has, and the current one; or nothing at all. `ledger`: the
    /// other program keeps ledgers, whose kind it tells.
    void takeAsFirm(const QString &name, bool ledger);
    /// Adds to the current firm. Each kind comes in whole or not at all.
    void run();

    const QString &summary() const { return m_summary; } ///< a line each: "Liczba przeniesionych pojazdów: 2."
    const QString &warnings() const { return m_warnings; }

private:
    struct Step;
    static const QList<Step> &steps();
    void fillFirm(int number, bool ledger);
    void take(const Step &step);
    void takeContractors();
    void takeOwners();
    void takeTaxPeriods(int owner, const VendorRow &partner, int &count);
    void count(const QString &text, int number);

    VendorDatabase m_source;
    QString m_summary;
    QString m_warnings;
};
