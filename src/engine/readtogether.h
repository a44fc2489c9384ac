#pragma once

class Database;

/// While it lives, what is read belongs together, and costs the locks of one reading: for everything that reads many
/// values at once, as painting, printing and sums do. Others write meanwhile, which isn't seen; a write of our own ends
/// it.
class ReadTogether {
public:
    explicit ReadTogether(Database &database);
    ~ReadTogether();
    ReadTogether(const ReadTogether &) = delete;
    ReadTogether &operator=(const ReadTogether &) = delete;

private:
    void begin();
    void end();

    Database &m_database;
    bool m_own;
};
