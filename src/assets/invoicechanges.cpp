#include "assets/invoicechanges.h"

#include "assets/operationvalue.h"
#include "assets/srdm.h"
#include "assets/writeoffquestions.h"
#include "base/formats.h"
#include "base/polish.h"
#include "core/countedrows.h"
#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "ledger/offers.h"
#include "ledger/storedrows.h"
#include <algorithm>

Currency totalOf(const EntryAmounts &amounts)
{
    Currency total;
    for (const auto &[position, amount] : amounts)
        total += amount;
    return total;
}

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

EntryAmounts amountsOf(int entry, AssetDocument kind, bool forAssets)
{
    std::vector<Position> positions;
    for (const StoredPosition &stored : PositionsOf(entry))
        positions.push_back(stored.position);
    LedgerColumns columns = ledgerColumns(kind, forAssets);
    if (columns.has(fixedAssetColumn)
        && std::ranges::any_of(positions, [](const Position &p) { return p.column == fixedAssetColumn; }))
        columns = {fixedAssetColumn}; // the rest is a cost at once
    const std::vector<bool> bookedBeside = vatBookedBeside(positions);
    EntryAmounts amounts;
    for (std::size_t i = 0; i < positions.size(); ++i) {
        const Position &p = positions[i];
        if (!columns.has(p.column))
            continue;
        const bool costsVat = kind == AssetDocument::Purchase && !isDeducted(p.purpose) && !bookedBeside[i];
        amounts[p.id] = p.net + (costsVat && p.vatNotDeducted.isZero() ? p.vat : p.vatNotDeducted);
    }
    return amounts;
}

namespace {

struct Change {
    Currency before, now;
    Currency difference() const { return now - before; }
};

/// Position by position, as long as they are the same ones.
std::vector<Change> changedPositions(const EntryAmounts &before, const EntryAmounts &now)
{
    if (!std::ranges::equal(before, now, {}, &EntryAmounts::value_type::first, &EntryAmounts::value_type::first))
        return {{totalOf(before), totalOf(now)}};
    std::vector<Change> changes;
    for (const auto &[position, amount] : now)
        if (before.at(position) != amount)
            changes.push_back({before.at(position), amount});
    return changes;
}

/// A document that an asset took from a ledger entry, and the operation that has it.
class InvoiceOfAsset {
public:
    InvoiceOfAsset(int asset, int entry, AssetDocument kind)
        : m_book(asset), m_kind(kind),
          m_document(StoredRows("DOKST", R"("@I_ST"=?1 AND "@I_KSIEGI"=?2 AND "Rodzaj"=?3 ORDER BY "@I" DESC)",
                                {asset, entry, int(kind)})
                         .value(0)),
          m_operation(storedOperation(m_document["@I_OPERACJI"].asInteger())), m_name("środka " + m_book.shoutedName()),
          m_invoice("faktury nr " + m_document["Nr dowodu"].asString())
    {
        const Row acceptance = acceptanceOf(asset);
        if (kind == AssetDocument::Purchase && m_operation["@I"].isNull() && !acceptance["@I"].isNull()
            && m_document["Data"].asDate() <= acceptance["Data"].asDate()) {
            m_isBeside = true;
            m_operation = acceptance;
        }
    }

    /// Answers whether the asset has the change now, or its user was told what to do.
    bool change(Currency change) const
    {
        const QDate disposed = m_book.card()["Data likwidacji"].asDate();
        const bool isGone = m_kind == AssetDocument::Purchase && disposed.isValid();
        if (isGone)
            WarningMsg("Odpisy " + m_name + ", którego nie ma już w ewidencji od " + formatDate(disposed)
                       + ", nie obejmą różnicy " + formatAmount(change) + " zł z " + m_invoice
                       + ". Jeśli jest kosztem, wpisz ją do księgi dowodem wewnętrznym.");
        const bool fitsNow = m_isBeside && makesAcceptance(m_book.asset, change);
        if (fitsNow || isOpen())
            changeDocument(change, fitsNow);
        else if (m_kind == AssetDocument::Purchase)
            return isGone || addCorrection(change);
        else
            WarningMsg("Wartość sprzedaży " + m_name + " pozostaje bez różnicy " + formatAmount(change) + " zł z "
                       + m_invoice + ", ponieważ okres do " + formatDate(GeneralCloseDate()) + " jest zamknięty.");
        return fitsNow || isOpen();
    }

private:
    bool isOpen() const
    {
        const QDate date = m_operation["Data"].asDate();
        return date.isNull()
            || (m_kind == AssetDocument::Sale ? date > GeneralCloseDate() : date >= m_book.firstOpenDay());
    }

    void changeDocument(Currency change, bool isValueRight) const
    {
        const Currency amount = m_document["Kwota"].asCurrency() + change;
        if (amount.isZero() && OperationKind(m_operation["Rodzaj"].asInteger()) == OperationKind::Correction
            && m_operation["Wartosc"].asCurrency() == -change)
            return takeBackCorrection();
        const ColumnValues value = isValueRight ? ColumnValues()
            : m_isBeside                        ? valueBeside(change)
                                                : followingValue(m_operation, change);
        checkAgainstWrittenOff(m_operation, value);
        Transaction together(database(), folderOf("DOKST"));
        UpdateRow("DOKST", m_document["@I"].asInteger(), {{"Kwota", QVariant::fromValue(amount)}});
        storeValue(m_operation["@I"].asInteger(), value);
        followInParts(m_document);
        assignToAcceptance(m_book.asset);
        together.commit();
    }

    /// The value has more than this invoice, or than all documents together: its user typed it on the card.
    ColumnValues valueBeside(Currency change) const
    {
        const Currency value = m_operation["Wartosc"].asCurrency();
        if (!agrees("Kwota " + m_invoice + " zmieniła się o " + formatAmount(change) + " zł. Zmienić wartość " + m_name
                    + " z " + formatAmount(value) + " na " + formatAmount(value + change) + " zł?"))
            return {};
        return changedValue(m_book, m_operation, value + change);
    }

    /// The value of the operation stands since it was written off or its month was closed. False: its user doesn't want
    /// another one.
    bool addCorrection(Currency change) const
    {
        const Row &card = m_book.card();
        const QDate date = m_book.firstOpenDay();
        const QVariant difference = QVariant::fromValue(change);
        const Row correction{{"@I_ST", m_book.asset}, {"Rodzaj", int(OperationKind::Correction)}, {"Data", date}};
        ColumnValues values{{"Wartosc", difference}};
        if (!m_book.isSeparate())
            values.emplaceBack("Wartosc P", difference);
        checkAgainstWrittenOff(correction, values);
        if (!agrees("Wartości " + m_name + " z dnia " + formatDate(m_operation["Data"].asDate())
                    + " nie można już zmienić, ponieważ dokonano odpisów albo okres jest zamknięty.\r\rDodać różnicę "
                    + formatAmount(change) + " zł z " + m_invoice + " korektą z dnia " + formatDate(date) + '?'))
            return false;
        if (m_book.isSeparate()
            && taxedValueFollows(m_book, card["Wartosc zaktualizowana P"].asCurrency(),
                                 card["Wartosc zaktualizowana"].asCurrency(), change)) {
            values.emplaceBack("Wartosc P", difference);
            checkAgainstWrittenOff(correction, values);
        }
        const auto [number] =
            *rowOf<int>(R"(SELECT max("Numer kolejny")+1 FROM firm."OPERACST" WHERE "@I_ST"=?1)", {m_book.asset});
        values += {{"Numer kolejny", number},
                   {"Numer dokumentu", OperationDocumentNumber(OperationKind::Correction, number)}};
        for (const char *column : {"@I_ST", "Rodzaj", "Data"})
            values.emplaceBack(column, correction[column].value());
        for (const char *column :
             {"@I_Lokalizacji", "@I_Osoby", "Stawka %", "Wspolczynnik", "Stawka % P", "Wspolczynnik P"})
            values.emplaceBack(column, card[column].value());

        ColumnValues document{{"Kwota", difference}};
        for (const char *column : {"@I_ST", "Rodzaj", "Data", "Nr dowodu", "@I_KONTRAHENTA", "@I_KSIEGI", "Lp ksiega"})
            document.emplaceBack(column, m_document[column].value());
        Transaction together(database(), folderOf("DOKST"));
        assign({InsertCountedRow("DOKST", document)}, InsertCountedRow("OPERACST", values));
        markAssigned(m_book.asset);
        AssetBook(m_book.asset).store();
        together.commit();
        return true;
    }

    /// The invoice has its first amount again.
    void takeBackCorrection() const
    {
        const QVariant operation = m_operation["@I"].value();
        checkAgainstWrittenOff(m_operation, {{"Wartosc", QVariant()}, {"Wartosc P", QVariant()}});
        Transaction together(database(), folderOf("DOKST"));
        database().exec(R"(DELETE FROM firm."OPERDOK" WHERE "@IOper"=?1)", {operation});
        DeleteCountedRows("DOKST", R"("@I"=?1)", {m_document["@I"].value()});
        DeleteCountedRows("OPERACST", R"("@I"=?1)", {operation});
        AssetBook(m_book.asset).store();
        together.commit();
    }

    const AssetBook m_book;
    const AssetDocument m_kind;
    const Row m_document;
    Row m_operation;
    bool m_isBeside = false; ///< it belongs to no operation, but was bought before the acceptance
    const QString m_name, m_invoice;
};

/// An asset, and what its documents took from an entry.
struct Share {
    int asset;
    QString name;
    Currency amount;
};

std::vector<Share> sharesIn(int entry, AssetDocument kind)
{
    std::vector<Share> shares;
    for (const auto &[asset, name, amount] : rowsOf<int, QString, Currency>(
             R"(SELECT d."@I_ST",s."Skrot",sum(d."Kwota") FROM firm."DOKST" d JOIN firm."ST" s ON s."@I"=d."@I_ST"
                WHERE d."@I_KSIEGI"=?1 AND d."Rodzaj"=?2 GROUP BY 1,2 ORDER BY 1)",
             {entry, int(kind)}))
        shares.push_back({asset, PolishUpperCase(name), amount});
    return shares;
}

/// Whose the change is; first of all that of an asset with the whole position.
const Share *ownerOf(const Change &change, std::vector<Share> &shares, const QString &invoice)
{
    std::ranges::stable_partition(shares, [&](const Share &one) { return one.amount == change.before; });
    for (const Share &one : shares)
        if ((one.amount + change.difference()).sign() > 0
            && agrees("Kwota we wpisie nr " + invoice + " zmieniła się z " + formatAmount(change.before) + " na "
                          + formatAmount(change.now) + " zł.\r\rCzy dotyczy to środka " + one.name + " ("
                          + formatAmount(one.amount) + " zł)?",
                      one.amount == change.before))
            return &one;
    return nullptr;
}

} // namespace

void followInvoice(int entry, AssetDocument kind, const EntryAmounts &before)
{
    const EntryAmounts amounts = amountsOf(entry, kind, true);
    const Currency now = totalOf(amounts);
    std::vector<Share> shares = sharesIn(entry, kind);
    if (shares.empty() || now == totalOf(before))
        return;
    const QVariantList documents{entry, int(kind)};
    const auto [invoice, noted] = *rowOf<QString, std::optional<Currency>>(
        R"(SELECT k."Nr dowodu",max(d."@Kwota ksiegi") FROM firm."DOKST" d JOIN firm."KSIEGA" k ON k."@I"=d."@I_KSIEGI"
           WHERE d."@I_KSIEGI"=?1 AND d."Rodzaj"=?2 GROUP BY 1)",
        documents);
    // What followed no earlier correction is part of this one.
    const Change whole{noted.value_or(totalOf(before)), now};
    if (whole.difference().isZero())
        return;
    if (whole.before.sign() != now.sign())
        return WarningMsg("We wpisie nr " + invoice + " nie ma już zakupu lub sprzedaży środka " + shares.front().name
                          + ". Popraw wpis albo dokument środka.");

    std::map<int, Currency> changes; // by asset
    const bool isOnly = shares.size() == 1 && shares.front().amount == whole.before;
    if (isOnly)
        changes[shares.front().asset] = whole.difference();
    else
        for (const Change &change :
             whole.before == totalOf(before) ? changedPositions(before, amounts) : std::vector{whole})
            if (const Share *owner = ownerOf(change, shares, invoice))
                changes[owner->asset] += change.difference();
    bool isTaken = true;
    for (const auto &[asset, change] : changes)
        try {
            isTaken = InvoiceOfAsset(asset, entry, kind).change(change);
        } catch (const Error &refused) {
            isTaken = false;
            WarningMsg("Środek nie przejął różnicy " + formatAmount(change) + " zł z poprawionej faktury.\r\r"
                       + refused.message + "\r\rUsuń odpisy, a potem popraw kwotę dokumentu tego środka.");
        }
    if (isOnly && !isTaken)
        return; // the next correction brings it along
    database().exec(R"(UPDATE firm."DOKST" SET "@Kwota ksiegi"=?3 WHERE "@I_KSIEGI"=?1 AND "Rodzaj"=?2)",
                    documents + QVariantList{QVariant::fromValue(now)});
}
