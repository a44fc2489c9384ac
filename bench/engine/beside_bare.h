#pragma once

#include "engine/database.h"
#include <benchmark/benchmark.h>
#include <functional>
#include <sqlite3.h>

/// A statement on the same connection, without anything of ours around it.
class BareStatement {
public:
    BareStatement(Database &database, const QByteArray &sql);
    ~BareStatement();
    BareStatement(const BareStatement &) = delete;
    BareStatement &operator=(const BareStatement &) = delete;

    BareStatement &bind(int place, qint64 value);
    BareStatement &bind(int place, double value);
    BareStatement &bind(int place, const char *text);
    bool step(); ///< false after the last row; the statement can be run again then
    void run();
    sqlite3_stmt *handle() const { return m_statement; }

private:
    sqlite3_stmt *m_statement = nullptr;
};

/// Times our way of doing a job and bare SQLite's in turn, so that whatever else the machine does hits both alike.
/// "x_bare" is how many times as long ours takes; above `atMost` the benchmark fails. `before` runs before each,
/// untimed.
void besideBare(benchmark::State &state, double atMost, const std::function<void()> &ours,
                const std::function<void()> &bare, const std::function<void()> &before = {});
