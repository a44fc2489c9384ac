#include "assets/ledgerlinks.h"

#include "assets/operationvalue.h"
#include "base/formats.h"
#include "base/polish.h"
#include "core/countedrows.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/repair.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "currencies/currencies.h"
#include "internal/document.h"
#include "ledger/dtmksiega.h"
#include "payments/typeddocuments.h"

namespace {

/// What a row takes over from its ledger entry.
struct Link {
    const char *key, *date, *number, *ordinal, *contractor, *amount;
    const char *shown; ///< the field that names the entry
    const char *use; ///< when its use begins or ends: on that date, unless the user typed another one
};
constexpr Link ofDocument{"@I_KSIEGI", "Data", "Nr dowodu", "Lp ksiega", "@I_KONTRAHENTA", "Kwota", "Księga", nullptr};
constexpr Link purchaseOfItem{"@I_KSIEGI",  "Data zakupu",       "Nr dowodu zakupu", "Pozycja zakupu",
                              "@IDostawca", "Wartosc przyjecia", "Księga",           "Data przyjecia"};
constexpr Link saleOfItem{"@I_KsiegiS",        "Data sprzedazy", "Nr dowodu sprzedazy",
                          "Pozycja sprzedazy", "@INabywca",      "Wartosc likwidacji",
                          "KsięgaS",           "Data likwidacji"};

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

ColumnValues valuesFrom(const LinkedEntry &entry, const Link &link)
{
    return {{link.date, entry.day},
            {link.number, entry.number},
            {link.ordinal, entry.ordinal ? QVariant(*entry.ordinal) : QVariant()},
            {link.contractor, entry.contractor == 0 ? QVariant() : entry.contractor}};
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

/// What other assets leave of an invoice; all of it when they leave nothing.
Currency restOf(Currency amount, int entry, AssetDocument kind, int document)
{
    const auto [taken] =
        *rowOf<Currency>(R"(SELECT sum("Kwota") FROM firm."DOKST" WHERE "@I_KSIEGI"=?1 AND "Rodzaj"=?2 AND "@I"<>?3)",
                         {entry, int(kind), document});
    return taken.abs() < amount.abs() ? amount - taken : amount;
}

void takeEntry(QzTable &row, const Link &link, AssetDocument kind, bool forAssets)
{
    const int entry = row[link.key].asInteger();
    const std::optional<Currency> amount = entry == 0 ? std::nullopt : amountOf(entry, kind, forAssets);
    for (const auto &[column, value] : valuesFrom(linkedEntry(entry).value_or(LinkedEntry()), link))
        row[column].setValue(value);
    if (!amount)
        return row[link.amount].clear();
    row[link.amount] = forAssets ? restOf(*amount, entry, kind, row["@I"].asInteger()) : *amount;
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

/// Entries know how many rows were taken from them: such an entry can't be deleted.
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

/// Before the row goes: entries count those that are there.
void unlink(QzTable &row, const QStringList &keys)
{
    QVariantList entries;
    for (const QString &key : keys) {
        entries << row[key].value();
        database().exec("UPDATE " + row.sqlName() + " SET " + quotedName(key) + R"(=NULL WHERE "@I"=?1)",
                        {row["@I"].asInteger()});
    }
    countLinks(entries);
}

} // namespace

void LedgerLinks::bind()
{
    const auto bind = [this](QzTable &row, const Link &link, const std::function<AssetDocument()> &kind) {
        Field &shown = row[link.shown];
        shown.lookup = {.from = "KSIEGA", .key = link.key, .fromKey = "@I", .result = "Nr dowodu"};
        shown.lookupDataset = &tblKsiegaST;
        row.on.calcFields += [&row, &link] {
            if (const int entry = row[link.key].asInteger(); entry != 0)
                row[link.shown] = describe(entry);
        };
        row[link.key].onValidate += [](const Field &entry) {
            if (entry.asInteger() > 0)
                refuseTypedDocuments({entry.asInteger()});
        };
        row[link.key].onChange += [this, &row, &link, kind](const Field &) {
            takeEntry(row, link, kind(), &row == &tblDokST);
            row.NotifyWindow(AssetMessage::LedgerLinkChanged);
        };
        const auto before = std::make_shared<QVariant>(); // what it names no longer counts it
        row.inside.beforeWrite += [&row, &link, before] {
            *before = row[link.key].oldValue();
            const QVariant now = row[link.key].value();
            if (now.toInt() > 0 && now != *before && !linkedEntry(now.toInt()))
                throw Error("Wpis, który tu wybrano, usunięto tymczasem z księgi. Wybierz inny.");
        };
        row.inside.afterWrite += [&row, &link, before] { countLinks({row[link.key].value(), *before}); };
    };
    bind(tblDokST, ofDocument, [this] { return AssetDocument(tblDokST["Rodzaj"].asInteger()); });
    bind(tblWYP, purchaseOfItem, [] { return AssetDocument::Purchase; });
    bind(tblWYP, saleOfItem, [] { return AssetDocument::Sale; });
    tblDokST.inside.beforeWrite += [this] {
        if (tblDokST["@I_KSIEGI"].value() != tblDokST["@I_KSIEGI"].oldValue())
            warnOfCost();
    };
    tblDokST.inside.beforeDelete += [this] { unlink(tblDokST, {"@I_KSIEGI"}); };
    tblWYP.inside.beforeDelete += [this] { unlink(tblWYP, {"@I_KSIEGI", "@I_KsiegiS"}); };
    auto &books = dataModule<TdtmKsiega>();
    for (const auto &[table, link] :
         {std::pair{&tblDokST, &ofDocument}, std::pair{&tblWYP, &purchaseOfItem}, std::pair{&tblWYP, &saleOfItem}}) {
        const auto follow = [link = link, name = table->tableName()] { followOrdinals(name, *link); };
        books.entryEvents.renumbered += [follow](QDate, QDate) { follow(); };
        table->on.beforeOpen += repair(*table, follow); // books of earlier versions
    }
    QzTable &ledger = books.tblKsiega;
    ledger.on.beforeInsert += [this] { m_purchaseBefore = {}; };
    ledger.on.beforeEdit += [this, &ledger] { m_purchaseBefore = purchaseOf(ledger); };
    ledger.on.beforePost += [this, &ledger] { warnOfChangedPurchase(ledger); };
    ledger.on.afterPost += [this, &ledger] {
        const int entry = ledger.lastPosted();
        if (hasRows(R"(firm."KSIEGA" WHERE "@I"=?1 AND ("Powiazanie_ST">0 OR "Powiazanie_WYP">0))", {entry}))
            UpdateLinkedAssetDocuments(entry);
    };
    tblKsiegaST.setIndexName("@Newest first");
    tblKsiegaST.setSqlLayer("needed", "0"); // nobody needs to read the whole book
    tblKsiegaST["Kwota brutto"].onGetText = [this](const Field &typed, bool) {
        if (!typed.isNull())
            return formatAmount(typed.asCurrency());
        const bool isForeign = isForeignCurrency(tblKsiegaST["@IWaluta"].asInteger());
        Currency booked;
        for (const char *column : {"@PB", "@RB"})
            booked += tblKsiegaST[column + QString(isForeign ? "Wal" : "")].asCurrency();
        return formatAmount(booked);
    };
}

void LedgerLinks::ReopenLedgerEntryQuery(AssetDocument kind, bool forAssets)
{
    const int year = firstWorkingDay().year();
    tblKsiegaST.setSqlLayer("needed",
                            R"("@I" IN (SELECT "@IKsiega" FROM firm."KSIEGPOZ"
                               WHERE "Data wpisu" BETWEEN ? AND ? AND "Kolumna" IN )"
                                + ledgerColumns(kind, forAssets).sql()
                                + R"() AND "@I" NOT IN (SELECT "@I_KSIEGI" FROM firm."DOWWEW" WHERE "@I_KSIEGI">0
                                                        AND "Rodzaj"<>?))",
                            {QDate(year, 1, 1), QDate(year, 12, 31), int(InternalKind::Ordinary)});
    tblKsiegaST.EnsureOpen();
}

void LedgerLinks::UpdateLinkedAssetDocuments(int entry)
{
    const auto found = linkedEntry(entry);
    if (!found)
        return;
    const auto carry = [&](const char *table, const Link &link) {
        for (const Row &row : storedRows(table, quotedName(link.key) + "=?1", {entry})) {
            ColumnValues values = valuesFrom(*found, link);
            if (link.use && row[link.use].value() == row[link.date].value())
                values.emplaceBack(link.use, found->day);
            updateCountedRows(table, values, R"("@I"=?1)", {row["@I"].value()});
            if (&link == &ofDocument)
                followInParts(row);
        }
    };
    Transaction together(database(), folderOf("DOKST")); // whoever has such a row open keeps what he types
    carry("DOKST", ofDocument);
    carry("WYP", purchaseOfItem);
    carry("WYP", saleOfItem);
    together.commit();
    for (QzTable *table : {&tblDokST, &tblDokLKP, &tblOperDok, &tblCzesciST, &tblWYP})
        table->showWritten();
}

/// Write-offs make a cost of it, too.
void LedgerLinks::warnOfCost() const
{
    const int entry = tblDokST["@I_KSIEGI"].asInteger();
    if (entry == 0 || AssetDocument(tblDokST["Rodzaj"].asInteger()) != AssetDocument::Purchase
        || hasRows(R"(firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Kolumna"=?2)", {entry, fixedAssetColumn}))
        return;
    if (const Currency cost = amountOf(entry, AssetDocument::Purchase, true).value_or(Currency()); cost.sign() > 0)
        WarningMsg("Zakup z wpisu nr " + tblDokST["Nr dowodu"].asString() + " jest w księdze już kosztem ("
                   + formatAmount(cost)
                   + " zł). Razem z odpisami byłby nim dwa razy.\rPrzenieś go tam do kolumny środków trwałych, która "
                     "nie jest kosztem.");
}

/// What an entry has for assets, if any was bought by it or by the one that it corrects.
Currency LedgerLinks::purchaseOf(const QzTable &ledger)
{
    const bool mayBePurchase = ledger["Powiazanie_ST"].asInteger() > 0 || ledger["@KorektaDoI"].asInteger() > 0;
    return mayBePurchase ? amountOf(ledger["@I"].asInteger(), AssetDocument::Purchase, true).value_or(Currency())
                         : Currency();
}

/// The value of an asset is typed among its own documents and operations.
void LedgerLinks::warnOfChangedPurchase(const QzTable &ledger) const
{
    const Currency change = purchaseOf(ledger) - m_purchaseBefore;
    if (change.isZero() || dataModule<TdtmKsiega>().ImportMode)
        return;
    QStringList assets;
    for (const auto &[name] : rowsOf<QString>(
             R"(SELECT DISTINCT s."Skrot" FROM firm."DOKST" AS d JOIN firm."ST" AS s ON s."@I"=d."@I_ST"
                WHERE d."Rodzaj"=0 AND d."@I_KSIEGI" IN (?1,?2) ORDER BY 1)",
             {ledger["@I"].asInteger(), ledger["@KorektaDoI"].asInteger()}))
        assets << PolishUpperCase(name);
    if (!assets.isEmpty())
        WarningMsg("Zakup środków trwałych (" + assets.join(", ") + ") zmienia się o " + formatAmount(change)
                   + " zł, a ich wartość w ewidencji pozostaje bez zmian.");
}
