#pragma once

#include <QDeadlineTimer>

class Database;

/// While it lives, a statement that still runs when the time is up ends with an error. For SQL that users write: as
/// long as one computer reads, no other can write.
class TimeLimit {
public:
    TimeLimit(Database &database, std::chrono::milliseconds time);
    ~TimeLimit();
    TimeLimit(const TimeLimit &) = delete;
    TimeLimit &operator=(const TimeLimit &) = delete;

    bool struck() const; ///< it ended a statement

private:
    Database &m_database;
    QDeadlineTimer m_end;
    bool m_struck = false;
};
