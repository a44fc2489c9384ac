#include "cash/statements/ledgerlinks.h"

#include "core/opendatabase.h"

LedgerLinks::LedgerLinks()
{
    // Of two with one key the first counts.
    for (const QVariantList &row :
         database().select(R"(SELECT "@IFakt","@IPz","@I","@IKontrah","Nr dowodu" FROM firm."KSIEGA"
                              WHERE "@IFakt">0 OR "@IPz">0 ORDER BY "@I" DESC)")) {
        const ImportedInvoice entry{row[2].toInt(), row[3].toInt(), row[4].toString()};
        if (row[0].toInt() > 0)
            m_invoices.insert(row[0].toInt(), entry);
        if (row[1].toInt() > 0)
            m_receipts.insert(row[1].toInt(), entry);
    }
}

ImportedInvoice LedgerLinks::entryOf(int invoice, int goodsReceipt) const
{
    const ImportedInvoice entry = m_invoices.value(invoice);
    return entry.id > 0 ? entry : m_receipts.value(goodsReceipt);
}
