#include "engine/newdetails.h"

#include "engine/database_p.h"

NewDetails::NewDetails(Database &database, const QString &folder, const QString &table)
    : m_database(database), m_table(folder + u'/' + table), m_place(Locks::table(table + u'+')),
      m_locks(database.d().store->locks(folder))
{
}

void NewDetails::begin(int row)
{
    end();
    m_typed = Locks::row(m_place, row);
    m_locks->lock(m_typed, Locks::Shared);
}

void NewDetails::end()
{
    if (const qint64 typed = std::exchange(m_typed, 0))
        m_locks->unlock(typed);
}

void NewDetails::refuseOthers(int row)
{
    if (const int holder = m_locks->holder(Locks::row(m_place, row)))
        throwLocked(m_database, ErrorKind::RecordLocked, QStringLiteral("Record locked by another user."), m_table,
                    holder);
}
