// Documents: a row with details of its own, such as a ledger entry with its positions and payments. Details are stored
// while their row is still being typed: how they go back when it isn't stored, halftyped.cpp tells.

#include "core/closedperiod.h"
#include "core/countedrows.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/qztable_p.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/othercomputers.h"

void QzTable::ownDetails(QzTable &detail, const QString &field, const QList<DetailTotal> &totals)
{
    if (!detail.m_q->release && !areDetails(detail.tableName(), field, tableName()))
        throw Error(detail.tableName() + " isn't declared as a detail of " + tableName() + " by " + field);
    detail.setMaster(this, "@I", field);
    detail.m_q->owner = this;
    detail.m_q->ownerField = field;
    detail.m_q->totals = totals;
    m_q->details.push_back(&detail);
}

void QzTable::holdRows(QzTable &held, const QString &field, std::function<void(int id)> release,
                       const QList<DetailTotal> &totals)
{
    held.m_q->release = std::move(release);
    ownDetails(held, field, totals);
}

bool QzTable::detailsChanged() const
{
    return m_q->detailsChanged;
}

void QzTable::noteDetailsChanged()
{
    if (!isEditing())
        return;
    markModified(); // else leaving the row would drop it with its details
    if (database().inTransaction() && m_q->holdsRows())
        m_q->noteTyped();
    if (!std::exchange(m_q->detailsChanged, true))
        notify(DataEvent::StateChanged); // the window can't offer a cancel any more
}

bool QzTable::mayCancel() const
{
    return state() != DatasetState::Edit || !detailsChanged() || !KeptDetails || !keepsEdit(*this)
        || KeptDetails().isEmpty() || isClosedMeanwhile(*this, m_q->closedBefore);
}

int QzTable::ownerId() const
{
    return m_q->ownerId;
}

void QzTable::setInOwner(const QString &field, const QVariant &value)
{
    const QString column = (*m_q->owner)[field].name();
    database().execLater("UPDATE " + m_q->owner->sqlName() + " SET " + quotedName(column) + R"(=?1 WHERE "@I"=?2)",
                         {value, m_q->ownerId});
    m_q->forOwner.push_back({m_q->ownerId, field, value});
}

void QzTable::writeTogether(const std::function<void()> &write)
{
    const QList<int> owners = m_q->ownersOfRow(); // a deleted row can't be asked
    m_q->forOwner.clear();
    m_q->writeAndCount([&] {
        write();
        m_q->tellOwners(owners);
    });
    m_q->showInOwner(owners);
}

QList<int> QzTable::Private::ownersOfRow() const
{
    if (!owner)
        return {0};
    const Field &field = t[ownerField];
    QList<int> ids{field.asInteger()};
    if (const int before = field.oldValue().toInt(); t.state() == DatasetState::Edit && before != ids.first())
        ids << before;
    return ids;
}

void QzTable::Private::tellOwners(const QList<int> &ids)
{
    if (goesWithOwner)
        return;
    for (const int id : ids) {
        ownerId = id;
        if (owner) {
            keepTotals();
            if (owner->isEditing() && (*owner)["@I"].asInteger() == id)
                owner->m_q->noteTyped();
        }
        t.inside.changed();
    }
}

void QzTable::Private::keepTotals()
{
    for (const DetailTotal &total : totals)
        t.setInOwner(total.field,
                     t.database().value("SELECT coalesce(sum(" + quotedName(total.of) + "),0) FROM " + t.sqlName()
                                            + " WHERE " + quotedName(ownerField) + "=?1",
                                        {ownerId}));
}

void QzTable::Private::showInOwner(const QList<int> &ids)
{
    if (!owner || goesWithOwner || !owner->isEditing() || !ids.contains((*owner)["@I"].asInteger()))
        return;
    owner->noteDetailsChanged();
    for (const ForOwner &next : std::exchange(forOwner, {}))
        if (next.id == (*owner)["@I"].asInteger())
            showErrors([&] { (*owner)[next.field].setValue(next.value); }); // the detail is stored, whatever it says
}

void QzTable::Private::noteNewDetail()
{
    if (!owner || owner->isEditing())
        return;
    auto &shown = owner->m_q->newDetails;
    if (!shown)
        shown = std::make_unique<NewDetails>(t.database(), owner->databaseName(), owner->tableName());
    shown->begin(t[ownerField].asInteger());
}

void QzTable::Private::refuseNewDetails()
{
    if (details.empty())
        return;
    if (!newDetails)
        newDetails = std::make_unique<NewDetails>(t.database(), t.databaseName(), t.tableName());
    newDetails->refuseOthers(t["@I"].asInteger());
}

/// Deletes them whatever their tables show now. Their own rules hold, without a question.
void QzTable::Private::deleteDetails(const QList<int> &ids)
{
    for (QzTable *detail : details) {
        const ControlsDisabled quiet(*detail);
        const SilentMeanwhile silent(*detail);
        detail->cancel();
        if (detail->m_q->release) {
            std::ranges::for_each(ids, detail->m_q->release);
        } else if (!detail->inside.beforeDelete && t.databaseName() == t.database().folderOf(detail->tableName())) {
            detail->m_q->deleteTogether(ids);
        } else {
            for (const int id : ids)
                detail->m_q->deleteOneByOne(id);
        }
    }
}

void QzTable::Private::deleteOneByOne(int id)
{
    const bool wasOpen = t.active();
    t.PushFilter("");
    t.setSqlLayer("owner", quotedName(ownerField) + "=?", {id});
    goesWithOwner = true;
    const auto restore = qScopeGuard([&] {
        goesWithOwner = false;
        showErrors([&] {
            if (!wasOpen)
                t.close();
            t.setSqlLayer("owner", {});
            t.PopFilter();
        });
    });
    t.open();
    for (t.last(); !t.isEmpty();)
        t.remove();
}

/// Where no rule hears of each row. What came last goes first.
void QzTable::Private::deleteTogether(const QList<int> &owners)
{
    const auto [condition, values] = keyCondition(quotedName(ownerField), owners);
    const QList<int> rows =
        listOf<int>("SELECT \"@I\" FROM " + t.sqlName() + " WHERE " + condition + " ORDER BY \"@I\" DESC", values);
    if (rows.isEmpty())
        return;
    refuseTypedRows(t.database(), t.database().folderOf(t.tableName()), t.tableName(), rows);
    deleteDetails(rows);
    deleteCountedRows(t.tableName(), condition, values);
    if (t.active())
        t.refresh();
}

void QzTable::Private::askAboutDetails() const
{
    for (const QzTable *detail : details)
        if (!detail->m_q->release && detail->active() && !detail->isEmpty())
            detail->m_q->guardPayments();
}

bool QzTable::Private::holdsRows() const
{
    return std::ranges::any_of(details, [](const QzTable *detail) { return bool(detail->m_q->release); });
}
