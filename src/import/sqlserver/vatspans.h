#pragma once

#include "import/sqlserver/vendorserver.h"
#include <QDate>
#include <vector>

/// How a firm declared its VAT from a day on; a null `to` is open.
struct VatSpan {
    QDate from, to;
    int declaration = 0; ///< monthly, quarterly, quarterly with advances
    bool operator==(const VatSpan &) const = default;
};

/// The other program keeps the last quarter of each way. The first one began with the books.
std::vector<VatSpan> vatSpans(const QList<VendorRow> &rows);
