#include "ledger/newentries.h"

#include "core/session.h"
#include "core/workdates.h"
#include "data/dm.h"

NewEntries::NewEntries(CurrentEntry &entry, TypedEntry &typed, EntryRates &rates)
    : m_entry(entry), m_typed(typed), m_rates(rates), tblKsiega(entry.tblKsiega)
{
    tblKsiega.on.newRecord += [this] { begin(); };
    tblKsiega.on.afterPost += [this] { m_lastPosted = tblKsiega["Data wpisu"].asDate(); };
}

QDate NewEntries::DefaultEntryDate() const
{
    const QDate begin = WorkingPeriodBegin(), end = WorkingPeriodEnd();
    if (m_lastPosted.isValid() && m_lastPosted >= begin && m_lastPosted <= end)
        return m_lastPosted;
    return DateInWorkingPeriod();
}

void NewEntries::begin()
{
    const auto completing = m_entry.completing();
    tblKsiega["Data wpisu"] = DefaultEntryDate();
    if (tblKsiega.FillFromBuffer) {
        m_typed.beginCopy();
    } else {
        for (const char *column : {"Data wystawienia", "Termin"})
            tblKsiega[column] = tblKsiega["Data wpisu"];
        tblKsiega["Sposob rozlicz. vat"] = 4;
        for (const char *column : {"Korekta", "Zaliczka", "Tylko rejestr VAT", "Paragon_fiskalny", "ImpUsl28b",
                                   "WewExpUsl", "NabywcaPodatnikiem", "SprzedazST", "Sprzedaz_okresowa"})
            tblKsiega[column] = false;
        for (const char *column : {"NBP", "VatInPLN"})
            tblKsiega[column] = true;
        tblKsiega["@IWaluta"] = DM().ZlotyId();
    }
    for (const char *column : {"@IZalKoncowa", "@IDowod"})
        tblKsiega[column] = 0;
    for (const char *column : {"KorektaVat", "FWew"})
        tblKsiega[column] = false;
    m_rates.RefreshEntryRates();
}
