#pragma once

#include "core/closedperiod.h"
#include "ledger/entrydetails.h"

/// VAT register rows follow from the positions of their entry, except in a VAT correction, where the user types them.
class TypedVatRows {
public:
    TypedVatRows(CurrentEntry &entry, EntryDetails &details, QzTable &tblKsgVat);

private:
    void completeNewRow(const Field &typed);
    void markServices();
    int serviceMark() const { return tblKsiega["WewExpUsl"].asBoolean() ? 0 : 1; } ///< "UE"
    void check() const;
    void checkOpen(RowOperation operation) const;

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    QzTable &tblKsiega, &tblKsgVat;
};
