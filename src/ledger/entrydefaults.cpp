#include "ledger/entrydefaults.h"

#include "contractors/dtmplatnosc.h"
#include "core/session.h"
#include "data/dm.h"

/// What the row of a dictionary says of new entries.
static EntryDefaults defaultsOf(const QString &dictionary, int id)
{
    EntryDefaults defaults;
    if (id == 0)
        return defaults;
    const auto rows = database().select(
        R"(SELECT "Termin","Kiedy vat","@IKolumna" FROM )" + sqlNameOf(dictionary) + R"( WHERE "@I"=?1)", {id});
    if (rows.isEmpty())
        return defaults;
    if (!rows[0][0].isNull())
        defaults.days = rows[0][0].toInt();
    if (!rows[0][1].isNull())
        defaults.vatMode = rows[0][1].toInt();
    defaults.column = rows[0][2].toInt();
    return defaults;
}

EntrySurroundings SurroundingsOf(const EntryFields &entry, TypedField typed, const Books &books, bool vatLedger,
                                 bool hasPositions)
{
    EntrySurroundings around{.books = books,
                             .today = WorkingDate(),
                             .periodBegin = WorkingPeriodBegin(),
                             .periodEnd = WorkingPeriodEnd(),
                             .hasPositions = hasPositions,
                             .vatLedger = vatLedger,
                             .contractor = defaultsOf("KONTRAH", entry.contractor)};
    around.contractor.days = dataModule<TdtmPlatnosc>().PaymentTermsOf(entry.contractor).days;
    const bool purchaseInAccounts = books.kind == Books::FullAccounting && !isSale(entry.kind);
    const auto own = entry.contractor == 0
        ? QList<QVariantList>()
        : database().select(QString(R"(SELECT "@IWaluta","%1" FROM %2 WHERE "@I"=?1)")
                                .arg(purchaseInAccounts ? "@IZdarzenieZ" : "@IZdarzenie", sqlNameOf("KONTRAH")),
                            {entry.contractor});
    if (!own.isEmpty()) {
        around.contractor.currency = own[0][0].toInt();
        around.contractor.event = own[0][1].toInt();
    }
    const bool usual = typed == TypedField::Contractor && around.contractor.event != 0;
    around.event = defaultsOf("ZDARZEN", usual ? around.contractor.event : entry.event);
    return around;
}
