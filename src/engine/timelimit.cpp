#include "engine/timelimit.h"

#include "engine/database_p.h"

TimeLimit::TimeLimit(Database &database, std::chrono::milliseconds time) : m_database(database), m_end(time)
{
    database.d().connection.setInterruption([this] { return m_struck = m_end.hasExpired(); });
}

TimeLimit::~TimeLimit()
{
    m_database.d().connection.setInterruption({});
}
