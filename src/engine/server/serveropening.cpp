#include "engine/server/serveropening.h"

#include <QDeadlineTimer>
#include <poll.h>
#include <thread>

ServerOpening::ServerOpening(Settings settings)
{
    std::packaged_task<Line()> work(
        [settings = std::move(settings), isGivenUp = m_isGivenUp] { return open(settings, *isGivenUp); });
    m_line = work.get_future();
    std::thread(std::move(work)).detach();
}

bool ServerOpening::isDone(int milliseconds) const
{
    return m_line.wait_for(std::chrono::milliseconds(milliseconds)) == std::future_status::ready;
}

PGconn *ServerOpening::take()
{
    return m_line.get().release();
}

/// As libpq does it alone, but a refusal comes with its code: its text is in the server's language.
ServerOpening::Line ServerOpening::open(const Settings &settings, const std::atomic<bool> &isGivenUp)
{
    constexpr int patience = 8'000; // milliseconds
    constexpr int turn = 100;
    std::vector<const char *> names;
    std::vector<const char *> values;
    for (const auto &[name, value] : settings) {
        if (value.isEmpty())
            continue;
        names.push_back(name);
        values.push_back(value.constData());
    }
    names.push_back(nullptr);
    values.push_back(nullptr);
    Line line(PQconnectStartParams(names.data(), values.data(), 0), PQfinish);
    PQsetErrorVerbosity(line.get(), PQERRORS_SQLSTATE);
    const QDeadlineTimer end(patience);
    PostgresPollingStatusType state = PGRES_POLLING_WRITING;
    while ((state == PGRES_POLLING_READING || state == PGRES_POLLING_WRITING) && !isGivenUp && !end.hasExpired()) {
        pollfd socket{PQsocket(line.get()), short(state == PGRES_POLLING_READING ? POLLIN : POLLOUT), 0};
        if (socket.fd < 0)
            break;
        if (::poll(&socket, 1, turn) != 0)
            state = PQconnectPoll(line.get());
    }
    PQsetErrorVerbosity(line.get(), PQERRORS_DEFAULT);
    return line;
}
