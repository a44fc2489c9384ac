#pragma once

#include <QElapsedTimer>

class Database;

/// While it lives, what is read belongs together, and costs the locks of one reading: for everything that reads many
/// values at once, as painting, printing and sums do. Others' commits wait meanwhile; a write of our own ends it.
class ReadTogether {
public:
    explicit ReadTogether(Database &database);
    ~ReadTogether();
    ReadTogether(const ReadTogether &) = delete;
    ReadTogether &operator=(const ReadTogether &) = delete;

    /// For long loops, once a row: lets others write when they may have waited long enough. What is read then can be
    /// newer than what was read before.
    void letOthersWrite();

private:
    void begin();
    void end();

    Database &m_database;
    bool m_own;
    QElapsedTimer m_since;
};
