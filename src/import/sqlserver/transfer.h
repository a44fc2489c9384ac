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

    /// Makes a firm of that name with the entity's own data, and the current one. `ledger`: the other program keeps
    /// ledgers, whose kind it tells.
    void makeFirm(const QString &name, bool ledger);
    /// The kinds in their order. Each comes in whole or not at all.
    void run();

    const QString &summary() const { return m_summary; } ///< a line each: "Liczba przeniesionych pojazdów: 2."
    const QString &warnings() const { return m_warnings; }

private:
    struct Step;
    static const QList<Step> &steps();
    void take(const Step &step);
    void takeContractors();
    void takeOwners();
    void takeTaxPeriods(int owner, const VendorRow &partner, int &count);
    void count(const QString &text, int number);

    VendorDatabase m_source;
    bool m_lumpSum = false;
    QString m_summary;
    QString m_warnings;
};
