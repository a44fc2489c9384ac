#include "ledger/windows/lastentry.h"

#include "core/qztable.h"
#include "core/session.h"
#include "core/workdates.h"
#include "data/dm.h"

void LastEntry::store(const Dataset &entry)
{
    m_kind = EntryKind(entry["Rodzaj"].asInteger());
    m_firm = session().firm().number;
    m_values.clear();
    for (const char *field : {"Data wpisu", "@IKontrah", "@IZdarzenie1", "@IWaluta"})
        m_values.emplaceBack(field, entry[field].value());
    m_number = entry["Nr dowodu"].asString();
}

bool LastEntry::isAvailable() const
{
    return m_firm != 0 && m_firm == session().firm().number;
}

void LastEntry::fill(QzTable &entry) const
{
    const bool withContractor = m_kind != EntryKind::InternalDocument || !DM().IsFullAccounting();
    for (const auto &[field, value] : m_values)
        if (field == "Data wpisu" ? value.toDate() == nearestOpenDay(value.toDate()) // else as any new entry
                                  : field != "@IKontrah" || withContractor)
            entry[field].setValue(value);
    const SilentMeanwhile silent(entry); // the user knows who has this number
    entry["Nr dowodu"] = m_number;
}
