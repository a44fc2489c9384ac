#include "incoming/bookeddocuments.h"

#include "base/dates.h"
#include "core/detailrows.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "ledger/samedocument.h"
#include <QRegularExpression>

QDate BookedDocuments::issuedOn(const EntryToBook &entry)
{
    return entry.issued.isValid() ? entry.issued : entry.entered;
}

static std::vector<BookedDocuments::Booked> bookedWhere(const QString &condition, int key)
{
    std::vector<BookedDocuments::Booked> found;
    for (const auto &[id, number, issued, contractor, gross, currency, inPln, foreign, isSale] :
         rowsOf<int, QString, QDate, int, Currency, int, Currency, Currency, bool>(
             R"(SELECT "@I","Nr dowodu","Data wystawienia","@IKontrah","Kwota brutto","@IWaluta",
                       coalesce("@PB",0)+coalesce("@RB",0),coalesce("@PBWal",0)+coalesce("@RBWal",0),"Typ"=0
                FROM firm."KSIEGA" WHERE )"
                 + condition + R"( ORDER BY "@I")",
             {key})) {
        const Currency counted = isForeignCurrency(currency) ? foreign : inPln;
        found.push_back({id, number.trimmed(), contractor, issued, gross.isZero() ? counted : gross, isSale});
    }
    return found;
}

void BookedDocuments::readNew()
{
    for (const Booked &booked : bookedWhere(R"("@I">?1)", m_last)) {
        m_last = booked.entry;
        m_booked[booked.number] << booked;
        m_ofDay[{booked.contractor, booked.issued}] << booked;
    }
    for (const auto &[id, entry, number, contractor, issued, gross, kind] :
         rowsOf<int, int, QString, int, QDate, Currency, int>(
             R"(SELECT "@I","@IKsiega","Nr dowodu","@IKontrah","Data wystawienia","Kwota brutto","Rodzaj"
                FROM firm."DOKIMP" WHERE "@I">?1 ORDER BY "@I")",
             {m_lastImported})) {
        m_lastImported = id;
        m_imported[number] << Booked{entry, number, contractor, issued, gross, isSale(EntryKind(kind))};
    }
}

std::optional<BookedDocuments::Booked> BookedDocuments::stateOf(int entry)
{
    const auto found = bookedWhere(R"("@I"=?1)", entry);
    return found.empty() ? std::nullopt : std::optional(found.front());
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

/// Whether no other month can have that number: "FV 3/04/2024".
static bool namesMonth(const QString &number, QDate day)
{
    static const QRegularExpression notDigits("\\D+");
    QList<int> parts;
    for (const QString &digits : number.split(notDigits, Qt::SkipEmptyParts))
        parts << digits.toInt();
    return parts.size() >= 3 && parts.contains(day.month())
        && (parts.contains(day.year()) || parts.contains(day.year() % 100));
}

/// Of one number: whether `entry` can be a later state of that document. Shops whose numbers begin anew each month have
/// the same one for somebody else in the next.
static bool mayFollow(const BookedDocuments::Booked &before, const EntryToBook &entry)
{
    const QDate issued = BookedDocuments::issuedOn(entry);
    return before.contractor == entry.contractor ? before.issued.year() == issued.year()
                                                 : before.isSale && isSale(entry.kind)
            && (StartOfMonthDate(before.issued) == StartOfMonthDate(issued) || namesMonth(entry.number, before.issued));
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

std::optional<BookedDocuments::Booked> BookedDocuments::earlierState(const EntryToBook &entry, Currency gross) const
{
    if (!namesOne(entry.number.trimmed()))
        return {};
    const auto daysFrom = [&](const Booked &booked) { return std::abs(booked.issued.daysTo(issuedOn(entry))); };
    const Booked *nearest = nullptr; // numbers may begin anew each month
    if (const auto found = m_booked.constFind(entry.number.trimmed()); found != m_booked.cend())
        for (const Booked &booked : *found)
            if (mayFollow(booked, entry) && (!nearest || daysFrom(booked) < daysFrom(*nearest)))
                nearest = &booked;
    if (const auto ofDay = m_ofDay.constFind({entry.contractor, issuedOn(entry)}); !nearest && ofDay != m_ofDay.cend())
        for (const Booked &booked : *ofDay)
            if (numberInAnyWriting(booked.number) == numberInAnyWriting(entry.number)
                || (booked.gross == gross && mayBeOneNumber(booked.number, entry.number)))
                nearest = &booked;
    if (nearest)
        return *nearest;
    for (const Booked &imported : m_imported.value(entry.number.trimmed()))
        if (mayFollow(imported, entry))
            if (const auto now = stateOf(imported.entry))
                return now;
    return {};
}

void BookedDocuments::noteImported(int entry, const EntryToBook &as, Currency gross)
{
    InsertRow("DOKIMP",
              {{"@IKsiega", entry},
               {"Rodzaj", int(as.kind)},
               {"Nr dowodu", as.number.trimmed()},
               {"Data wystawienia", issuedOn(as)},
               {"@IKontrah", as.contractor},
               {"Kwota brutto", QVariant::fromValue(gross)}});
}

const BookedDocuments::Booked *BookedDocuments::importedBefore(const EntryToBook &entry, Currency gross) const
{
    const auto found = m_imported.constFind(entry.number.trimmed());
    if (found == m_imported.cend())
        return nullptr;
    const auto same = std::find_if(found->crbegin(), found->crend(), [&](const Booked &before) {
        return before.issued == issuedOn(entry) && before.gross == gross && before.isSale == isSale(entry.kind)
            && (before.contractor == entry.contractor || (before.isSale && namesOne(before.number)));
    });
    return same == found->crend() ? nullptr : &*same;
}

bool BookedDocuments::areAlike(const EntryToBook &one, const EntryToBook &other)
{
    return one.number.trimmed() == other.number.trimmed() && one.contractor == other.contractor
        && issuedOn(one) == issuedOn(other);
}
