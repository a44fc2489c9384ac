#pragma once

#include <QHash>
#include <QString>

/// A ledger entry that came from the invoicing program.
struct ImportedInvoice {
    int id = 0; ///< 0: it isn't in the ledger
    int contractor = 0;
    QString number;
};

/// Finds ledger entries by the keys that invoices ("@IFakt") and goods receipts ("@IPz") have in the program they came
/// from. Reads them once.
class ImportedInvoices {
public:
    ImportedInvoices();
    ImportedInvoice entryOf(int invoice, int goodsReceipt = 0) const;

private:
    QHash<int, ImportedInvoice> m_invoices, m_receipts;
};
