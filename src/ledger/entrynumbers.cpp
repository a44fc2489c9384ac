#include "ledger/entrynumbers.h"

#include "core/exceptions.h"
#include "core/fieldhelpers.h"
#include "core/progress.h"
#include "core/session.h"
#include "data/dm.h"
#include "engine/beforecommit.h"
#include "engine/othercomputers.h"
#include "ledger/ordinals.h"
#include <algorithm>

EntryNumbers::EntryNumbers(EntryDetails &details, QzTable &entries, const QList<QzTable *> &others)
    : m_details(details), tblKsiega(entries), m_views(others + QList{&entries})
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
            closeNumbers(Numbering::ofFirm(), day);
        beforeCommit(database(), [this, isMoved = !days.empty()] { // once they are numbered
            m_renumbered |= isMoved;
            if (areChosenByNumber())
                writeNumbers();
        });
    };
    tblKsiega.on.afterOpen += [] {
        try {
            const Impatient briefly(database());
            finishOldNumbers(Numbering::ofFirm());
        } catch (const Error &error) { // somebody else has the books: it stays noted
            if (error.kind != ErrorKind::FileLocked)
                throw;
        }
    };
    for (QzTable *view : m_views)
        ShowNumbersOf(*view);
}

/// Asks the file for both parts: somebody may have written the numbers since the row was read.
void ShowNumbersOf(QzTable &rows, const QString &entry)
{
    rows["Lp"].onGetText = [&rows, entry](const Field &number, bool) {
        return number.isNull() ? QString() : numberOf(rows[entry].asInteger()).toString();
    };
}

bool EntryNumbers::areChosenByNumber() const
{
    return std::ranges::any_of(m_views, [](const QzTable *view) {
        return (view->filter() + view->WindowFilter + view->RightsFilter + view->PropertiesFilter)
            .contains("[Lp]", Qt::CaseInsensitive);
    });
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
        tblKsiega["Lp"] = place.number - numbersRaised(date);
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
    if (areChosenByNumber())
        writeNumbers();
    show();
    m_details.refresh();
}

void EntryNumbers::writeOut()
{
    if (database().firmFolder().isEmpty() || !areNumbersRaised())
        return;
    const Progress waitingCursor(1, 0, "Aktualizacja liczb porządkowych", {}, Progress::NoBreak);
    writeNumbers();
    show();
    DataModules::forEachTable([this](QzTable &view) {
        if (&view != &tblKsiega && view.tableName() == tblKsiega.tableName() && view.active() && !view.isEditing())
            view.refresh();
    });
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
