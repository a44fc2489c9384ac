#include "beside_bare.h"
#include "engine/database_p.h"

#include "../limits.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>

BareStatement::BareStatement(Database &database, const QByteArray &sql)
{
    if (sqlite3_prepare_v2(database.d().connection.handle(), sql.constData(), -1, &m_statement, nullptr) != SQLITE_OK) {
        std::fprintf(stderr, "%s: %s\n", sqlite3_errmsg(database.d().connection.handle()), sql.constData());
        std::exit(1);
    }
}

BareStatement::~BareStatement()
{
    sqlite3_finalize(m_statement);
}

BareStatement &BareStatement::bind(int place, qint64 value)
{
    sqlite3_bind_int64(m_statement, place, value);
    return *this;
}

BareStatement &BareStatement::bind(int place, double value)
{
    sqlite3_bind_double(m_statement, place, value);
    return *this;
}

BareStatement &BareStatement::bind(int place, const char *text)
{
    sqlite3_bind_text(m_statement, place, text, -1, SQLITE_TRANSIENT);
    return *this;
}

bool BareStatement::step()
{
    const int result = sqlite3_step(m_statement);
    if (result == SQLITE_ROW)
        return true;
    sqlite3_reset(m_statement);
    if (result != SQLITE_DONE) {
        std::fprintf(stderr, "%s\n", sqlite3_errmsg(sqlite3_db_handle(m_statement)));
        std::exit(1);
    }
    return false;
}

void BareStatement::run()
{
    while (step()) { }
}

static double secondsOf(const std::function<void()> &job)
{
    const auto begin = std::chrono::steady_clock::now();
    job();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}

static double median(std::vector<double> times)
{
    const auto middle = times.begin() + ptrdiff_t(times.size() / 2);
    std::nth_element(times.begin(), middle, times.end());
    return *middle;
}

void besideBare(benchmark::State &state, double atMost, const std::function<void()> &ours,
                const std::function<void()> &bare, const std::function<void()> &before)
{
    std::vector<double> oursTook;
    std::vector<double> bareTook;
    for (auto _ : state) {
        if (before)
            before();
        bareTook.push_back(secondsOf(bare));
        if (before)
            before();
        oursTook.push_back(secondsOf(ours));
        state.SetIterationTime(oursTook.back());
    }
    Limits::atMost(state, "x_bare", median(oursTook) / median(bareTook), atMost);
}
