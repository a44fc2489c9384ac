#include "ledger/entryrules.h"

#include "ledger/totals.h"
#include <algorithm>

using enum EntryKind;

namespace {

/// One entry while it is completed: each rule sets what follows from the fields before it.
struct Completing {
    EntryFields e;
    const EntrySurroundings &around;

    /// Since 2014 the tax is due when goods are delivered, whoever issued the document.
    bool hasBothDates() const { return e.entered.isValid() && e.entered.year() >= 2014; }

    /// What was typed apart from the day that it would follow stays.
    static bool isTyped(QDate date, QDate before) { return date.isValid() && before.isValid() && date != before; }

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
        const bool inPeriod = e.entered >= around.periodBegin && e.entered <= around.periodEnd;
        if (!e.entered.isValid() || (around.hasPositions && !inPeriod))
            return;
        for (QDate *date : {&e.issued, &e.receiptOrSale, isPurchase(e.kind) ? &e.received : nullptr,
                            hasBothDates() || isSale(e.kind) ? &e.sold : nullptr})
            if (date && !isTyped(*date, around.enteredBefore))
                *date = e.entered;
        if (isPurchase(e.kind) && !hasBothDates() && !isTyped(e.sold, around.enteredBefore))
            e.sold = {}; // of a later year that was typed first
        dateReceiptOrSale();
    }

    void dateSale()
    {
        if ((hasBothDates() || isSale(e.kind)) && !isTyped(e.sold, around.issuedBefore))
            e.sold = e.issued;
        dateReceiptOrSale();
    }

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

    void dateDue()
    {
        if (!e.issued.isValid() || !hasDueDate({e.kind, around.books.kind == Books::FullAccounting, e.contractor != 0}))
            return;
        const int ofEvent = around.event.days.value_or(0);
        e.due = e.issued.addDays(ofEvent > 0 ? ofEvent : std::max(around.contractor.days.value_or(0), 0));
    }

    /// Since December 2008 the VAT on imports may be settled in the declaration.
    bool mayBeGoodsImport33a() const { return e.kind == GoodsImport && e.entered >= QDate(2008, 12, 1); }

    bool mayHave(int vatMode) const
    {
        return isOffered(offeredVatModes(around.books, vatMethodOf(e, around.books), e.kind, e.entered.year()),
                         vatMode);
    }

    int proposedVatMode(Books::Method method, bool buyerPaysVat) const
    {
        return defaultVatMode(method, e.kind, e.entered.year(), buyerPaysVat);
    }

    void useDefaultVatMode()
    {
        if (const int mode = proposedVatMode(vatMethodOf(e, around.books), around.contractorPaysVat); mode >= 0)
            e.vatMode = mode;
    }

    /// Another contractor changes what was proposed, and not what was chosen.
    void followBuyersVat()
    {
        if (e.vatMode == proposedVatMode(vatMethodOf(e, around.books), !around.contractorPaysVat)
            || e.vatMode == around.vatModeOfContractorBefore)
            useDefaultVatMode();
    }

    /// So does another method, as of a day before the firm changed it.
    void followMethod(Books::Method before)
    {
        if (before != vatMethodOf(e, around.books)
            && (e.vatMode == proposedVatMode(before, around.contractorPaysVat) || !mayHave(e.vatMode)))
            useDefaultVatMode();
    }

    void takeVatMode(const EntryDefaults &from)
    {
        if (around.vatLedger && from.vatMode && mayHave(*from.vatMode))
            e.vatMode = *from.vatMode;
    }
};

} // namespace

Books::Method vatMethodOf(const EntryFields &entry, const Books &books)
{
    return entry.methodOfCorrected.value_or(books.methodOn(entry.day()));
}

bool isVatModeChosen(const EntryFields &entry, const EntrySurroundings &around)
{
    const auto isProposed = [&](bool buyerPaysVat) {
        return entry.vatMode
            == defaultVatMode(vatMethodOf(entry, around.books), entry.kind, entry.entered.year(), buyerPaysVat);
    };
    return entry.vatMode >= 0 && !isProposed(true) && !isProposed(false) && entry.vatMode != around.contractor.vatMode
        && entry.vatMode != around.event.vatMode;
}

EntryFields completeEntry(EntryFields entry, TypedField typed, const EntrySurroundings &around)
{
    Completing c{entry, around};
    switch (typed) {
    case TypedField::Kind:
        c.e.received = isPurchase(entry.kind) ? entry.entered : QDate();
        c.e.goodsImport33a = c.mayBeGoodsImport33a();
        c.useDefaultVatMode();
        c.dateSale();
        c.dateDue();
        break;
    case TypedField::Entered:
        c.e.goodsImport33a &= c.mayBeGoodsImport33a();
        c.dateLikeEntry();
        if (!c.mayHave(entry.vatMode)) // the law of that year doesn't know it
            c.useDefaultVatMode();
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
        [[fallthrough]];
    case TypedField::ReceiptOrSale:
        if (!entry.due.isValid()) // it counts from the day of issue
            c.dateDue();
        break;
    case TypedField::Contractor:
        c.startDates();
        if (around.contractor.currency != 0)
            c.e.currency = around.contractor.currency;
        c.followBuyersVat();
        c.takeVatMode(around.contractor);
        if (around.contractor.event != 0) {
            c.e.event = around.contractor.event;
            c.takeVatMode(around.event);
        }
        c.dateDue();
        break;
    case TypedField::Event:
        c.takeVatMode(around.event);
        if (around.event.days.value_or(0) > 0
            || (around.daysOfEventBefore > 0 && entry.due == entry.issued.addDays(around.daysOfEventBefore))) {
            c.startDates();
            c.dateDue();
        }
        break;
    case TypedField::Corrected:
        for (const Books::Method method : {Books::Accrual, Books::Cash})
            c.followMethod(method);
        break;
    }
    if (!entry.methodOfCorrected)
        c.followMethod(around.books.methodOn(entry.methodDay));
    c.e.methodDay = c.e.day();
    return c.e;
}

const char *euServiceMark(const EntryFields &entry)
{
    return entry.entered < QDate(2010, 1, 1) ? nullptr
        : entry.kind == ServiceExport        ? "WewExpUsl"
        : entry.kind == ServiceImport        ? "ImpUsl28b"
                                             : nullptr;
}

VatPeriodText vatPeriodText(const QList<QDate> &settled, QDate entered)
{
    if (settled.isEmpty())
        return {};
    const QDate first = settled.first();
    const auto all = [&](auto same) { return std::ranges::all_of(settled, same); };
    const auto text = [](QDate date) { return date.toString("dd-MM-yyyy"); };
    if (all([&](QDate date) { return date == first; }))
        return first == entered ? VatPeriodText{text(first).mid(3), false}
                                : VatPeriodText{first.isValid() ? text(first) : "!!!", true};
    if (!all([](QDate date) { return date.isValid(); }))
        return {"!", true};
    if (!all([&](QDate date) { return date.year() == first.year(); }))
        return {"xx-xx-xx", true};
    if (!all([&](QDate date) { return date.month() == first.month(); }))
        return {"xx-xx-" + QString::number(first.year()), true};
    return {"xx-" + text(first).mid(3), true};
}
