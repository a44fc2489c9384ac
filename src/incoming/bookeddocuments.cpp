#include "incoming/bookeddocuments.h"

#include "base/dates.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "ledger/samedocument.h"

QDate BookedDocuments::issuedOn(const EntryToBook &entry)
{
    return entry.issued.isValid() ? entry.issued : entry.entered;
}

void BookedDocuments::readNew()
{
    for (const auto &[id, number, issued, contractor, gross, currency, inPln, foreign, isSale] :
         rowsOf<int, QString, QDate, int, Currency, int, Currency, Currency, bool>(
             R"(SELECT "@I","Nr dowodu","Data wystawienia","@IKontrah","Kwota brutto","@IWaluta",
                       coalesce("@PB",0)+coalesce("@RB",0),coalesce("@PBWal",0)+coalesce("@RBWal",0),"Typ"=0
                FROM firm."KSIEGA" WHERE "@I">?1 ORDER BY "@I")",
             {m_last})) {
        m_last = id;
        const Currency counted = isForeignCurrency(currency) ? foreign : inPln;
        const Booked booked{id, contractor, issued, gross.isZero() ? counted : gross, isSale};
        m_booked[number.trimmed()] << booked;
        m_alike[numberInAnyWriting(number)] << booked;
    }
}

bool BookedDocuments::hasLike(const EntryToBook &entry) const
{
    return std::ranges::any_of(m_booked.value(entry.number.trimmed()), [&](const Booked &booked) {
        return booked.contractor == entry.contractor && booked.issued == issuedOn(entry);
    });
}

/// A corrected rate leaves the gross amount as it was, and another day of sale takes its VAT to another month.
static bool isUnchanged(int booked, const EntryToBook &entry)
{
    const auto found = rowOf<Currency, QDate>(
        R"(SELECT (SELECT sum("Vat") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1),"Data sprzedazy"
           FROM firm."KSIEGA" WHERE "@I"=?1)",
        {booked});
    if (!found)
        return false;
    const auto &[bookedVat, sold] = *found;
    Currency vat;
    for (const Position &position : PositionsWhenBooked(entry))
        vat += position.vat;
    return vat == bookedVat && (!isSale(entry.kind) || !entry.sold.isValid() || sold.isNull() || sold == entry.sold);
}

bool BookedDocuments::has(const EntryToBook &entry, Currency gross) const
{
    return std::ranges::any_of(m_booked.value(entry.number.trimmed()), [&](const Booked &booked) {
        return booked.contractor == entry.contractor && booked.issued == issuedOn(entry) && booked.gross == gross
            && isUnchanged(booked.entry, entry);
    });
}

/// Of one number: whether `entry` can be a later state of that document. Shops whose numbers begin anew each month have
/// the same one for somebody else in the next.
static bool mayFollow(const BookedDocuments::Booked &before, const EntryToBook &entry)
{
    const QDate issued = BookedDocuments::issuedOn(entry);
    return before.contractor == entry.contractor
        ? before.issued.year() == issued.year()
        : before.isSale && isSale(entry.kind) && StartOfMonthDate(before.issued) == StartOfMonthDate(issued);
}

static bool namesOne(const QString &number)
{
    return !number.isEmpty() && !isNumberOfTakings(number);
}

bool BookedDocuments::areStatesOfOne(const EntryToBook &one, const EntryToBook &other)
{
    const QString number = one.number.trimmed();
    return namesOne(number) && number == other.number.trimmed()
        && mayFollow({.contractor = one.contractor, .issued = issuedOn(one), .isSale = isSale(one.kind)}, other);
}

bool BookedDocuments::hasFromAnybody(const EntryToBook &entry, Currency gross) const
{
    return std::ranges::any_of(m_booked.value(entry.number.trimmed()), [&](const Booked &booked) {
        return booked.issued == issuedOn(entry) && booked.gross == gross;
    });
}

const BookedDocuments::Booked *BookedDocuments::earlierState(const EntryToBook &entry) const
{
    if (!namesOne(entry.number.trimmed()))
        return nullptr;
    const auto daysFrom = [&](const Booked &booked) { return std::abs(booked.issued.daysTo(issuedOn(entry))); };
    const Booked *nearest = nullptr; // numbers may begin anew each month
    if (const auto found = m_booked.constFind(entry.number.trimmed()); found != m_booked.cend())
        for (const Booked &booked : *found)
            if (mayFollow(booked, entry) && (!nearest || daysFrom(booked) < daysFrom(*nearest)))
                nearest = &booked;
    if (const auto alike = m_alike.constFind(numberInAnyWriting(entry.number)); !nearest && alike != m_alike.cend())
        for (const Booked &booked : *alike)
            if (booked.contractor == entry.contractor && booked.issued == issuedOn(entry))
                nearest = &booked;
    return nearest;
}

bool BookedDocuments::areAlike(const EntryToBook &one, const EntryToBook &other)
{
    return one.number.trimmed() == other.number.trimmed() && one.contractor == other.contractor
        && issuedOn(one) == issuedOn(other);
}
