#include "ledger/newentries.h"

#include "base/dates.h"
#include "core/session.h"
#include "core/workdates.h"
#include "data/dm.h"

/// Stock that is taken a day before the year's end isn't that of the next morning, too.
static QDate stocktakingDate()
{
    const QDate end = WorkingPeriodEnd();
    return end.isValid() && end == YearEndDate(end) ? end : QDate();
}

NewEntries::NewEntries(CurrentEntry &entry, TypedEntry &typed, EntryRates &rates)
    : m_entry(entry), m_typed(typed), m_rates(rates), tblKsiega(entry.tblKsiega)
{
    tblKsiega["Rodzaj"].onChange += [this, proposed = QDate()](const Field &) mutable {
        if (!tblKsiega.followsTyping() || tblKsiega.state() != DatasetState::Insert)
            return;
        const QDate usual = DefaultEntryDate(), before = proposed.isValid() ? proposed : usual;
        proposed = m_entry.kind() == EntryKind::Stocktaking ? stocktakingDate() : QDate();
        const QDate now = proposed.isValid() ? proposed : usual;
        if (Field &date = tblKsiega["Data wpisu"]; date.asDate() == before && now != before)
            date = now;
    };
    tblKsiega.on.afterPost += [this] {
        m_lastPosted = tblKsiega["Data wpisu"].asDate();
        m_postedOn = WorkingDate();
    };
}

QDate NewEntries::DefaultEntryDate() const
{
    const bool goesOn =
        m_lastPosted.isValid() && m_lastPosted == nearestOpenDay(m_lastPosted) && m_postedOn == WorkingDate();
    return goesOn ? m_lastPosted : nearestOpenDay(WorkingDate());
}

void NewEntries::begin()
{
    const auto completing = tblKsiega.completing();
    tblKsiega["Data wpisu"] = DefaultEntryDate();
    if (tblKsiega.FillFromBuffer) {
        m_typed.beginCopy();
    } else {
        for (const char *column : {"Data wystawienia", "Termin"})
            tblKsiega[column] = tblKsiega["Data wpisu"];
        tblKsiega["Sposob rozlicz. vat"] = 4;
        for (const char *column :
             {"Korekta", "Zaliczka", "Tylko rejestr VAT", "ImpUsl28b", "WewExpUsl", "NabywcaPodatnikiem", "SprzedazST"})
            tblKsiega[column] = false;
        for (const char *column : {"NBP", "VatInPLN"})
            tblKsiega[column] = true;
        tblKsiega["@IWaluta"] = DM().zlotyId();
    }
    for (const char *column : {"@IZalKoncowa", "@IDowod"})
        tblKsiega[column] = 0;
    // Nor are the next one's takings in the till or in a summary because those of the copied one are.
    for (const char *column : {"KorektaVat", "FWew", "Paragon_fiskalny", "Sprzedaz_okresowa"})
        tblKsiega[column] = false;
    m_rates.RefreshEntryRates();
}
