#include "ledger/entrynumbers.h"

#include "core/fieldhelpers.h"
#include "core/progress.h"
#include "core/session.h"
#include "data/dm.h"
#include "ledger/ordinals.h"

EntryNumbers::EntryNumbers(EntryDetails &details, QzTable &entries) : m_details(details), tblKsiega(entries)
{
    tblKsiega.inside.beforeWrite += [this] { numberTyped(); };
    tblKsiega.inside.beforeDelete += [this] {
        const QDate date = tblKsiega["Data wpisu"].asDate();
        m_renumber.clear();
        if (date.isValid() && !tblKsiega["Lp"].isNull())
            m_renumber = {date};
    };
    tblKsiega.inside.changed += [this] {
        const auto days = std::exchange(m_renumber, {});
        for (const QDate day : days)
            renumberWithCommit(Numbering::ofFirm(), day);
        m_renumbered |= !days.empty();
    };
}

/// Gives the entry its number. Those behind it move on when it comes between them, and close up when it leaves.
void EntryNumbers::numberTyped()
{
    const Numbering numbering = Numbering::ofFirm();
    const QDate date = tblKsiega["Data wpisu"].asDate(), before = tblKsiega["Data wpisu"].oldValue().toDate();
    const bool hasRevenue = !tblKsiega["Przychod"].asCurrency().isZero() || !tblKsiega["@U"].isNull();
    const bool numbered = numbering.isNumbered(tblKsiega["Tylko rejestr VAT"].asBoolean(), hasRevenue);
    const bool wasNumbered = !tblKsiega["Lp"].oldValue().isNull();
    m_renumber.clear();
    if (!date.isValid() || (date == before && numbered == wasNumbered))
        return;
    if (numbered) {
        const PlaceInBooks place = placeInBooks(numbering, date, tblKsiega["@I"].asInteger());
        tblKsiega["Lp"] = place.number;
        if (!place.isLast)
            m_renumber.insert(date);
    } else {
        tblKsiega["Lp"].clear();
    }
    if (wasNumbered && before.isValid())
        m_renumber.insert(before);
}

void EntryNumbers::show()
{
    if (!tblKsiega.active())
        return;
    if (m_details.areTyped())
        m_renumbered = true; // after the post
    else
        tblKsiega.refresh();
}

void EntryNumbers::showMoved()
{
    if (std::exchange(m_renumbered, false))
        tblKsiega.refresh();
}

void EntryNumbers::ShowWritten()
{
    if (!tblKsiega.active())
        return;
    show();
    m_details.refresh();
}

void EntryNumbers::RenumberEntries(QDate from, QDate to)
{
    const Progress waitingCursor(1, 0, "Aktualizacja liczb porządkowych", {}, Progress::NoBreak);
    renumber(Numbering::ofFirm(), from, to);
    show();
}

void EntryNumbers::RenumberIfDue()
{
    if (!DM().CurrentFirmValue("@Przenumeruj").toBool())
        return;
    const int year = WorkingPeriodBegin().year();
    RenumberEntries(QDate(year, 1, 1), QDate(year, 12, 31));
    database().exec(R"(UPDATE bin."FIRM" SET "@Przenumeruj"=FALSE WHERE "@I"=?1)", {session().firm().number});
}
