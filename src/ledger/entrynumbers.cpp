// The numbers of entries in the ledger ("Lp"), as entries come, move and go.

#include "core/exceptions.h"
#include "core/fieldhelpers.h"
#include "core/progress.h"
#include "core/session.h"
#include "data/dm.h"
#include "engine/othercomputers.h"
#include "ledger/dtmksiega.h"
#include "ledger/ordinals.h"
#include <algorithm>

void TdtmKsiega::bindNumbers()
{
    tblKsiega.inside.beforeWrite += [this] { numberTyped(); };
    tblKsiega.inside.beforeDelete += [this] {
        const QDate date = tblKsiega["Data wpisu"].asDate();
        m_renumber.clear();
        if (date.isValid() && !tblKsiega["Lp"].isNull())
            m_renumber = {{date, Numbering::ofFirm().periodEnd(date)}};
    };
    tblKsiega.inside.changed += [this] {
        if (m_renumber.empty())
            return;
        for (const auto &[from, to] : std::exchange(m_renumber, {}))
            m_renumbered |= renumberSoon(Numbering::ofFirm(), from, to) > 0;
        numberLater();
    };
    tblKsiega.on.afterOpen += [this] { numberLater(); }; // what somebody else left
    tblKsiega.on.beforeClose += [this] { showErrors([this] { finishPutOff(); }); };
    m_numbering.setInterval(5); // milliseconds in which the user comes first
    m_numbering.callOnTimeout([this] { numberNext(); });
}

/// Gives the entry its number. Those behind it move on when it comes between them, and close up when it leaves.
void TdtmKsiega::numberTyped()
{
    const Numbering numbering = Numbering::ofFirm();
    const QDate date = tblKsiega["Data wpisu"].asDate(), before = tblKsiega["Data wpisu"].oldValue().toDate();
    const bool hasRevenue = !tblKsiega["Przychod"].asCurrency().isZero() || !tblKsiega["@U"].isNull();
    const bool numbered = numbering.isNumbered(tblKsiega["Tylko rejestr VAT"].asBoolean(), hasRevenue);
    const bool wasNumbered = !tblKsiega["Lp"].oldValue().isNull();
    m_renumber.clear();
    if (!date.isValid() || (date == before && numbered == wasNumbered))
        return;
    SetFieldOrNull(tblKsiega["Lp"], numbered ? numberAt(numbering, date, tblKsiega["@I"].asInteger()) : 0);
    if (!numbered && !wasNumbered)
        return; // nobody counts it
    if (before.isValid() && numbering.periodBegin(before) == numbering.periodBegin(date)) {
        const bool sameCount = numbered == wasNumbered;
        m_renumber = {{std::min(date, before), sameCount ? std::max(date, before) : numbering.periodEnd(date)}};
        return;
    }
    m_renumber = {{date, numbering.periodEnd(date)}};
    if (before.isValid())
        m_renumber.emplace_back(before, numbering.periodEnd(before));
}

/// In a large book the entry that was stored leaves later ones with their old numbers. They follow while the user does
/// nothing, and nobody waits.
void TdtmKsiega::numberLater()
{
    if (isRenumberingDue())
        m_numbering.start();
}

void TdtmKsiega::numberNext()
{
    if (database().inTransaction() || !progressCaption().isEmpty())
        return;
    try {
        const Impatient briefly(database());
        renumberNext(Numbering::ofFirm());
    } catch (const Error &) { // somebody else has the books: it stays noted
        m_numbering.stop();
        return;
    }
    if (isRenumberingDue())
        return;
    m_numbering.stop();
    showNumbers();
}

void TdtmKsiega::showNumbers()
{
    const QzTable *typed[]{&tblKsiega, &tblKsgPoz, &tblKsgVat, &payments().tblPlatnosc};
    if (std::ranges::any_of(typed, [](const QzTable *table) { return table->isEditing(); }))
        m_renumbered = true; // after the post
    else
        tblKsiega.refresh();
}

void TdtmKsiega::ShowWritten()
{
    if (!tblKsiega.active())
        return;
    numberLater();
    showNumbers();
    refreshDetails();
}

void TdtmKsiega::finishPutOff()
{
    if (tblKsiega.active())
        tryTakeBack();
    if (!m_numbering.isActive())
        return;
    m_numbering.stop();
    renumberDue(Numbering::ofFirm());
    showNumbers();
}

void TdtmKsiega::RenumberEntries(QDate from, QDate to)
{
    const Progress waitingCursor(1, 0, "Aktualizacja liczb porządkowych", {}, Progress::NoBreak);
    renumber(Numbering::ofFirm(), from, to);
    if (tblKsiega.active() && !tblKsiega.isEditing())
        tblKsiega.refresh();
}

void TdtmKsiega::RenumberIfDue()
{
    if (!DM().CurrentFirmValue("@Przenumeruj").toBool())
        return;
    const int year = WorkingPeriodBegin().year();
    RenumberEntries(QDate(year, 1, 1), QDate(year, 12, 31));
    database().exec(R"(UPDATE bin."FIRM" SET "@Przenumeruj"=FALSE WHERE "@I"=?1)", {session().firm().number});
}
