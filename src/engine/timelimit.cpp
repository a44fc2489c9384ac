#include "engine/timelimit.h"

#include "engine/database.h"
#include <sqlite3.h>

TimeLimit::TimeLimit(Database &database, std::chrono::milliseconds time) : m_database(database), m_end(time)
{
    constexpr int stepsBetweenLooks = 20'000;
    const auto look = [](void *self) {
        auto &limit = *static_cast<TimeLimit *>(self);
        return int(limit.m_struck = limit.m_end.hasExpired());
    };
    sqlite3_progress_handler(database.handle(), stepsBetweenLooks, look, this);
}

TimeLimit::~TimeLimit()
{
    sqlite3_progress_handler(m_database.handle(), 0, nullptr, nullptr);
}
