/*
 * Keeps the references from rows of other tables to the internal document made from them. One
 * constant table says where each linked kind has its key and number, and the functions build their
 * SQL from it, so a kind without a row there is simply passed over. On deletion, releaseLinks
 * belongs in the transaction and showLinks after it.
 */
#include "internal/links.h"

#include "core/datamodule.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "engine/catalogue.h"
#include "payments/typeddocuments.h"
#include <algorithm>

namespace {

struct Link {
    InternalKind kind;
    const char *table;
    const char *document; ///< the column with its key
    const char *number; ///< the one with its number, if any
    const char *released = "NULL"; ///< what takes the place of the key
};

constexpr Link links[]{
    {InternalKind::VehicleCosts, "KOSPRZEB", "@IDowodu", "Nr Dowodu"},
    {InternalKind::Depreciation, "AMORTST", "@I_NR_DOWODU", "Nr dowodu", "0"}, // it is asked about later
    {InternalKind::SalesSummary, "KSIEGA", "@IDowod", nullptr},
    {InternalKind::ExchangeDifferences, "PLATNOSC", "@IRozniceKursDW", nullptr},
    {InternalKind::FarmPurchases, "KSIEGA", "@IDW_VatRR", nullptr},
};

// ?1 is the document's key, so placeholders in `changes` start at ?2. An empty text from `changes`
// means that nothing is to be written for that link.
void update(InternalKind kind, int document, const std::function<QString(const Link &)> &changes,
            const QVariantList &values = {})
{
    for (const Link &link : links)
        if (const QString columns = link.kind == kind ? changes(link) : QString(); !columns.isEmpty())
            database().exec("UPDATE firm." + quotedName(link.table) + " SET " + columns + " WHERE "
                                + quotedName(link.document) + "=?1",
                            QVariantList{document} + values);
}

} // namespace

bool isLinked(InternalKind kind, int document)
{
    return std::ranges::any_of(links, [=](const Link &link) {
        return link.kind == kind
            && hasRows("firm." + quotedName(link.table) + " WHERE " + quotedName(link.document) + "=?1", {document});
    });
}

void refuseTypedLinks(int document)
{
    // Payments in złoty are left out, and so are those with no currency, since a comparison with
    // NULL isn't true in SQL.
    refuseDocumentsTypedElsewhere(
        listOf<int>(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IRozniceKursDW"=?1 AND "@IWalutaToPay"<>?2)",
                    {document, DM().zlotyId()}));
}

void releaseLinks(InternalKind kind, int document)
{
    // Comes before the first update, so a refusal leaves the links as they were.
    if (kind == InternalKind::ExchangeDifferences)
        refuseTypedLinks(document);
    // For Depreciation this sets the key to 0 and the number to NULL; the other kinds get NULL as
    // the key, and those without a number column have nothing more to clear.
    const auto release = [=](int key) {
        update(kind, key, [](const Link &link) {
            return quotedName(link.document) + '=' + link.released
                + (link.number ? "," + quotedName(link.number) + "=NULL" : "");
        });
    };
    release(document);
    // Such write-offs carry the key with a minus: deleting document 12 releases rows that name 12
    // and rows that name -12.
    if (kind == InternalKind::Depreciation)
        release(-document); // write-offs that were taken back
}

void showLinks(InternalKind kind)
{
    for (const Link &link : links)
        if (link.kind == kind)
            DataModules::forEachTable([&](QzTable &table) {
                // A table in the middle of an edit is left alone, so the refresh doesn't disturb
                // what is being typed.
                if (table.tableName() == link.table && table.active() && !table.isEditing())
                    table.refresh();
            });
}

void renumberLinks(InternalKind kind, int document, const QString &number)
{
    // Kinds that store just the key give an empty text here, so no update is sent for them.
    update(kind, document, [](const Link &link) { return link.number ? quotedName(link.number) + "=?2" : QString(); },
           {number});
}
