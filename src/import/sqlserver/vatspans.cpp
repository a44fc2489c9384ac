#include "import/sqlserver/vatspans.h"

#include "base/dates.h"

std::vector<VatSpan> vatSpans(const QList<VendorRow> &rows)
{
    std::vector<VatSpan> spans;
    QDate next(2000, 1, 1); // before any book
    for (const VendorRow &row : rows) {
        VatSpan span{next, {}, row.number("mv_Metoda")};
        const int quarter = row.number("mv_Kwartal");
        if (quarter >= 1 && quarter <= 4) {
            span.to = EndOfMonthDate(QDate(row.number("mv_Rok"), quarter * 3, 1));
            if (span.to < span.from)
                continue; // told twice
            next = span.to.addDays(1);
        }
        spans.push_back(span);
        if (span.to.isNull()) // holds until today
            break;
    }
    return spans;
}
