/*
 * Remembers the entries of the books and tells whether a document is among them, or may be another
 * state of one that is. readNew() puts each row into two hashes, one by trimmed number and one by
 * contractor and day of issue, and the questions are answered from these; only isUnchanged() goes
 * back to the database. What was booked after the last readNew() is unknown to the answers, so
 * whoever must be sure calls it again first.
 */
#include "incoming/bookeddocuments.h"

#include "base/dates.h"
#include "core/typedrows.h"
#include "currencies/currencies.h"
#include "entries/documentnumbers.h"
#include <QRegularExpression>

// Without a valid day of issue the day of entry stands in for it, and the comparisons of documents
// here rely on that.
QDate BookedDocuments::issuedOn(const EntryToBook &entry)
{
    return entry.issued.isValid() ? entry.issued : entry.entered;
}

void BookedDocuments::readNew()
{
    // The ascending order leaves the highest "@I" in m_last, so the next call reads only newer
    // rows and adds none twice.
    for (const auto &[id, number, issued, contractor, gross, currency, inPln, foreign, isSale] :
         rowsOf<int, QString, QDate, int, Currency, int, Currency, Currency, bool>(
             R"(SELECT "@I","Nr dowodu","Data wystawienia","@IKontrah","Kwota brutto","@IWaluta",
                       coalesce("@PB",0)+coalesce("@RB",0),coalesce("@PBWal",0)+coalesce("@RBWal",0),"Typ"=0
                FROM firm."KSIEGA" WHERE "@I">?1 ORDER BY "@I")",
             {m_last})) {
        // Where "Kwota brutto" is zero, the amounts of the row replace it: "@PB" 100 and "@RB" 20
        // count as 120. A foreign currency takes the "Wal" columns instead.
        const Currency counted = isForeignCurrency(currency) ? foreign : inPln;
        const Booked booked{id, number.trimmed(), contractor, issued, gross.isZero() ? counted : gross, isSale};
        m_last = id;
        m_booked[booked.number] << booked;
        m_ofDay[{contractor, issued}] << booked;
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
    // The row may have been deleted since it was read into memory.
    if (!found)
        return false;
    const auto &[bookedVat, sold] = *found;
    Currency vat;
    for (const Position &position : positionsWhenBooked(entry))
        vat += position.vat;
    // The day of sale counts only for sales, and only when both sides have one.
    return vat == bookedVat && (!isSale(entry.kind) || !entry.sold.isValid() || sold.isNull() || sold == entry.sold);
}

bool BookedDocuments::has(const EntryToBook &entry, Currency gross) const
{
    // isUnchanged() comes last because it queries the database: just for entries that match in
    // everything else.
    return std::ranges::any_of(m_booked.value(entry.number.trimmed()), [&](const Booked &booked) {
        return booked.contractor == entry.contractor && booked.issued == issuedOn(entry) && booked.gross == gross
            && isUnchanged(booked.entry, entry);
    });
}

/// Whether no other month can have that number: "FV 3/04/2024".
static bool namesMonth(const QString &number, QDate day)
{
    static const QRegularExpression notDigits("\\D+");
    QList<int> parts;
    for (const QString &digits : number.split(notDigits, Qt::SkipEmptyParts))
        parts << digits.toInt();
    // "FV 3/04/2024" gives 3, 4 and 2024, which fits April 2024; "FV 3/04/24" fits by 2024 % 100.
    // Two parts aren't enough: in "4/2024" the 4 may be a running number.
    return parts.size() >= 3 && parts.contains(day.month())
        && (parts.contains(day.year()) || parts.contains(day.year() % 100));
}

/// Of one number: whether `entry` can be a later state of that document. Shops whose numbers begin anew each month have
/// the same one for somebody else in the next.
static bool mayFollow(const BookedDocuments::Booked &before, const EntryToBook &entry)
{
    // For the same contractor the same year is enough. Another buyer needs two sales of one month,
    // or a number that names the earlier month: "FV 3/04/2024" of 30 April may follow to 2 May, a
    // plain "3" may not.
    const QDate issued = BookedDocuments::issuedOn(entry);
    return before.contractor == entry.contractor ? before.issued.year() == issued.year()
                                                 : before.isSale && isSale(entry.kind)
            && (StartOfMonthDate(before.issued) == StartOfMonthDate(issued) || namesMonth(entry.number, before.issued));
}

static bool namesOne(const QString &number)
{
    // Many documents can share such numbers, so an equal one proves nothing.
    return !number.isEmpty() && !isNumberOfTakings(number);
}

bool BookedDocuments::areStatesOfOne(const EntryToBook &one, const EntryToBook &other)
{
    const QString number = one.number.trimmed();
    // The number is left out of the temporary Booked: mayFollow() takes it from `other`, where it
    // is the same by now.
    return namesOne(number) && number == other.number.trimmed()
        && mayFollow({.contractor = one.contractor, .issued = issuedOn(one), .isSale = isSale(one.kind)}, other);
}

bool BookedDocuments::hasFromAnybody(const EntryToBook &entry, Currency gross) const
{
    return std::ranges::any_of(m_booked.value(entry.number.trimmed()), [&](const Booked &booked) {
        return booked.issued == issuedOn(entry) && booked.gross == gross;
    });
}

std::optional<BookedDocuments::Booked> BookedDocuments::earlierState(const EntryToBook &entry, Currency gross) const
{
    if (!namesOne(entry.number.trimmed()))
        return {};
    const auto daysFrom = [&](const Booked &booked) { return std::abs(booked.issued.daysTo(issuedOn(entry))); };
    const Booked *nearest = nullptr; // numbers may begin anew each month
    // `nearest` points into the hash, hence constFind(): the list that value() returns would be
    // gone after the loop.
    if (const auto found = m_booked.constFind(entry.number.trimmed()); found != m_booked.cend())
        for (const Booked &booked : *found)
            if (mayFollow(booked, entry) && (!nearest || daysFrom(booked) < daysFrom(*nearest)))
                nearest = &booked;
    // Only when the number found nothing. Of several matches the last one stays, which has the
    // highest "@I".
    if (const auto ofDay = m_ofDay.constFind({entry.contractor, issuedOn(entry)}); !nearest && ofDay != m_ofDay.cend())
        for (const Booked &booked : *ofDay)
            if (numberInAnyWriting(booked.number) == numberInAnyWriting(entry.number)
                || (booked.gross == gross && mayBeOneNumber(booked.number, entry.number)))
                nearest = &booked;
    // A copy, so that it outlives a later readNew().
    return nearest ? std::optional(*nearest) : std::nullopt;
}

bool BookedDocuments::areAlike(const EntryToBook &one, const EntryToBook &other)
{
    return one.number.trimmed() == other.number.trimmed() && one.contractor == other.contractor
        && issuedOn(one) == issuedOn(other);
}
