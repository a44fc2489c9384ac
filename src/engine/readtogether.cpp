#include "engine/readtogether.h"

#include "engine/database_p.h"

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
}

void ReadTogether::end()
{
    if (std::exchange(m_database.d().readingTogether, false)) // else a write has ended it
        m_database.d().store->readTogether(false);
}
