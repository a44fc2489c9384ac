/*
 * Carries a change in the amounts of a ledger entry over to the fixed assets whose documents came
 * from it. amountsOf() gives what an entry holds for assets; followInvoice() compares that with
 * the amounts from before the edit, which its caller must have taken earlier, and finds the asset
 * each difference belongs to. InvoiceOfAsset then changes the document and its operation, or adds
 * a correction if the period is closed or written off. followCorrectingInvoice() does the like for
 * a supplier's correction with an entry of its own. The column "@Kwota ksiegi" of the documents
 * remembers the amount last followed, so that a change put off is found again.
 */
#include "assets/invoicechanges.h"

#include "assets/operationvalue.h"
#include "assets/purchases.h"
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

// Zero if no position counted.
Currency EntryAmounts::total() const
{
    Currency sum;
    for (const auto &[position, amount] : positions)
        sum += amount;
    return sum;
}

LedgerColumns ledgerColumns(AssetDocument kind, bool forAssets)
{
    const auto books = Books::Kind(DM().CurrentFirmValue("Ksiegowosc").toInt());
    if (kind == AssetDocument::Purchase) {
        // The column of other costs depends on the kind of books. The column of fixed assets joins
        // it only on request, for callers that look for purchases of assets.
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
    // The positions are kept in full, including those of other columns, since vatBookedBeside()
    // judges them together and its answers are matched to them by index.
    std::vector<Position> positions;
    for (const StoredPosition &stored : PositionsOf(entry))
        positions.push_back(stored.position);
    LedgerColumns columns = ledgerColumns(kind, forAssets);
    // Has to be known before the columns are narrowed: one position in the asset column is enough
    // to leave out all positions in the others.
    EntryAmounts amounts{
        .inAssetColumn = columns.has(fixedAssetColumn)
            && std::ranges::any_of(positions, [](const Position &p) { return p.column == fixedAssetColumn; })};
    if (amounts.inAssetColumn)
        columns = {fixedAssetColumn}; // the rest is a cost at once
    const std::vector<bool> bookedBeside = vatBookedBeside(positions);
    for (std::size_t i = 0; i < positions.size(); ++i) {
        const Position &p = positions[i];
        if (!columns.has(p.column))
            continue;
        // VAT belongs to the amount if it can't be deducted. When such a purchase states no
        // undeducted part, the whole VAT is taken: net 1000 with VAT 230 gives 1230. If that VAT
        // is booked in a position beside it, the amount stays 1000, or it would count twice.
        const bool costsVat = kind == AssetDocument::Purchase && !isDeducted(p.purpose);
        const Currency vat = costsVat && p.vatNotDeducted.isZero() ? p.vat : p.vatNotDeducted;
        amounts.positions[p.id] = p.net + (bookedBeside[i] ? Currency() : vat);
        // Summed apart from the positions, in full. How much of it an asset really has is up to
        // its user, and percentOfVatIn() finds that out later.
        if (kind == AssetDocument::Purchase && p.purpose == Purpose::Sm)
            amounts.partlyDeducted += p.vat;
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
    // For example, positions 100 and 200 that become 100 and 250 give one change, from 200 to 250.
    std::vector<Change> changes;
    for (const auto &[position, amount] : now.positions) {
        const auto same = before.positions.find(position);
        // A new or missing position leaves nothing to pair the amounts by, so one change of the
        // totals replaces all that was found so far.
        if (same == before.positions.end() || before.positions.size() != now.positions.size())
            return {{before.total(), now.total()}};
        if (same->second != amount)
            changes.push_back({same->second, amount});
    }
    return changes;
}

/// Corrects the value of the asset, with a document of its own like `invoice`. False: its user doesn't want it.
bool offerCorrection(const AssetBook &book, const Row &invoice, Currency change, QDate date, QString question)
{
    // Nothing is stored until the user has agreed; before that the values are only collected and
    // checked, so a refusal leaves the data as it was.
    const Row &card = book.card();
    const QVariant difference = QVariant::fromValue(change);
    const Row correction{{"@I_ST", book.asset}, {"Rodzaj", int(OperationKind::Correction)}, {"Data", date}};
    ColumnValues values{{"Wartosc", difference}};
    // With common depreciation the tax value moves along at once. With separate depreciation that
    // is decided further down.
    if (!book.isSeparate())
        values.emplaceBack("Wartosc P", difference);
    // Adds to the values the write-offs that the correction must lower, then checks the whole. It
    // returns the amount of the last lowered column, zero if there is none; it is negative, so the
    // question shows it with the sign turned.
    const auto lower = [&] {
        Currency lowered;
        for (const auto &[column, amount] : loweredWriteOffs(correction, values)) {
            values.emplaceBack(column, amount);
            lowered = amount.value<Currency>();
        }
        checkAgainstWrittenOff(correction, values);
        return lowered;
    };
    Currency lowered = lower();
    if (!lowered.isZero())
        question += "\r\rOdpisano już więcej, więc korekta zmniejszy też odpisy o " + formatAmount(-lowered) + " zł.";
    if (!agrees(question))
        return false;
    // The tax value now takes the difference too, so the write-offs have to be worked out and
    // checked again with it.
    if (book.isSeparate()
        && taxedValueFollows(book, card["Wartosc zaktualizowana P"].asCurrency(),
                             card["Wartosc zaktualizowana"].asCurrency(), change)) {
        values.emplaceBack("Wartosc P", difference);
        lowered = lower();
    }
    // Numbers run within one asset. max() over no rows gives NULL, so the asset must have an
    // operation already; the callers make sure of that.
    const auto [number] =
        *rowOf<int>(R"(SELECT max("Numer kolejny")+1 FROM firm."OPERACST" WHERE "@I_ST"=?1)", {book.asset});
    values +=
        {{"Numer kolejny", number}, {"Numer dokumentu", OperationDocumentNumber(OperationKind::Correction, number)}};
    for (const char *column : {"@I_ST", "Rodzaj", "Data"})
        values.emplaceBack(column, correction[column].value());
    // Place, person and rates are copied from the card, so that the correction alters nothing but
    // the value.
    for (const char *column :
         {"@I_Lokalizacji", "@I_Osoby", "Stawka %", "Wspolczynnik", "Stawka % P", "Wspolczynnik P"})
        values.emplaceBack(column, card[column].value());

    // The new document points to the same entry as the invoice given. After a correction of 200 to
    // a document of 1000 the two add up to 1200 in sharesIn(), the amount of the entry.
    ColumnValues document{{"@I_ST", book.asset},
                          {"Rodzaj", int(AssetDocument::Purchase)},
                          {"Kwota", difference},
                          {"@Kwota ksiegi", difference}};
    for (const char *column : {"Data", "Nr dowodu", "@I_KONTRAHENTA", "@I_KSIEGI", "Lp ksiega"})
        document.emplaceBack(column, invoice[column].value());
    // Document, operation and the recalculated asset are stored together or not at all. The book
    // is read anew for the recalculation, because the one passed in was loaded before the
    // correction existed. The user is told after the commit, when it is certain.
    Transaction together(database(), folderOf("DOKST"));
    assign({InsertCountedRow("DOKST", document)}, InsertCountedRow("OPERACST", values));
    markAssigned(book.asset);
    AssetBook(book.asset).store();
    together.commit();
    tellOfCorrectedCosts(lowered, book.card()["Skrot"].asString());
    return true;
}

void tellOfDisposed(const AssetBook &book, Currency change, const QString &invoice)
{
    // The asset can't take the difference any more, so the user is told to book it; the wording
    // follows its sign.
    WarningMsg("Odpisy środka " + book.shoutedName() + ", którego nie ma już w ewidencji od "
               + formatDate(book.card()["Data likwidacji"].asDate()) + ", nie obejmą różnicy " + formatAmount(change)
               + " zł z faktury nr " + invoice + ". Jeśli " + (change < 0 ? "zmniejsza koszty" : "jest kosztem")
               + ", wpisz ją do księgi dowodem wewnętrznym.");
}

void tellOfRefusal(Currency change, const Error &refused)
{
    WarningMsg("Środek nie przejął różnicy " + formatAmount(change) + " zł z poprawionej faktury.\r\r" + refused.message
               + "\r\rUsuń odpisy, a potem popraw kwotę dokumentu tego środka.");
}

/// A document that an asset took from a ledger entry, and the operation that has it.
class InvoiceOfAsset {
public:
    // The newest document of the asset from this entry is taken, which may be that of an earlier
    // correction.
    InvoiceOfAsset(int asset, int entry, AssetDocument kind)
        : m_book(asset), m_kind(kind),
          m_document(StoredRows("DOKST", R"("@I_ST"=?1 AND "@I_KSIEGI"=?2 AND "Rodzaj"=?3 ORDER BY "@I" DESC)",
                                {asset, entry, int(kind)})
                         .value(0)),
          m_operation(storedOperation(m_document["@I_OPERACJI"].asInteger())), m_name("środka " + m_book.shoutedName()),
          m_invoice("faktury nr " + m_document["Nr dowodu"].asString())
    {
        // A purchase without an operation, dated no later than the acceptance, is treated as part
        // of the accepted value, so the acceptance stands in for the missing operation. m_isBeside
        // remembers that the two aren't joined.
        const Row acceptance = acceptanceOf(asset);
        if (kind == AssetDocument::Purchase && m_operation["@I"].isNull() && !acceptance["@I"].isNull()
            && m_document["Data"].asDate() <= acceptance["Data"].asDate()) {
            m_isBeside = true;
            m_operation = acceptance;
        }
    }

    /// `vat` is the change of what isn't deducted of it, as far as the value has that. Answers whether the asset has
    /// the change now, or its user was told what to do.
    bool change(Currency change, Currency vat) const
    {
        // The VAT stays apart only for an acceptance whose value holds something beyond the
        // documents. Otherwise it joins the change and is zero from then on: 100 and 23 become 123
        // and 0.
        const bool isAcceptance = OperationKind(m_operation["Rodzaj"].asInteger()) == OperationKind::Acceptance;
        if (!isAcceptance || valueWithoutDocument(m_book.asset).isZero())
            change += std::exchange(vat, {}); // the document has it, too
        // If the documents make up the accepted value once this one has changed, the value was
        // right already. Then only the document needs the new amount, which is possible in a
        // closed period too.
        const bool fitsNow = m_isBeside && vat.isZero() && makesAcceptance(m_book.asset, change);
        if (fitsNow || isOpen()) {
            changeDocument(change, vat, fitsNow);
            return true;
        }
        // From here on the value itself can't be changed, so both parts go on as one difference.
        change += vat;
        // A sale gets no correction; the answer false lets a later edit of the entry bring the
        // difference along.
        if (m_kind == AssetDocument::Sale) {
            WarningMsg("Wartość sprzedaży " + m_name + " pozostaje bez różnicy " + formatAmount(change) + " zł z "
                       + m_invoice + ", ponieważ okres do " + formatDate(GeneralCloseDate()) + " jest zamknięty.");
            return false;
        }
        if (m_book.card()["Data likwidacji"].isNull())
            return addCorrection(change);
        // Counts as dealt with, because the user now knows what to book by hand.
        tellOfDisposed(m_book, change, m_document["Nr dowodu"].asString());
        return true;
    }

private:
    bool isOpen() const
    {
        // Without an operation there is no date and nothing that could be closed. A sale must lie
        // after the closing date, while a purchase may fall on the first open day itself.
        const QDate date = m_operation["Data"].asDate();
        return date.isNull()
            || (m_kind == AssetDocument::Sale ? date > GeneralCloseDate() : date >= m_book.firstOpenDay());
    }

    void changeDocument(Currency change, Currency vat, bool isValueRight) const
    {
        const Currency amount = m_document["Kwota"].asCurrency() + change;
        // A correction that this change cancels out is removed and not kept with zero: a document
        // of 200 and an operation of 200 with a change of -200. If the operation has another value
        // than its document, it stays and is changed below.
        if (amount.isZero() && OperationKind(m_operation["Rodzaj"].asInteger()) == OperationKind::Correction
            && m_operation["Wartosc"].asCurrency() == -change)
            return takeBackCorrection();
        // Three cases: the value is right already and nothing changes; it holds more than the
        // documents, so the user is asked; or it follows the document by the same difference.
        ColumnValues value = isValueRight ? ColumnValues()
            : m_isBeside || !vat.isZero() ? valueBeside(change, vat)
                                          : followingValue(m_operation, change);
        Currency lowered;
        // A correction may have lowered write-offs before. What this change lowers comes on top of
        // that: -30 stored and -10 now make -40.
        if (OperationKind(m_operation["Rodzaj"].asInteger()) == OperationKind::Correction && !value.isEmpty())
            for (const auto &[column, amount] : loweredWriteOffs(m_operation, value)) {
                lowered = amount.value<Currency>();
                value.emplaceBack(column, QVariant::fromValue(m_operation[column].asCurrency() + lowered));
            }
        // Checked before the transaction opens, so that a refusal leaves no half of the change
        // behind.
        checkAgainstWrittenOff(m_operation, value);
        // The document, the value of its operation and all that depends on them have to change
        // together, or the asset would no longer match its documents.
        Transaction together(database(), folderOf("DOKST"));
        UpdateRow("DOKST", m_document["@I"].asInteger(), {{"Kwota", QVariant::fromValue(amount)}});
        storeValue(m_operation["@I"].asInteger(), value);
        followInParts(m_document);
        assignWaiting(m_book.asset);
        together.commit();
        tellOfCorrectedCosts(lowered, m_book.card()["Skrot"].asString());
    }

    /// The value has more than this invoice, or than all documents together: its user typed it on the card.
    ColumnValues valueBeside(Currency change, Currency vat) const
    {
        // The two parts can cancel each other out; then there is nothing to ask. If the user
        // declines, the empty result leaves the value alone, but the document still gets its new
        // amount.
        const Currency value = m_operation["Wartosc"].asCurrency(), now = value + change + vat;
        if (now == value
            || !agrees((vat.isZero() ? "Kwota " + m_invoice + " zmieniła się o " + formatAmount(change) + " zł."
                                     : "Zmieniły się kwoty albo odliczenie VAT " + m_invoice + '.')
                       + " Zmienić wartość " + m_name + " z " + formatAmount(value) + " na " + formatAmount(now)
                       + " zł?"))
            return {};
        return changedValue(m_book, m_operation, now);
    }

    /// The value of the operation stands since it was written off or its month was closed.
    bool addCorrection(Currency change) const
    {
        // The correction is dated on the first day that is open for this asset; the date of the
        // invoice itself is closed.
        const QDate date = m_book.firstOpenDay();
        return offerCorrection(m_book, m_document, change, date,
                               "Wartości " + m_name + " z dnia " + formatDate(m_operation["Data"].asDate())
                                   + " nie można już zmienić, ponieważ dokonano odpisów albo okres jest "
                                     "zamknięty.\r\rDodać różnicę "
                                   + formatAmount(change) + " zł z " + m_invoice + " korektą z dnia " + formatDate(date)
                                   + '?');
    }

    /// The invoice has its first amount again.
    void takeBackCorrection() const
    {
        const QVariant operation = m_operation["@I"].value();
        // Tests the asset as if the correction had no value, before anything is deleted.
        checkAgainstWrittenOff(m_operation, {{"Wartosc", QVariant()}, {"Wartosc P", QVariant()}});
        Transaction together(database(), folderOf("DOKST"));
        // The link between operation and document goes first, then the two rows it joins. After
        // that the asset is recalculated without them, in the same transaction.
        database().exec(R"(DELETE FROM firm."OPERDOK" WHERE "@IOper"=?1)", {operation});
        DeleteCountedRows("DOKST", R"("@I"=?1)", {m_document["@I"].value()});
        DeleteCountedRows("OPERACST", R"("@I"=?1)", {operation});
        AssetBook(m_book.asset).store();
        together.commit();
        // Read from the row loaded earlier, as the stored one is gone by now.
        tellOfFormerCorrection(m_operation["Amortyzacja P"].asCurrency(), m_book.card()["Skrot"].asString());
    }

    // The order of these members matters: they are initialised as declared, and the document is
    // needed for the operation, the book for the name, and the document for the invoice.
    const AssetBook m_book;
    const AssetDocument m_kind;
    const Row m_document;
    // Not const, because the constructor may put the acceptance in its place.
    Row m_operation;
    bool m_isBeside = false; ///< it belongs to no operation, but was bought before the acceptance
    const QString m_name, m_invoice;
};

/// What the documents of assets follow until the entry changes again.
void noteAmount(int entry, AssetDocument kind, Currency amount)
{
    // Marks all documents of that kind from the entry, whichever asset they belong to, so that the
    // next comparison starts from this amount.
    database().exec(R"(UPDATE firm."DOKST" SET "@Kwota ksiegi"=?3 WHERE "@I_KSIEGI"=?1 AND "Rodzaj"=?2)",
                    {entry, int(kind), QVariant::fromValue(amount)});
}

/// An asset, and what its documents took from an entry.
struct Share {
    int asset;
    QString name;
    Currency amount;
};

std::vector<Share> sharesIn(int entry, AssetDocument kind)
{
    // An asset with several documents from the entry, such as a purchase and its later correction,
    // gets one share with their sum.
    std::vector<Share> shares;
    for (const auto &[asset, name, amount] : rowsOf<int, QString, Currency>(
             R"(SELECT d."@I_ST",s."Skrot",sum(d."Kwota") FROM firm."DOKST" d JOIN firm."ST" s ON s."@I"=d."@I_ST"
                WHERE d."@I_KSIEGI"=?1 AND d."Rodzaj"=?2 GROUP BY 1,2 ORDER BY 1)",
             {entry, int(kind)}))
        shares.push_back({asset, PolishUpperCase(name), amount});
    return shares;
}

/// The whole percent of VAT, deducted in part, that the user of an asset has added to its document or to its value
/// alone; 0 for none.
int percentOfVatIn(const Share &share, const EntryAmounts &invoice)
{
    // What the documents have beyond the amount of the invoice. With a total of 1000, VAT of 230
    // and a share of 1115 the excess is 115, which is 50 percent.
    const Currency vat = invoice.partlyDeducted, inDocument = share.amount - invoice.total();
    if (vat.isZero())
        return 0;
    // First the excess together with what was typed in the value alone is tried, then the excess
    // by itself. A difference of 0.01 is allowed for rounding, and the lowest percent that fits
    // wins.
    for (const Currency added : {inDocument + valueWithoutDocument(share.asset), inDocument}) // some have it in both
        for (int percent = 1; percent <= 100; ++percent)
            if ((vat.share(percent, 100, 2) - added).abs() <= 0.01_zl)
                return percent;
    return 0;
}

/// Whose the change is; first of all that of an asset with the whole position.
const Share *ownerOf(const Change &change, std::vector<Share> &shares, const QString &invoice)
{
    // Moves the shares with exactly the former amount to the front, in the caller's vector itself,
    // and keeps the order of the others. For a change from 200 to 250 an asset with 200 is asked
    // about before one with 300.
    std::ranges::stable_partition(shares, [&](const Share &one) { return one.amount == change.before; });
    // An asset that would be left with zero or less isn't offered. The first one confirmed ends
    // the questions; the pointer leads into the caller's vector and is good until that is
    // reordered.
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
    // The entry is read as it is stored now, so it has to be saved before this call.
    const EntryAmounts amounts = amountsOf(entry, kind, true);
    // If the purchase left the asset column, the assets have nothing in the entry any more,
    // whatever the other columns hold.
    const bool isCostNow = before.inAssetColumn && !amounts.inAssetColumn;
    const Currency now = isCostNow ? Currency() : amounts.total();
    std::vector<Share> shares = sharesIn(entry, kind);
    if (shares.empty())
        return;
    // One row for the entry: its number, the amount noted last, which may be missing, and whether
    // a document is marked as waiting. The shares found above mean that such documents exist.
    const auto [invoice, noted, isWaiting] = *rowOf<QString, std::optional<Currency>, bool>(
        R"(SELECT k."Nr dowodu",max(d."@Kwota ksiegi"),max(CASE WHEN d."@Poprawiona"=1 THEN 1 ELSE 0 END)
           FROM firm."DOKST" d JOIN firm."KSIEGA" k ON k."@I"=d."@I_KSIEGI"
           WHERE d."@I_KSIEGI"=?1 AND d."Rodzaj"=?2 GROUP BY 1)",
        {entry, int(kind)});
    if (!isWaiting)
        return;
    // What followed no earlier correction is part of this one.
    const Change whole{noted.value_or(before.total()), now};
    // With several assets the added VAT can't be told apart, so it is looked for only when there
    // is one.
    const int percent =
        kind == AssetDocument::Purchase && shares.size() == 1 ? percentOfVatIn(shares.front(), before) : 0;
    // The same percent applies before and after. At 50 percent, VAT that goes from 230 to 460
    // changes the value by 115.
    const Change vat{before.partlyDeducted.share(percent, 100, 2), amounts.partlyDeducted.share(percent, 100, 2)};
    if (whole.difference().isZero() && vat.difference().isZero())
        return;
    // Zero or a turned sign means that the purchase or sale itself is gone, which no correction
    // can express. Nothing is noted, so the former amount remains the one to compare with.
    if (now.isZero() || now.sign() == -whole.before.sign())
        return WarningMsg("We wpisie nr " + invoice + " nie ma już "
                          + (kind == AssetDocument::Sale ? "sprzedaży" : "zakupu") + " środka " + shares.front().name
                          + ". Popraw wpis albo środek"
                          + (isCostNow ? ", inaczej ten koszt będzie liczony dwa razy." : "."));

    std::map<int, Currency> changes; // by asset
    // A single asset with the whole amount, or with a known percent of VAT on top, gets the change
    // without a question. Its place in the map is needed even if the difference is zero, to carry
    // the change of VAT.
    const bool isOnly = shares.size() == 1 && (shares.front().amount == whole.before || percent > 0);
    if (isOnly)
        changes[shares.front().asset] = whole.difference();
    else if (!whole.before.isZero()) // else all that they have was typed
        for (const Change &change :
             whole.before == before.total() ? changedPositions(before, amounts) : std::vector{whole})
            if (const Share *owner = ownerOf(change, shares, invoice))
                changes[owner->asset] += change.difference();
    bool isTaken = true;
    // A refusal for one asset is reported and the others still get their turn. The result kept is
    // that of the last one, which is enough, as it is read below only when there is a single
    // asset.
    for (const auto &[asset, change] : changes)
        try {
            isTaken = InvoiceOfAsset(asset, entry, kind).change(change, vat.difference());
        } catch (const Error &refused) {
            isTaken = false;
            tellOfRefusal(change, refused);
        }
    if (isOnly && !isTaken)
        return; // the next correction brings it along
    // With several assets the amount is noted even if nobody took the change, so the same
    // questions don't come back at the next edit.
    noteAmount(entry, kind, now);
}

void lowerToInvoice(int asset, int entry, Currency amount)
{
    const Row document =
        StoredRows("DOKST", R"("@I_ST"=?1 AND "@I_KSIEGI"=?2 AND "Rodzaj"=0)", {asset, entry}).value(0);
    // First the usual way is tried, by which the value follows the document.
    try {
        if (InvoiceOfAsset(asset, entry, AssetDocument::Purchase).change(amount - document["Kwota"].asCurrency(), {}))
            return;
    } catch (const Error &refused) {
        tellOfRefusal(amount - document["Kwota"].asCurrency(), refused);
    }
    // Reached if the user declined or the change was refused: the document gets its amount anyway
    // and the value of the asset stays.
    UpdateRow("DOKST", document["@I"].asInteger(), {{"Kwota", QVariant::fromValue(amount)}});
}

namespace {

/// An asset that a supplier's correction may be about.
struct Corrected {
    Share share;
    int purchase; ///< the entry that bought it
    // Set if no document links the asset to the entry yet; it is what join() needs once the user
    // has confirmed the match.
    std::optional<PossiblePurchase> notJoined;
};

bool isInUse(const Corrected &one)
{
    // An asset counts as in use as long as its card has no date of disposal.
    return AssetBook(one.share.asset).card()["Data likwidacji"].isNull();
}

std::vector<Corrected> assetsBoughtBy(int entry)
{
    std::vector<Corrected> found;
    // Assets with a document from the entry come first. The possible ones follow only if they
    // aren't among these, so each asset appears once and a real link wins over a guess.
    for (const Share &share : sharesIn(entry, AssetDocument::Purchase))
        found.push_back({share, entry, {}});
    for (const PossiblePurchase &possible : purchasesIn(entry))
        if (std::ranges::none_of(found, [&](const Corrected &one) { return one.share.asset == possible.asset; }))
            found.push_back({{possible.asset, possible.name, possible.amount}, entry, possible});
    return found;
}

/// Those of that supplier, first the ones that are still in use, each with the purchase that the correction can be
/// about: its VAT is deducted in the same way.
std::vector<Corrected> assetsOfSupplier(const Row &correction, const EntryAmounts &amounts)
{
    // Entries of the same supplier with a positive amount in the asset column, dated no later than
    // the correction, the newest first. An entry without a supplier finds none.
    std::vector<int> purchases;
    for (const auto &[entry] : rowsOf<int>(
             R"(SELECT k."@I" FROM firm."KSIEGA" AS k WHERE k."@IKontrah">0 AND k."@IKontrah"=?1 AND k."Data wpisu"<=?2
                AND EXISTS(SELECT 1 FROM firm."KSIEGPOZ" AS p WHERE p."@IKsiega"=k."@I" AND p."Kolumna"=?3
                           AND p."Netto">0) ORDER BY k."Data wpisu" DESC,k."@I" DESC)",
             {correction["@IKontrah"].value(), correction["Data wpisu"].value(), fixedAssetColumn}))
        purchases.push_back(entry);
    // Entries whose VAT is treated as in the correction move to the front, still the newest first
    // within each group. This order decides below which purchase an asset is listed with.
    std::ranges::stable_partition(purchases, [&](int entry) {
        return amountsOf(entry, AssetDocument::Purchase, true).partlyDeducted.isZero()
            == amounts.partlyDeducted.isZero();
    });
    std::vector<Corrected> found;
    for (const int entry : purchases)
        for (const Corrected &one : assetsBoughtBy(entry))
            if (std::ranges::none_of(found, [&](const Corrected &it) { return it.share.asset == one.share.asset; }))
                found.push_back(one);
    // followCorrectingInvoice() relies on this split: it cuts the list at the first asset no
    // longer in use.
    std::ranges::stable_partition(found, isInUse);
    return found;
}

} // namespace

bool followCorrectingInvoice(int entry)
{
    const Row stored = StoredRows("KSIEGA", R"("@I"=?1)", {entry}).value(0);
    const int corrected = stored["@KorektaDoI"].asInteger();
    const EntryAmounts amounts = amountsOf(entry, AssetDocument::Purchase, true);
    // Nothing to do without an amount. An entry that names no corrected invoice must also be a
    // negative amount in the asset column, since a positive one there can be a purchase of its
    // own; one that names it may raise the price as well.
    if (amounts.total().isZero() || (corrected <= 0 && (!amounts.inAssetColumn || amounts.total() > 0)))
        return false;
    const QString number = stored["Nr dowodu"].asString();
    // The invoice named in the entry limits the choice to its assets; otherwise all assets from
    // that supplier are candidates.
    std::vector<Corrected> assets = corrected > 0 ? assetsBoughtBy(corrected) : assetsOfSupplier(stored, amounts);
    const auto tellOfUnknown = [&] {
        WarningMsg("Faktura nr " + number + " zmienia cenę środka trwałego o " + formatAmount(amounts.total())
                   + " zł, ale nie wiadomo którego.\r\rWybierz w niej (zakładka Inne, \"Korekta do\") fakturę jego "
                     "zakupu: wtedy będzie można zmienić także jego wartość.");
    };
    bool mayBeOfDisposed = false;
    // Without a named invoice, guessing is allowed only if one candidate remains. Disposed assets
    // give way to those in use, but the flag remembers that one of them may have been meant; if
    // all are disposed, the list stays as it is.
    if (corrected <= 0) {
        const auto disposed = std::ranges::find_if_not(assets, isInUse);
        if (disposed != assets.begin() && disposed != assets.end()) {
            mayBeOfDisposed = true;
            assets.erase(disposed, assets.end());
        }
        if (assets.size() > 1) {
            tellOfUnknown();
            return false;
        }
    }
    const QDate day = stored["Data wpisu"].asDate();
    // Has the columns of a stored document, because offerCorrection() copies them by these names
    // into the new one.
    const Row invoice{{"Data", day},
                      {"Nr dowodu", number},
                      {"@I_KONTRAHENTA", stored["@IKontrah"].value()},
                      {"@I_KSIEGI", entry},
                      {"Lp ksiega", stored["Lp"].value()}};
    for (const auto &[share, bought, notJoined] : assets) {
        const EntryAmounts purchase = amountsOf(bought, AssetDocument::Purchase, true);
        // The asset was bought in the asset column and the correction isn't there, so it is about
        // something else on that invoice.
        if (!amounts.inAssetColumn && purchase.inAssetColumn)
            continue;
        // The correction gets the same percent of VAT as the user added to the purchase. A total
        // of -100 with VAT of -23 at 50 percent makes -111.50.
        const Currency change = amounts.total() + amounts.partlyDeducted.share(percentOfVatIn(share, purchase), 100, 2);
        const AssetBook book(share.asset);
        const QDate accepted = acceptanceOf(share.asset)["Data"].asDate();
        if (accepted.isNull()) // its documents will make its value
            continue;
        // No earlier than the correcting invoice, the first open day and the acceptance. An
        // invoice of 10 March with April as the first open month gives 1 April.
        const QDate date = std::max({day, book.firstOpenDay(), accepted});
        // Nothing can be added to a disposed asset: its user is told, and the next one is tried.
        if (!book.card()["Data likwidacji"].isNull()) {
            tellOfDisposed(book, change, number);
            continue;
        }
        try {
            if (offerCorrection(book, invoice, change, date,
                                "Faktura nr " + number + " koryguje zakup środka " + share.name + " o "
                                    + formatAmount(change) + " zł.\r\rZmienić o tyle jego wartość korektą z dnia "
                                    + formatDate(date) + '?')) {
                // A possible purchase becomes a real link only now that the user has confirmed the
                // asset.
                if (notJoined)
                    join(*notJoined);
                // Replaces the amount noted with the new document, which included the VAT added
                // for the asset. followInvoice() compares with the total of the entry, -100 in the
                // example above and not -111.50.
                noteAmount(entry, AssetDocument::Purchase, amounts.total());
                return true;
            }
            // The user declined the one asset in use, so a disposed one may be meant, and the
            // invoice has to be named by hand.
            if (mayBeOfDisposed)
                tellOfUnknown();
        } catch (const Error &refused) {
            tellOfRefusal(change, refused);
        }
    }
    // No asset took the correction: each was skipped, declined or refused.
    return false;
}
