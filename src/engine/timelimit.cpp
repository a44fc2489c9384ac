#include "engine/timelimit.h"

#include "engine/database_p.h"

TimeLimit::TimeLimit(Database &database, std::chrono::milliseconds time) : m_database(database), m_end(time)
{
    database.d().connection.setInterruption([this] { return m_struck = m_end.hasExpired(); });
    database.d().store->limitTime(std::max(time, std::chrono::milliseconds(1)));
}

TimeLimit::~TimeLimit()
{
    m_database.d().connection.setInterruption({});
    try {
        m_database.d().store->limitTime(std::chrono::milliseconds(0));
    } catch (const Error &) { // the line broke, and the next one has none
    }
}

bool TimeLimit::struck() const
{
    return m_struck || (m_database.d().store->isServer() && m_end.hasExpired());
}
