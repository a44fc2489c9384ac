/*
 * Completes a ledger entry after one of its fields was typed: dates first, then the due date, then
 * the way of settling VAT, since each step reads what the ones before it set. `readSurroundings`
 * gathers what the dictionaries and the period of work say, and `completeEntry` applies the rules
 * to a copy of the entry through `Completing`. The entry carries its own short memory, the last
 * proposal, the user's choice and the former days, which `settleVat` compares with the new state
 * and then renews. So the result of one call has to be passed into the next, or a chosen way can't
 * be told from a proposed one.
 */
#include "ledger/proposals.h"

#include "core/knownrows.h"
#include "core/session.h"
#include "entries/totals.h"
#include "payments/dtmplatnosc.h"
#include <algorithm>
#include <array>

using enum EntryKind;

namespace {

// A correction keeps to the method of the purchase that it corrects, whatever the firm's method is
// on its own day.
Books::Method vatMethodOf(const EntryFields &entry, const Books &books)
{
    return entry.methodOfCorrected.value_or(books.methodOn(entry.day()));
}

/// By any method.
bool isLawful(const EntryFields &entry, const Books &books)
{
    return std::ranges::any_of(
        std::array{Books::Accrual, Books::Cash, Books::CashAndAccrual}, [&](Books::Method method) {
            return isOffered(offeredVatModes(books, method, entry.kind, entry.entered.year()), entry.vatMode);
        });
}

/// One entry while it is completed: each rule sets what follows from the fields before it.
struct Completing {
    EntryFields e;
    const EntrySurroundings &around;

    /// Since 2014 the tax is due when goods are delivered, whoever issued the document.
    bool hasBothDates() const { return e.entered.isValid() && e.entered.year() >= 2014; }

    /// What was typed apart from the day that it would follow stays, and so does the same day where it was typed now.
    bool isTyped(QDate date, QDate before, TypedField field) const
    {
        // Where the former day is 5 March, a date of 5 March follows and one of 3 March stays.
        // Without a former day only `typed` can hold a date back.
        return date.isValid() && ((before.isValid() && date != before) || around.typed.contains(field));
    }

    // Fills only what is empty, and `entered` first, because the other two copy it. A term can't
    // be counted before there is a day of issue.
    void startDates()
    {
        if (!e.entered.isValid())
            e.entered = around.today;
        if (!e.issued.isValid())
            e.issued = e.entered;
        if (!e.receiptOrSale.isValid())
            e.receiptOrSale = e.entered;
    }

    void dateLikeEntry()
    {
        // An entry with positions keeps its dates while its day lies outside the period of work.
        // Without positions any valid day is followed.
        const bool inPeriod = e.entered >= around.periodBegin && e.entered <= around.periodEnd;
        if (!e.entered.isValid() || (around.hasPositions && !inPeriod))
            return;
        const auto follow = [this](QDate &date, TypedField field) {
            if (!isTyped(date, around.enteredBefore, field))
                date = e.entered;
        };
        follow(e.issued, TypedField::Issued);
        follow(e.receiptOrSale, TypedField::ReceiptOrSale);
        if (isPurchase(e.kind))
            follow(e.received, TypedField::Received);
        // A purchase from before 2014 has no day of sale of its own. One left in place would
        // decide `day()`, and with it the firm's method.
        if (hasBothDates() || isSale(e.kind))
            follow(e.sold, TypedField::Sold);
        else if (!isTyped(e.sold, around.enteredBefore, TypedField::Sold))
            e.sold = {}; // of a later year that was typed first
        dateReceiptOrSale();
    }

    void dateSale()
    {
        if ((hasBothDates() || isSale(e.kind)) && !isTyped(e.sold, around.issuedBefore, TypedField::Sold))
            e.sold = e.issued;
        dateReceiptOrSale();
    }

    // Has to run after each change of `sold` or `received`. From 2014 the later of both counts:
    // sold on 30 March and received on 2 April gives 2 April, and where one is missing the other
    // counts alone. Before that a purchase goes by receipt and a sale by its sale. If the day that
    // counts is missing, the old value stays.
    void dateReceiptOrSale()
    {
        const QDate date = hasBothDates() ? (e.sold.isValid() && e.received.isValid() ? std::max(e.sold, e.received)
                                                 : e.sold.isValid()                   ? e.sold
                                                                                      : e.received)
            : isPurchase(e.kind)          ? e.received
            : isSale(e.kind)              ? e.sold
                                          : e.receiptOrSale;
        if (date.isValid())
            e.receiptOrSale = date;
    }

    // The event's term goes before the contractor's, but only if it is above zero; a negative one
    // of the contractor counts as zero. With no term from the event, 14 days from the contractor
    // and a document of 1 March, it is due on 15 March. Without a day of issue nothing changes.
    void dateDue()
    {
        if (!e.issued.isValid())
            return;
        if (!hasDueDate({e.kind, around.books.kind == Books::FullAccounting, e.contractor != 0})) {
            if (e.kind == InternalDocument) // else it would keep the day with which it began
                e.due = e.issued;
            return;
        }
        const int ofEvent = around.event.days.value_or(0);
        e.due = e.dueFrom().addDays(ofEvent > 0 ? ofEvent : std::max(around.contractor.days.value_or(0), 0));
    }

    /// With the day from which it counts.
    void moveDue(QDate from)
    {
        // `from` is the old first day, while `dueFrom()` already gives the new one. If 24 March
        // was counted from 10 March and the count now begins on 7 March, it becomes 21 March, so
        // that a typed term keeps its length.
        if (e.due.isValid() && from.isValid() && e.dueFrom().isValid())
            e.due = e.due.addDays(from.daysTo(e.dueFrom()));
    }

    bool mayBeGoodsImport33a() const { return e.kind == GoodsImport && e.entered >= firstDeclaredImports; }

    /// A chosen way goes when the document moves to a day that doesn't know it. What its old day didn't know either was
    /// typed before the firm's card told of another method: that only the law of another year takes away.
    bool isMovedFromItsWay() const
    {
        // The method goes by the day of the document, but the law by the year of entry, so both
        // days are needed for the old state as well as for the new one.
        const auto isKnown = [this](QDate day, QDate entered) {
            return isOffered(offeredVatModes(around.books, around.books.methodOn(day), e.kind, entered.year()),
                             e.vatMode);
        };
        return !isKnown(e.day(), e.entered) && (isKnown(e.dayBefore, e.enteredBefore) || !isLawful(e, around.books));
    }

    /// A way of settling VAT that was chosen stays while it is possible, comes back when it is so again, and goes when
    /// somebody is typed who has one of his own.
    void settleVat(TypedField typed)
    {
        // The dates, event and contractor must be final here, as the proposal depends on them.
        // `e.proposedVatMode` still holds the former proposal until the end of this method.
        const int proposed = vatModeFor(e, around);
        const bool hasEvent =
            typed == TypedField::Event || (typed == TypedField::Contractor && around.contractor.event != 0);
        // An empty one of these never equals the proposal, so a contractor or event that says
        // nothing about VAT doesn't overrule the user.
        const std::array own{typed == TypedField::Contractor ? around.contractor.vatMode : std::nullopt,
                             hasEvent ? around.event.vatMode : std::nullopt};
        const bool isFollowing = typed == TypedField::Kind || e.vatMode == e.proposedVatMode
            || std::ranges::find(own, proposed) != own.end() || (typed == TypedField::Corrected && isOfMethod())
            || ((typed == TypedField::Entered || e.day() != e.dayBefore || proposed != e.proposedVatMode)
                && isMovedFromItsWay());
        // The choice is noted before the present way is overwritten below. Say A was chosen over
        // the proposed B and the day moves to where A isn't offered: A is kept in `chosenVatMode`
        // and B is set. When the day moves back, A is offered again and returns. Another kind, a
        // named invoice or an own way of the contractor or event ends that memory.
        if (typed == TypedField::Kind || typed == TypedField::Corrected
            || std::ranges::any_of(own, [this](auto way) { return way && isVatModeOffered(*way, e.kind, {}); }))
            e.chosenVatMode = -1;
        else if (e.vatMode != e.proposedVatMode)
            e.chosenVatMode = e.vatMode;
        // A proposal of -1, for kinds without VAT, leaves the present way as it is.
        if (isFollowing && proposed >= 0)
            e.vatMode = proposed;
        if (isOffered(vatModesOf(e, around.books), e.chosenVatMode)
            && vatMode(e.chosenVatMode).date != VatMode::DateOf::Settlement) // which another way has overwritten
            e.vatMode = e.chosenVatMode;
        // Comes last, because the comparisons above need the old proposal and the old days. The
        // entry is its own predecessor here: what it holds now is "before" for the next field.
        e.rememberBefore(e, proposed);
    }

    /// A credit note may have been typed long before its invoice is named.
    bool isOfMethod() const
    {
        // Tells a way that merely came from the firm's method from one that was picked: only the
        // former gives way when the corrected invoice is named.
        return std::ranges::any_of(std::array{Books::Accrual, Books::Cash}, [this](Books::Method method) {
            return e.vatMode == defaultVatMode(method, e.kind, e.entered.year(), around.contractorPaysVat);
        });
    }
};

} // namespace

Choices vatModesOf(const EntryFields &entry, const Books &books)
{
    return offeredVatModes(books, vatMethodOf(entry, books), entry.kind, entry.entered.year());
}

int vatModeFor(const EntryFields &entry, const EntrySurroundings &around)
{
    // What was deducted on receipt is lowered so, too, whenever the supplier is paid.
    const auto waitsInVain = [&entry](int mode) {
        return entry.methodOfCorrected == Books::Accrual && vatMode(mode).by == VatMode::By::Payments;
    };
    // The event is asked before the contractor, and the first usable answer wins. An answer that
    // this kind, year or method doesn't offer is passed over, so the next one, or the default of
    // the method, decides.
    if (around.vatLedger)
        for (const std::optional<int> &usual : {around.event.vatMode, around.contractor.vatMode})
            if (usual && isOffered(vatModesOf(entry, around.books), *usual) && !waitsInVain(*usual))
                return *usual;
    return defaultVatMode(vatMethodOf(entry, around.books), entry.kind, entry.entered.year(), around.contractorPaysVat);
}

bool wasProposed(const EntryFields &entry, EntrySurroundings around)
{
    // `around` is a copy, so the caller's books stay as they are. Each former method is set in it
    // as the current one, the present method last, and the first that leads to the stored way is
    // enough.
    auto methods = std::exchange(around.books.methodsBefore, {});
    methods.push_back({{}, around.books.method});
    return std::ranges::any_of(methods, [&](const Books::MethodBefore &then) {
        around.books.method = then.method;
        return vatModeFor(entry, around) == entry.vatMode;
    });
}

// `entry` already holds the newly typed value. It stays unchanged beside the copy in `c`, so that
// the cases can tell what a rule has moved.
EntryFields completeEntry(EntryFields entry, TypedField typed, const EntrySurroundings &around)
{
    Completing c{entry, around};
    switch (typed) {
    case TypedField::Kind:
        c.e.received = isPurchase(entry.kind) ? entry.entered : QDate();
        if (isPurchase(entry.kind) && !c.hasBothDates())
            c.e.sold = {}; // it was a sale until now
        c.e.goodsImport33a = c.mayBeGoodsImport33a() && around.declaresImports;
        c.dateSale();
        c.dateDue();
        break;
    case TypedField::Entered:
        c.e.goodsImport33a &= c.mayBeGoodsImport33a();
        c.dateLikeEntry();
        // A typed due date survives a new day of entry as long as the day of issue, from which it
        // counts, didn't move with it.
        if (c.e.issued != entry.issued || !entry.due.isValid())
            c.dateDue();
        break;
    case TypedField::Issued:
        c.dateSale();
        c.dateDue();
        break;
    case TypedField::Sold:
    case TypedField::Received:
        c.dateReceiptOrSale();
        // For a farmer's invoice the term counts from the sale, so a new day of sale moves the due
        // date by as many days. `entry` has only the new day, hence the old one comes from
        // `around`.
        if (entry.vatMode == farmerInvoiceMode)
            c.moveDue(around.dueFromBefore);
        [[fallthrough]];
    case TypedField::ReceiptOrSale:
        if (!entry.due.isValid()) // it counts from the day of issue
            c.dateDue();
        break;
    case TypedField::Contractor:
        c.startDates();
        if (around.contractor.currency != 0)
            c.e.currency = around.contractor.currency;
        // The usual event is taken over before the due date is counted; `around.event` must
        // already describe that one, which `readSurroundings` sees to.
        if (around.contractor.event != 0)
            c.e.event = around.contractor.event;
        c.dateDue();
        break;
    case TypedField::Event:
        // The due date is counted anew if the new event has a term, or if it still is what the old
        // event gave. With 14 days from 1 March, 15 March is replaced but a typed 20 March stays.
        if (around.event.days.value_or(0) > 0
            || (around.daysOfEventBefore > 0 && entry.due == entry.dueFrom().addDays(around.daysOfEventBefore))) {
            c.startDates();
            c.dateDue();
        }
        break;
    case TypedField::Corrected:
        break;
    }
    // Settling VAT can change the day from which the term counts, as `dueFrom()` looks at
    // `vatMode`. The old day is therefore noted before, and the due date moved after.
    const QDate from = c.e.dueFrom();
    c.settleVat(typed);
    c.moveDue(from);
    return c.e;
}

const char *euServiceMark(const EntryFields &entry)
{
    return entry.entered < QDate(2010, 1, 1) ? nullptr
        : entry.kind == ServiceExport        ? "WewExpUsl"
        : entry.kind == ServiceImport        ? "ImpUsl28b"
                                             : nullptr;
}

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

// The former days, the typed fields and the old event's term aren't read here but keep their
// defaults: they belong to the course of typing, which the database doesn't know.
EntrySurroundings readSurroundings(const EntryFields &entry, TypedField typed, const Books &books, bool vatLedger,
                                   bool hasPositions)
{
    EntrySurroundings around{.books = books,
                             .today = WorkingDate(),
                             .periodBegin = WorkingPeriodBegin(),
                             .periodEnd = WorkingPeriodEnd(),
                             .hasPositions = hasPositions,
                             .vatLedger = vatLedger,
                             .contractor = defaultsOf("KONTRAH", entry.contractor)};
    // Replaces the plain "Termin" of the card, so it has to come after `defaultsOf`, which fills
    // the whole struct.
    around.contractor.days = dataModule<TdtmPlatnosc>().paymentTermsOf(entry.contractor).days;
    // In full accounting whatever isn't a sale takes its usual event from a column of its own.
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
    // Asked only when the kind becomes an import of goods. Without an earlier one since
    // `firstDeclaredImports` the default, true, stays.
    if (typed == TypedField::Kind && entry.kind == EntryKind::GoodsImport)
        if (const auto last = rowOf<bool>(R"(SELECT "ImpTow" FROM firm."KSIEGA" WHERE "Rodzaj"=?1 AND "Data wpisu">=?2
                                             ORDER BY "@I" DESC LIMIT 1)",
                                          {int(EntryKind::GoodsImport), firstDeclaredImports}))
            around.declaresImports = std::get<0>(*last);
    return around;
}
