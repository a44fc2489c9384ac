// What follows from the positions and payments of an entry: its totals, instalments and VAT rows. All of it is stored
// in the transaction that changes one of them.

#include "contractors/summary.h"
#include "core/fieldhelpers.h"
#include "core/session.h"
#include "core/settings.h"
#include "data/currencies.h"
#include "data/dm.h"
#include "ledger/closeddeclarations.h"
#include "ledger/dtmksiega.h"
#include "ledger/ordinals.h"
#include "ledger/storedrows.h"
#include "ledger/totals.h"
#include <QScopedValueRollback>

namespace {

/// The columns of an entry on which its details depend.
const QStringList decidingColumns{"Rodzaj",
                                  "Data wpisu",
                                  "Data wystawienia",
                                  "Data otrzym./sprzed.",
                                  "Termin",
                                  "Termin rozlicz. vat",
                                  "Nr dowodu",
                                  "Sposob rozlicz. vat",
                                  "@IKontrah",
                                  "@IWaluta",
                                  "Kurs",
                                  "KursV",
                                  "VatInPLN",
                                  "NabywcaPodatnikiem",
                                  "WewExpUsl",
                                  "KorektaVat"};

// The kind is tested first, so the stored mode is only looked up for kinds that have VAT rows at
// all.
bool isByPayments(const Row &entry)
{
    const int mode = entry["Sposob rozlicz. vat"].asInteger();
    return hasVatRows(EntryKind(entry["Rodzaj"].asInteger())) && vatMode(mode).by == VatMode::By::Payments;
}

// An empty list gives the sum of a default-made VatAmounts, so callers need no case of their own
// for an entry without rows.
VatAmounts sumOf(const std::vector<VatRow> &rows)
{
    VatAmounts sum;
    for (const VatRow &row : rows)
        sum += row.amounts;
    return sum;
}

/// One entry while its details are brought in line with it.
class Settling {
public:
    // The order of the steps matters: the totals need the positions and the facts, builtRows reads
    // m_foreign and m_positions, and m_vatInPln needs the finished rows. Nothing is written here,
    // so a Settling can also be made just to ask what would change.
    Settling(int id, const Row &row, bool owedOnPayment) : m_id(id), m_row(row), m_owedOnPayment(owedOnPayment)
    {
        m_foreign = isForeignCurrency(m_row["@IWaluta"].asInteger());
        m_facts = factsOf(m_row);
        for (const StoredPosition &position : PositionsOf(id))
            m_positions.push_back(position.position);
        m_totals = entryTotals(m_positions, m_facts);
        // For an entry in złoty the amounts in currency are simply the złoty ones, so a PB of
        // 123.00 gives a PBWal of 123.00 whatever entryTotals worked out.
        if (!m_foreign) { // also where the user typed net and gross that don't belong together
            m_totals.PBWal = m_totals.PB;
            m_totals.RBWal = m_totals.RB;
        }
        m_typedRows = m_row["KorektaVat"].asBoolean();
        // Typed rows are taken as stored and never rebuilt. The others are built as if nothing had
        // been paid, because the payments aren't known yet; settleVat replaces them once they are.
        m_vatRows = m_typedRows ? VatRowsOf(id) : builtRows({}).rows;
        const bool plain = kind() == EntryKind::Sale || kind() == EntryKind::Purchase;
        // VAT is paid separately in złoty only for a sale or purchase in a foreign currency that
        // asks for it and has VAT rows. The instalments and the payment summary both go by this
        // flag.
        m_vatInPln = plain && m_foreign && m_row["VatInPLN"].asBoolean() && !m_vatRows.empty();
    }

    /// Whether rules of their own say how much of the VAT is paid.
    bool hasUndeductedVat() const
    {
        // True for a purchase without full accounting as soon as one position carries VAT and has
        // a purpose for which it isn't deducted. The callers then take the paid part from
        // paidBefore instead of the computed totals.
        return kind() == EntryKind::Purchase && !m_facts.fullAccounting
            && std::ranges::any_of(m_positions,
                                   [](const Position &p) { return !isDeducted(p.purpose) && !p.vat.isZero(); });
    }
    // Replaces RB and RBWal together, or leaves the computed ones when there is no earlier amount.
    // It has to run before alignedInstalments, paidDocument and totals, since all three use
    // m_totals.
    void keepPaid(const std::optional<DualAmount> &before)
    {
        if (before)
            std::tie(m_totals.RB, m_totals.RBWal) = std::tuple(before->pln, before->foreign);
    }

    /// The instalments as the entry asks for them: in its currency, and in zł for VAT that is paid so.
    Payments alignedInstalments(Payments rows, const PayingDocument &document) const
    {
        // An entry of a kind that has no instalments loses its open payments, while those that are
        // no longer open stay.
        if (!hasInstalments(m_facts)) {
            std::erase_if(rows, &Payment::isOpen);
            return rows;
        }
        const int zloty = DM().ZlotyId();
        // A row in the document's currency must have the document's rate. A row in another
        // currency is accepted only as the złoty part for VAT. If a single row fails, all go
        // through the recalculation: with a rate changed from 4.20 to 4.30, a row still at 4.20 is
        // enough.
        const auto keepsRate = [&](const Payment &row) {
            return row.currency == document.currency ? row.rate == document.rate : m_vatInPln && row.currency == zloty;
        };
        if (!std::ranges::all_of(rows, keepsRate))
            rows = RecalcPaymentRates(rows, document.currency, document.rate, m_vatInPln ? zloty : 0);
        // The template for an instalment that has to be added. It is used twice: first in the
        // document's currency, then changed to złoty at rate 1 for the VAT.
        Payment added{
            .currency = document.currency, .rate = document.rate, .due = document.due, .paid = {.form = document.form}};
        rows = AlignInstalments(rows, amountDue(m_totals, m_vatInPln), added);
        if (!m_vatInPln)
            return rows;
        added.currency = zloty;
        added.rate = {1};
        // The VAT of a purchase goes in with the opposite sign to that of a sale: 230.00 gives
        // 230.00 for a sale and -230.00 for a purchase. Both halves of the amount are equal
        // because the currency is złoty itself.
        const Currency vat = kind() == EntryKind::Purchase ? -sumOf(m_vatRows).vat : sumOf(m_vatRows).vat;
        return AlignInstalments(rows, {vat, vat}, added);
    }

    // What the payments have to cover is PB less RB: 1000.00 less 230.00 leaves 770.00. Without
    // instalments it is zero, and a vatCurrency of 0 says that no VAT is paid separately.
    PaidDocument paidDocument() const
    {
        const DualAmount amount{m_totals.PB - m_totals.RB, m_totals.PBWal - m_totals.RBWal};
        return {.amount = hasInstalments(m_facts) ? amount : DualAmount(),
                .issued = m_row["Data wystawienia"].asDate(),
                .vatCurrency = m_vatInPln ? DM().ZlotyId() : 0};
    }

    // Compares the stored rows with those the payments would give, but only rows dated in a closed
    // VAT period; undated rows don't count. The order of the rows is ignored. It must be asked
    // before settleVat, which overwrites the stored rows it compares with.
    bool changesClosedVat(const Payments &payments, int cashForm) const
    {
        const auto closed = [](std::vector<VatRow> rows) {
            std::erase_if(rows, [](const VatRow &row) { return !row.date.isValid() || !IsVatClosed(row.date); });
            return rows;
        };
        return !m_typedRows
            && !std::ranges::is_permutation(closed(VatRowsOf(m_id)), closed(builtRows(payments, cashForm).rows));
    }

    // Writes the VAT rows at once but only returns the columns of the entry, which the caller has
    // to store in the same transaction. Typed rows stay as they are, yet their sums and period are
    // still worked out.
    ColumnValues settleVat(const Payments &payments, int cashForm)
    {
        ColumnValues values;
        if (!m_typedRows) {
            const EntryVat vat = builtRows(payments, cashForm);
            m_vatRows = vat.rows;
            ReplaceVatRows(m_id, m_vatRows);
            // The settlement date is passed on only when the rows yield one; otherwise the column
            // isn't among the values and keeps what it holds.
            if (vat.settled)
                values.emplaceBack("Termin rozlicz. vat", *vat.settled);
        }
        // Taken from m_vatRows after the replacement above, so that the sums agree with the rows
        // just written.
        const VatAmounts sum = sumOf(m_vatRows);
        QList<QDate> dates;
        for (const VatRow &row : m_vatRows)
            dates << row.date;
        const VatPeriodText period = vatPeriodText(dates, m_row["Data wpisu"].asDate());
        values << ColumnValues{{"IsVat", !m_vatRows.empty()},
                               {"VatToPay", valueOrNull(sum.vat)},
                               {"VatSumaNetto", valueOrNull(sum.net)},
                               {"Okres Vat", period.text},
                               {"@InnaDataVat", dates.isEmpty() ? QVariant() : period.otherDate}};
        return values;
    }

    // Only reads what the constructor and keepPaid have left, so it gives the same result before
    // and after settleVat. An absent U is stored as null, and Dochod is derived here: 500.00 less
    // 300.00 gives 200.00.
    ColumnValues totals() const
    {
        const EntryTotals &t = m_totals;
        Currency net;
        for (const Position &position : m_positions)
            net += position.net;
        ColumnValues values{{"@U", t.U ? QVariant::fromValue(*t.U) : QVariant()}};
        const std::pair<const char *, Currency> amounts[]{{"@PB", t.PB},
                                                          {"@RB", t.RB},
                                                          {"@PBWal", t.PBWal},
                                                          {"@RBWal", t.RBWal},
                                                          {"Przychod", t.Przychod},
                                                          {"Rozchod", t.Rozchod},
                                                          {"Dochod", t.Przychod - t.Rozchod},
                                                          {"Sprzedaz Netto", t.Sprzedaz.netto},
                                                          {"SprzedazNettoWaluta", t.Sprzedaz.nettoWaluta},
                                                          {"Sprzedaz Vat", t.Sprzedaz.vat},
                                                          {"Sprzedaz Brutto", t.Sprzedaz.brutto},
                                                          {"SprzedazNettoNp", t.Sprzedaz.nettoNp},
                                                          {"SprzedazNettoNpWaluta", t.Sprzedaz.nettoNpWaluta},
                                                          {"Zakup Netto", t.Zakup.netto},
                                                          {"ZakupNettoWaluta", t.Zakup.nettoWaluta},
                                                          {"Zakup Vat", t.Zakup.vat},
                                                          {"Zakup Brutto", t.Zakup.brutto},
                                                          {"ZakupNettoNp", t.Zakup.nettoNp},
                                                          {"ZakupNettoNpWaluta", t.Zakup.nettoNpWaluta},
                                                          {"PozSumaNetto", net}};
        for (const auto &[column, amount] : amounts)
            values.emplaceBack(column, valueOrNull(amount));
        // With full accounting this column is left out, so its stored value stays untouched.
        if (!m_facts.fullAccounting)
            values.emplaceBack("Tylko rejestr VAT", t.tylkoRejestrVat);
        return values;
    }

private:
    EntryKind kind() const { return EntryKind(m_row["Rodzaj"].asInteger()); }

    // Gathers the columns, the exchange rate and the payments for buildVatRows. The default
    // cashForm is meant for a call without payments, where no form is compared with it.
    EntryVat builtRows(const Payments &payments, int cashForm = 0) const
    {
        if (!hasVatRows(kind()))
            return {};
        const auto date = [this](const char *column) { return m_row[column].asDate(); };
        VatEntry entry{.kind = kind(),
                       .mode = m_row["Sposob rozlicz. vat"].asInteger(),
                       .dates = {.receiptOrSale = date("Data otrzym./sprzed."),
                                 .due = date("Termin"),
                                 .issued = date("Data wystawienia"),
                                 .settlement = date("Termin rozlicz. vat")},
                       .buyerIsTaxpayer = m_row["NabywcaPodatnikiem"].asBoolean(),
                       .euService = m_row["WewExpUsl"].asBoolean(),
                       .lateFarmerInvoiceOnPayment = ProgIniReadInteger(u"OgólneCfg", u"KiedyVatRRkoszty") != 0,
                       .owedOnPayment = m_owedOnPayment};
        // A separate rate is handed over only when the VAT rate differs from that of the entry, as
        // with a Kurs of 4.30 and a KursV of 4.25.
        if (m_foreign && m_row["KursV"].asCurrency() != m_row["Kurs"].asCurrency()) // else the VAT is as typed
            entry.exchange = ExchangeRate{m_row["KursV"].asCurrency(),
                                          dataModule<TdtmWaluty>().UnitOf(m_row["@IWaluta"].asInteger())};
        std::vector<VatPayment> paid;
        for (const Payment &payment : payments) {
            // Every payment counts towards the amount to pay, paid or not, and its side decides
            // the sign: 100.00 on side 0 and 30.00 on the other make 70.00. The list of paid ones
            // keeps the amount unsigned and carries the side along.
            entry.toPay += payment.side == 0 ? payment.toPay.pln : -payment.toPay.pln;
            if (payment.isPaid())
                paid.push_back({payment.paid.date, payment.toPay.pln, payment.side, payment.paid.form == cashForm});
        }
        return buildVatRows(entry, m_positions, paid);
    }

    int m_id;
    Row m_row;
    EntryFacts m_facts;
    std::vector<Position> m_positions;
    // keepPaid may replace the paid part after construction; the rest stays as entryTotals gave
    // it.
    EntryTotals m_totals;
    // Until settleVat runs these are the rows without regard to payments, unless they were typed.
    std::vector<VatRow> m_vatRows;
    bool m_foreign = false;
    bool m_typedRows = false;
    bool m_vatInPln = false;
    bool m_owedOnPayment;
};

} // namespace

// --- The entry as it stands, typed or stored

/// What its details depend on.
Row TdtmKsiega::decidingRow(int entry) const
{
    // For the entry in the open editor the current, still unsaved fields count; any other entry is
    // read from the database.
    if (!isTyped(entry))
        return storedRow(entry);
    Row row;
    for (const QString &column : decidingColumns)
        row.set(column, tblKsiega[column].value());
    return row;
}

/// The same, whatever is being typed into it.
Row TdtmKsiega::storedRow(int entry) const
{
    // An entry that doesn't exist gives a row without values. Callers recognise it by a null
    // "Rodzaj".
    Row row;
    const auto stored = database().select(
        "SELECT \"" + decidingColumns.join("\",\"") + R"(" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry});
    if (!stored.isEmpty())
        for (qsizetype i = 0; i < decidingColumns.size(); ++i)
            row.set(decidingColumns[i], stored[0][i]);
    return row;
}

bool TdtmKsiega::isTyped(int entry) const
{
    return tblKsiega.isEditing() && tblKsiega["@I"].asInteger() == entry;
}

// Built from the given row and not from the table, so it suits typed and stored entries alike. An
// entry without a currency is paid in złoty, and the form of payment comes from the contractor's
// terms.
PayingDocument TdtmKsiega::payingDocument(int entry, const Row &row) const
{
    const int contractor = row["@IKontrah"].asInteger(), currency = row["@IWaluta"].asInteger();
    return {.id = entry,
            .contractor = contractor,
            .number = row["Nr dowodu"].asString(),
            .issued = row["Data wystawienia"].asDate(),
            .currency = currency == 0 ? DM().ZlotyId() : currency,
            .rate = {row["Kurs"].asCurrency(), currencies().UnitOf(currency)},
            .due = row["Termin"].asDate(),
            .form = payments().PaymentTermsOf(contractor).form};
}

// --- Bringing the details in line

ColumnValues TdtmKsiega::settle(int entry, const Row &row)
{
    // A result transfer has no details that follow from it. The empty list leaves its columns,
    // payments and VAT rows alone.
    if (EntryKind(row["Rodzaj"].asInteger()) == EntryKind::ResultTransfer)
        return {};
    // Changing the payments reports back through paymentsWritten, which returns at once while this
    // is set. The summary is worked out once, at the end, and the rollback resets the flag on an
    // exception too.
    const QScopedValueRollback settling(m_settling, true);
    Settling details(entry, row, staysOwedOnPayment(entry, row));
    // The paid part must be in place before the instalments are aligned, because they are measured
    // against the totals.
    if (details.hasUndeductedVat() && isTyped(entry))
        details.keepPaid(paidBefore(entry, row));
    const PayingDocument document = payingDocument(entry, row);
    // For a typed entry the term its instalments had so far is taken out and the new one
    // remembered. If the term moves from 10 May to 20 May, a payment due on 10 May moves along and
    // one due on 1 June stays. With nothing remembered, all payments get the new term; for a
    // stored entry none moves.
    const std::optional<QDate> dueBefore =
        isTyped(entry) ? std::exchange(m_dueOfInstalments, document.due) : document.due;
    // Only an entry that is being inserted is also aligned with the cash payments; later changes
    // go through align alone.
    const bool isNew = isTyped(entry) && tblKsiega.state() == DatasetState::Insert;
    const auto align = [&](const Payments &rows) { return details.alignedInstalments(rows, document); };
    payments().ChangePayments(document, [&](const Payments &rows) -> Settlement {
        Payments aligned = isNew ? payments().AlignedWithCash(document, rows, align) : align(rows);
        for (Payment &payment : aligned)
            if (!dueBefore || payment.due == *dueBefore) // the others have days of their own
                payment.due = document.due;
        return {aligned, {}};
    });
    // Read again after the change, since the VAT rows and the summary must be based on the
    // payments as they were written. The three parts added below don't use each other's results,
    // so it doesn't matter which is worked out first.
    const Payments paid = payments().PaymentsOf(document);
    return details.totals() + details.settleVat(paid, payments().CashFormId()) + summary(details.paidDocument(), paid);
}

// Brings only the VAT in line with the payments as they are: instalments and totals aren't
// touched. The rows are written here, the returned columns are for the caller to store.
ColumnValues TdtmKsiega::settleVat(int entry, const Row &row) const
{
    return Settling(entry, row, staysOwedOnPayment(entry, row))
        .settleVat(payments().PaymentsOf(payingDocument(entry, row)), payments().CashFormId());
}

/// Also shows it where the entry is being typed.
void TdtmKsiega::storeSettled(int entry)
{
    // One transaction spans the payments and VAT rows that settle writes and the columns that
    // storeFollowing writes, so that they can't be stored apart.
    Transaction together(database(), database().firmFolder());
    const Row row = decidingRow(entry);
    storeFollowing(entry, settle(entry, row));
    together.commit();
}

/// What follows from the details of an entry that is being typed is stored by its post: until then others number and
/// print it as it was.
void TdtmKsiega::storeFollowing(int entry, const ColumnValues &values)
{
    // For an edited entry the correction is noted, because settleTyped would otherwise skip its
    // work when no deciding column differs. An inserted entry doesn't need this: it is settled on
    // every write.
    if (!isTyped(entry))
        UpdateRow("KSIEGA", entry, values);
    else if (tblKsiega.state() == DatasetState::Edit)
        noteCorrection();
    // The values are captured by copy, as this runs after the method has returned. A VAT row that
    // is just being edited isn't refreshed under the user's hands.
    Transaction::afterCommit(database(), [=, this] {
        showFollowing(entry, values);
        if (tblKsgVat.active() && !tblKsgVat.isEditing())
            tblKsgVat.refresh();
    });
}

void TdtmKsiega::showFollowing(int entry, const ColumnValues &values)
{
    if (!isTyped(entry))
        return;
    const QScopedValueRollback completing(m_completing, true);
    ColumnValues changed; // told first: showing one may read the row anew, and all are stored already
    // Only values that differ are set, so fields that are already right aren't assigned again.
    std::ranges::copy_if(values, std::back_inserter(changed),
                         [this](const auto &value) { return tblKsiega[value.first].value() != value.second; });
    for (const auto &[column, value] : changed)
        tblKsiega[column].setValue(value);
}

/// Payments were written: the entry shows what is left to pay, and its VAT may have become due.
void TdtmKsiega::paymentsWritten(const PayingDocument &document, bool closedVatStays)
{
    // settle is at work and will produce the summary and the VAT itself.
    if (m_settling)
        return;
    // Only the id of the document is used and everything else is read anew, which is why
    // RefreshPaymentSummary and SettleOldPayments can pass one with nothing but an id.
    const Row row = decidingRow(document.id);
    if (row["Rodzaj"].isNull())
        return; // its payments have outlived it
    Settling details(document.id, row, staysOwedOnPayment(document.id, row));
    if (details.hasUndeductedVat())
        details.keepPaid(paidBefore(document.id, row));
    const Payments paid = payments().PaymentsOf(payingDocument(document.id, row));
    // A booked payment that was there before and whose id is no longer among the present ones. A
    // change of its amount or date doesn't count.
    const auto wasTakenOff = [&](const Payment &before) {
        return before.isBooked() && std::ranges::find(paid, before.id, &Payment::id) == paid.end();
    };
    if (isTyped(document.id) && std::ranges::any_of(m_before.payments, wasTakenOff))
        tblKsiega.KeptDetails = [this] { return keptDetails(); };
    ColumnValues values = summary(details.paidDocument(), paid);
    // VAT depends on payments only in the modes that go by payments. When closed VAT has to stay
    // and the rebuilt rows would change it, all VAT rows are left as they are, while the summary
    // is stored all the same.
    if (isByPayments(row) && !(closedVatStays && details.changesClosedVat(paid, payments().CashFormId())))
        values += details.settleVat(paid, payments().CashFormId());
    storeFollowing(document.id, values);
}

ColumnValues TdtmKsiega::summary(const PaidDocument &document, const Payments &paid) const
{
    using enum PaymentSummary::CashMark;
    const PaymentSummary s = summarizePayments(document, paid, payments().InterestRulesOf(InterestKind::Statutory));
    // A delay of 0 days is stored as null. "KasaBank" gets a capital X when the mark is Fully, a
    // small x when it is Partly, and null in other cases.
    return {{"Do zaplaty", valueOrNull(s.doZaplaty.pln)},
            {"DoZaplatyWaluta", valueOrNull(s.doZaplaty.foreign)},
            {"RoznicaKurs", valueOrNull(s.roznicaKurs)},
            {"Odsetki", valueOrNull(s.odsetki)},
            {"DniZwloki", s.dniZwloki == 0 ? QVariant() : s.dniZwloki},
            {"KasaBank",
             s.kasaBank == Fully        ? "X"
                 : s.kasaBank == Partly ? "x"
                                        : QVariant()},
            {"Terminowy", int(s.terminowy)}};
}

// The transaction keeps the replaced rows and the sums derived from them together. The payments
// are only read.
void TdtmKsiega::RebuildVatRows(int entry)
{
    Transaction together(database(), database().firmFolder());
    storeFollowing(entry, settleVat(entry, decidingRow(entry)));
    together.commit();
}

// Despite the narrow name this also rebuilds the VAT rows of an entry whose VAT goes by payments.
void TdtmKsiega::RefreshPaymentSummary(int entry)
{
    PayingDocument document;
    document.id = entry;
    paymentsWritten(document);
}

// Unlike RefreshPaymentSummary, it leaves the VAT rows alone where rebuilding them would alter a
// closed period.
void TdtmKsiega::SettleOldPayments(int entry)
{
    PayingDocument document;
    document.id = entry;
    paymentsWritten(document, true);
}

// --- With the entry itself

void TdtmKsiega::bindStoring()
{
    payments().Register({.column = "@IDoc",
                         .read =
                             [this](int entry) {
                                 const Row row = decidingRow(entry);
                                 // Number 0 is let through even without a row behind it. Any other
                                 // number without a kind belongs to an entry that is gone and
                                 // gives an empty document.
                                 const bool isThere = entry == 0 || !row["Rodzaj"].isNull();
                                 return isThere ? payingDocument(entry, row) : PayingDocument();
                             },
                         .paid = [this](const PayingDocument &document) { paymentsWritten(document); }});
    payments().BindTo(tblKsiega);
    payments().editDocument = [this] {
        // Set before the edit starts, and only if the entry wasn't being edited already. The guard
        // clears it again if the table didn't get into editing, also when EditWithRetry throws.
        PaymentsEditMode = !tblKsiega.isEditing();
        const auto refused = qScopeGuard([this] { PaymentsEditMode = PaymentsEditMode && tblKsiega.isEditing(); });
        EditWithRetry(tblKsiega);
    };
    // Both run before the row is written, so the fields they set go into the same write.
    tblKsiega.inside.beforeWrite += [this] {
        settleTyped();
        releaseAdvances();
    };
    tblKsiega.inside.beforeDelete += [this] { ReleaseLinks(tblKsiega["@I"].asInteger()); };
}

PayingDocument TdtmKsiega::DocumentToPay() const
{
    const int entry = tblKsiega["@I"].asInteger();
    return payingDocument(entry, decidingRow(entry));
}

/// The details follow the entry that is about to be written.
void TdtmKsiega::settleTyped()
{
    const int entry = tblKsiega["@I"].asInteger();
    const auto differs = [this](const QString &column) {
        return tblKsiega[column].value() != tblKsiega[column].oldValue();
    };
    // An edit is skipped only if no correction was noted and no deciding column changed. An
    // inserted entry is always settled.
    if (tblKsiega.state() == DatasetState::Edit && !isCorrectionNoted(entry)
        && std::ranges::none_of(decidingColumns, differs))
        return;
    // The columns are updated directly below, since storeFollowing leaves the row of a typed entry
    // to its post.
    const ColumnValues values = settle(entry, decidingRow(entry));
    // The post compares with the row before the edit, but others may have paid since.
    UpdateRow("KSIEGA", entry, values);
    showFollowing(entry, values);
    // Copies that lists of positions and payments show
    database().exec(R"(UPDATE firm."KSIEGPOZ" SET "Data wpisu"=?2 WHERE "@IKsiega"=?1)",
                    {entry, tblKsiega["Data wpisu"].value()});
    database().exec(R"(UPDATE firm."PLATNOSC" SET "@IKontrah"=?2,"DataW"=?3 WHERE "@IDoc"=?1)",
                    {entry, tblKsiega["@IKontrah"].value(), tblKsiega["Data wystawienia"].value()});
    // The number is copied only to payments whose "@IKP" is null or 0; the others keep theirs.
    database().exec(R"(UPDATE firm."PLATNOSC" SET "Nr_faktury"=?2 WHERE "@IDoc"=?1 AND coalesce("@IKP",0)=0)",
                    {entry, tblKsiega["Nr dowodu"].value()});
}

/// Advances and their final invoice have one contractor. When either gets another one, or is no longer what it was,
/// they are open again.
void TdtmKsiega::releaseAdvances()
{
    const auto changed = [this](const char *column) {
        return tblKsiega[column].value() != tblKsiega[column].oldValue();
    };
    // A new entry has nothing to release, and other changes leave the links alone.
    if (tblKsiega.state() != DatasetState::Edit || !(changed("@IKontrah") || changed("Zaliczka")))
        return;
    // The link is cut in both directions: this entry no longer points to a final invoice, and
    // entries that point to it as theirs lose that link.
    SetFieldIfChanged(tblKsiega["@IZalKoncowa"], 0);
    database().exec(R"(UPDATE firm."KSIEGA" SET "@IZalKoncowa"=NULL WHERE "@IZalKoncowa"=?1)",
                    {tblKsiega["@I"].value()});
}

// --- Before the entry is stored

void TdtmKsiega::BuildEntryVatRows()
{
    // Needs an entry that is being edited and has positions. Since it is typed, storeFollowing
    // shows the sums and leaves their storing to the post.
    if (!tblKsiega.isEditing() || !HasPositions())
        return;
    const int entry = tblKsiega["@I"].asInteger();
    Transaction together(database(), database().firmFolder());
    const Row row = decidingRow(entry);
    storeFollowing(entry, settleVat(entry, row));
    together.commit();
    refreshDetails();
}

void TdtmKsiega::SetPositionsChanged()
{
    tblKsiega.NoteDetailsChanged();
    tblKsiega.NotifyWindow(LedgerMessage::DetailsChanged);
}

void TdtmKsiega::refreshDetails()
{
    // Tables that are closed are skipped, and so is one with a row being edited, whose input a
    // refresh would disturb.
    for (QzTable *table : {&tblKsgPoz, &tblKsgVat, &payments().tblPlatnosc})
        if (table->active() && !table->isEditing())
            table->refresh();
}
