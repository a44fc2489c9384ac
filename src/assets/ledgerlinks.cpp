// Documents of assets and items of equipment that were taken from the ledger.

#include "assets/srdm.h"

#include "base/formats.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "ledger/dtmksiega.h"
#include "ledger/offers.h"

namespace {

/// What a row takes over from its ledger entry, by the place in `readEntry`.
struct Link {
    const char *key, *date, *number, *ordinal, *contractor, *amount;
    AssetDocument kind;
    const char *shown; ///< the field that names the entry
};
constexpr Link ofDocument{"@I_KSIEGI", "Data", "Nr dowodu", "Lp ksiega", "@I_KONTRAHENTA", "Kwota", {}, "Księga"};
constexpr Link purchaseOfItem{"@I_KSIEGI",  "Data zakupu",       "Nr dowodu zakupu",      "Pozycja zakupu",
                              "@IDostawca", "Wartosc przyjecia", AssetDocument::Purchase, "Księga"};
constexpr Link saleOfItem{"@I_KsiegiS", "Data sprzedazy",     "Nr dowodu sprzedazy", "Pozycja sprzedazy",
                          "@INabywca",  "Wartosc likwidacji", AssetDocument::Sale,   "KsięgaS"};

/// The columns in which books have such purchases or sales.
LedgerColumns ledgerColumns(AssetDocument kind, bool forAssets)
{
    const auto books = Books::Kind(DM().CurrentFirmValue("Ksiegowosc").toInt());
    if (kind == AssetDocument::Purchase) {
        const LedgerColumns costs{otherCostsColumnOf(books)};
        return forAssets ? costs | LedgerColumns{fixedAssetColumn} : costs;
    }
    if (books == Books::Ledger)
        return {otherRevenueColumn};
    if (books == Books::LumpSum)
        return {0, 1, 2, 3, 4, 5, 21, 22};
    return {19, 21};
}

struct LinkedEntry {
    QDate day;
    QString number;
    std::optional<int> ordinal;
    int contractor = 0;
};

std::optional<LinkedEntry> linkedEntry(int entry)
{
    for (const auto &[day, number, ordinal, contractor] : rowsOf<QDate, QString, std::optional<int>, int>(
             R"(SELECT "Data wpisu","Nr dowodu","Lp","@IKontrah" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry}))
        return LinkedEntry{day, number, ordinal, contractor};
    return {};
}

void writeLink(QzTable &row, const Link &link, const LinkedEntry &entry)
{
    row[link.date] = entry.day;
    row[link.number] = entry.number;
    row[link.ordinal].setValue(entry.ordinal ? QVariant(*entry.ordinal) : QVariant());
    row[link.contractor].setValue(entry.contractor == 0 ? QVariant() : entry.contractor);
}

QString describe(int id)
{
    const auto entry = linkedEntry(id);
    if (!entry)
        return {};
    const QVariant contractor =
        database().value(R"(SELECT "Skrot" FROM )" + sqlNameOf("KONTRAH") + R"( WHERE "@I"=?1)", {entry->contractor});
    return QStringList{formatDate(entry->day), entry->number, contractor.toString()}.join(" / ").left(50);
}

void takeEntry(QzTable &row, const Link &link, AssetDocument kind, bool forAssets)
{
    const int entry = row[link.key].asInteger();
    const QVariant amount = entry == 0
        ? QVariant()
        : database().value(R"(SELECT sum(coalesce("Netto",0)+coalesce("Vat nieodliczany",0)) FROM firm."KSIEGPOZ"
                              WHERE "@IKsiega"=?1 AND "Kolumna" IN )"
                               + ledgerColumns(kind, forAssets).sql(),
                           {entry});
    writeLink(row, link, linkedEntry(entry).value_or(LinkedEntry()));
    row[link.amount].setValue(amount.isNull() ? QVariant()
                                              : QVariant::fromValue(Currency::fromDouble(amount.toDouble())));
}

/// The entries know how many rows were taken from them: such an entry can't be deleted.
void countLinks(const QVariantList &entries)
{
    for (const QVariant &entry : entries)
        if (entry.toInt() > 0)
            database().exec(R"(UPDATE firm."KSIEGA" SET
                "Powiazanie_ST"=(SELECT nullif(count(*),0) FROM firm."DOKST" WHERE "@I_KSIEGI"=?1),
                "Powiazanie_WYP"=(SELECT nullif(count(*),0) FROM firm."WYP" WHERE "@I_KSIEGI"=?1 OR "@I_KsiegiS"=?1)
                WHERE "@I"=?1)",
                            {entry});
}

/// Entries get other numbers when one is added before them.
void followOrdinals(const QString &table, const Link &link)
{
    database().exec(
        QString(R"(UPDATE firm."%1" SET "%2"=(SELECT "k"."Lp" FROM firm."KSIEGA" AS "k" WHERE "k"."@I"="%1"."%3")
                               WHERE "%3">0 AND EXISTS(SELECT 1 FROM firm."KSIEGA" AS "k"
                                                       WHERE "k"."@I"="%1"."%3" AND "k"."Lp"<>coalesce("%1"."%2",0)))")
            .arg(table, link.ordinal, link.key));
}

/// Before the row goes: entries count those that are there.
void unlink(QzTable &row, const QStringList &keys)
{
    QVariantList entries;
    for (const QString &key : keys) {
        entries << row[key].value();
        database().exec("UPDATE " + row.SqlName() + " SET " + quotedName(key) + R"(=NULL WHERE "@I"=?1)",
                        {row["@I"].asInteger()});
    }
    countLinks(entries);
}

} // namespace

void TSrDM::bindLedgerLinks()
{
    const auto bind = [this](QzTable &row, const Link &link, const std::function<AssetDocument()> &kind) {
        Field &shown = row[link.shown];
        shown.lookup = {.from = "KSIEGA", .key = link.key, .fromKey = "@I", .result = "Nr dowodu"};
        shown.lookupDataset = &tblKsiegaST;
        row.on.calcFields += [&row, &link] {
            if (const int entry = row[link.key].asInteger(); entry != 0)
                row[link.shown] = describe(entry);
        };
        row[link.key].onChange += [this, &row, &link, kind](const Field &) {
            takeEntry(row, link, kind(), &row == &tblDokST);
            row.NotifyWindow(AssetMessage::LedgerLinkChanged);
        };
        row.inside.afterWrite += [&row, &link] { countLinks({row[link.key].value(), row[link.key].oldValue()}); };
    };
    bind(tblDokST, ofDocument, [this] { return AssetDocument(tblDokST["Rodzaj"].asInteger()); });
    bind(tblWYP, purchaseOfItem, [] { return AssetDocument::Purchase; });
    bind(tblWYP, saleOfItem, [] { return AssetDocument::Sale; });
    tblDokST.inside.beforeDelete += [this] { unlink(tblDokST, {"@I_KSIEGI"}); };
    tblWYP.inside.beforeDelete += [this] { unlink(tblWYP, {"@I_KSIEGI", "@I_KsiegiS"}); };
    for (const auto &[table, link] :
         {std::pair{&tblDokST, &ofDocument}, std::pair{&tblWYP, &purchaseOfItem}, std::pair{&tblWYP, &saleOfItem}})
        table->on.beforeOpen += [link = link, name = table->tableName()] { followOrdinals(name, *link); };
    QzTable &ledger = dataModule<TdtmKsiega>().tblKsiega;
    ledger.on.afterPost += [this, &ledger] {
        if (ledger["Powiazanie_ST"].asInteger() > 0 || ledger["Powiazanie_WYP"].asInteger() > 0)
            UpdateLinkedAssetDocuments(ledger["@I"].asInteger());
    };
    tblKsiegaST.setSqlLayer("needed", "0"); // nobody needs to read the whole book
}

void TSrDM::ReopenLedgerEntryQuery(AssetDocument kind, bool forAssets)
{
    const int year = FirstWorkingDay().year();
    tblKsiegaST.setSqlLayer("needed",
                            R"("@I" IN (SELECT "@IKsiega" FROM firm."KSIEGPOZ"
                               WHERE "Data wpisu" BETWEEN ? AND ? AND "Kolumna" IN )"
                                + ledgerColumns(kind, forAssets).sql() + ')',
                            {QDate(year, 1, 1), QDate(year, 12, 31)});
    tblKsiegaST.EnsureOpen();
}

void TSrDM::UpdateLinkedAssetDocuments(int entry)
{
    const auto found = linkedEntry(entry);
    if (!found)
        return;
    const auto carry = [&](const char *table, const Link &link) {
        QzTable rows(table);
        rows.SetSilentFlags(true);
        rows.setSqlLayer("entry", quotedName(link.key) + "=?", {entry});
        for (rows.open(); !rows.eof() && !rows.isEmpty(); rows.next()) {
            rows.edit();
            writeLink(rows, link, *found);
            rows.post();
        }
    };
    carry("DOKST", ofDocument);
    carry("WYP", purchaseOfItem);
    carry("WYP", saleOfItem);
}
