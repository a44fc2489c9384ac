#pragma once

#include "core/detailrows.h"
#include "core/qztable.h"

/// Economic events: what entries are about, with the defaults that entries take over. Contractors hold copies of the
/// defaults of their usual event, which follow it.
class EconomicEvents {
public:
    explicit EconomicEvents(QzTable &tblZdarzenie);

    int AddZdarzenie(const QString &text); ///< a new one; answers its key

private:
    void askAboutContractors();
    void passOnDefaults();

    QzTable &tblZdarzenie;
    ColumnValues m_changedDefaults; ///< of the event being stored
};
