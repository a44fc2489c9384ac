#include "ledger/entrydefaults.h"

#include "core/knownrows.h"
#include "core/session.h"
#include "data/dm.h"
#include "payments/dtmplatnosc.h"

/// What the row of a dictionary says of new entries.
static EntryDefaults defaultsOf(const QString &dictionary, int id)
{
    EntryDefaults defaults;
    if (id == 0)
        return defaults;
    for (const auto &[days, vatMode, column] : knownRowsOf<std::optional<int>, std::optional<int>, int>(
             R"(SELECT "Termin","Kiedy vat","@IKolumna" FROM )" + sqlNameOf(dictionary) + R"( WHERE "@I"=?1)", {id}))
        defaults = {.days = days, .vatMode = vatMode, .column = column};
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
    if (entry.contractor != 0)
        for (const auto &[currency, event, paysVat, country, nip] : knownRowsOf<int, int, bool, int, QString>(
                 QString(R"(SELECT "@IWaluta","%1",coalesce("PlatnikVat",1),"Kraj","Nip" FROM %2 WHERE "@I"=?1)")
                     .arg(purchaseInAccounts ? "@IZdarzenieZ" : "@IZdarzenie", sqlNameOf("KONTRAH")),
                 {entry.contractor})) {
            std::tie(around.contractor.currency, around.contractor.event) = std::tie(currency, event);
            around.contractorPaysVat = paysVat;
            around.contractorHasEuNumber = country > 0 && !nip.isEmpty();
        }
    const bool usual = typed == TypedField::Contractor && around.contractor.event != 0;
    around.event = defaultsOf("ZDARZEN", usual ? around.contractor.event : entry.event);
    if (typed == TypedField::Kind && entry.kind == EntryKind::GoodsImport)
        if (const auto last = rowOf<bool>(R"(SELECT "ImpTow" FROM firm."KSIEGA" WHERE "Rodzaj"=?1 AND "Data wpisu">=?2
                                             ORDER BY "@I" DESC LIMIT 1)",
                                          {int(EntryKind::GoodsImport), firstDeclaredImports}))
            around.declaresImports = std::get<0>(*last);
    return around;
}
