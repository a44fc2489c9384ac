#pragma once

/// A data module whose tables show figures that their file may hold otherwise, because writing them all would take too
/// long: "Lp" of the ledger.
class WritesOut {
public:
    virtual void writeOut() = 0; ///< brings the file up to date

protected:
    ~WritesOut() = default;
};

/// Before tables are read as the file holds them: by SQL of users, by conditions, for other programs. Does what
/// `DataModules::finishPutOff` does, too.
void writeOut();
