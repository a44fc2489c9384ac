#include "engine/readtogether.h"

#include "engine/database_p.h"

static constexpr int othersWaitAtMost = 20; // milliseconds

ReadTogether::ReadTogether(Database &database) : m_database(database), m_own(sqlite3_get_autocommit(database.handle()))
{
    if (m_own)
        begin();
}

ReadTogether::~ReadTogether()
{
    if (m_own)
        end();
}

void ReadTogether::begin()
{
    m_database.d().beginReading();
    m_since.start();
}

void ReadTogether::end()
{
    if (!m_database.inTransaction()) // a write has ended it
        sqlite3_exec(m_database.handle(), "COMMIT", nullptr, nullptr, nullptr);
}

void ReadTogether::letOthersWrite()
{
    if (!m_own || m_database.inTransaction() || !m_since.hasExpired(othersWaitAtMost))
        return;
    end();
    begin();
}
