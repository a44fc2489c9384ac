/*
 * Ties freshly booked corrections to the ledger entries they correct. The corrections are read
 * first, then the ledger is indexed by invoice and by receipt identifier, and each match is
 * written in one transaction, so a failure midway leaves no partial links.
 */
#include "incoming/importcorrections.h"

#include "core/detailrows.h"
#include "core/typedrows.h"
#include "ledger/dtmksiega.h"
#include <QHash>

void linkImportedCorrections(const QList<int> &entries)
{
    if (entries.isEmpty())
        return;
    const auto corrections = rowsOf<int, int, int, EntryKind, int, QDate>(
        R"(SELECT "@I","@IFKor","@IPKor","Rodzaj","Sposob rozlicz. vat","Data wpisu" FROM firm."KSIEGA"
           WHERE "@I">=?1 AND "Rodzaj" IN (5,8)
           AND (coalesce("@IFKor",0)>0 OR coalesce("@IPKor",0)>0))",
        {*std::ranges::min_element(entries)});
    if (corrections.empty())
        return;
    QHash<int, int> byInvoice, byReceipt;
    // Descending order lets the lowest "@I" overwrite later ones: if entries 12 and 7 share an
    // invoice, 7 stays.
    for (const auto &[id, invoice, receipt] : rowsOf<int, int, int>(
             R"(SELECT "@I","@IFakt","@IPz" FROM firm."KSIEGA" WHERE "@IFakt">0 OR "@IPz">0 ORDER BY "@I" DESC)")) {
        byInvoice[invoice] = id;
        byReceipt[receipt] = id;
    }
    Transaction together(database(), database().firmFolder());
    for (const auto &[id, invoice, receipt, kind, mode, entered] : corrections) {
        const int corrected = invoice > 0 ? byInvoice.value(invoice) : byReceipt.value(receipt);
        if (corrected <= 0 || corrected == id)
            continue;
        updateRow("KSIEGA", id, {{"@KorektaDoI", corrected}});
        const auto method = kind == EntryKind::Purchase ? methodOfPurchase(corrected) : std::nullopt;
        if (!method)
            continue;
        const auto usual = [&](Books::Method of) { return defaultVatMode(of, kind, entered.year()); };
        // Only a mode that is the default of the opposite method is replaced; others stay. The
        // mode is stored before the VAT rows are rebuilt.
        if (mode == usual(*method == Books::Cash ? Books::Accrual : Books::Cash)) {
            updateRow("KSIEGA", id, {{"Sposob rozlicz. vat", usual(*method)}});
            dataModule<TdtmKsiega>().RebuildVatRows(id);
        }
    }
    together.commit();
}
