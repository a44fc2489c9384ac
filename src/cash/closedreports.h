#pragma once

#include "cash/currentcash.h"

/// Closed reports: who may still change them, and the order in which they are closed and opened.
class ClosedReports {
public:
    explicit ClosedReports(const CurrentCash &cash) : m_cash(cash), tblKasa(cash.tblKasa) { }

    void ToggleClosed(); ///< closes the current report or opens it, after a question; in the order of their dates
    /// Throws for a closed report, or asks once who may change it all the same.
    void checkReportOpen(int report);
    void checkReportOpen(); ///< the current one
    bool isLocked(int report) const; ///< and the user didn't choose to change it
    void checkLater() const; ///< a report isn't put before one that is closed
    void reportScrolled(); ///< what he chose holds for the current report

    struct Neighbour {
        bool closed;
        QString number;
    };
    std::optional<Neighbour> neighbour(bool next, bool onlyClosed = false) const;

private:
    const CurrentCash &m_cash;
    QzTable &tblKasa;
    int m_unlocked = 0; ///< the closed report that the user chose to change
};
