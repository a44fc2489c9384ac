#include "engine/readtogether.h"

#include "engine/database_p.h"

static constexpr int othersWaitAtMost = 20; // milliseconds

ReadTogether::ReadTogether(Database &database)
    : m_database(database), m_own(!database.inTransaction() && !database.d().readingTogether)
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
    m_database.d().store->readTogether(true);
    m_database.d().readingTogether = true;
    m_since.start();
}

void ReadTogether::end()
{
    if (std::exchange(m_database.d().readingTogether, false)) // else a write has ended it
        m_database.d().store->readTogether(false);
}

void ReadTogether::letOthersWrite()
{
    if (!m_own || m_database.inTransaction() || !m_since.hasExpired(othersWaitAtMost))
        return;
    end();
    begin();
}
