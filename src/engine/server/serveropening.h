#pragma once

#include <QByteArray>
#include <atomic>
#include <future>
#include <libpq-fe.h>
#include <memory>
#include <vector>

/// A line to a server while it is being opened. Looking up the computer's name and waiting for its answer take as long
/// as the network likes: so a thread of its own does it, and goes on alone when this ends before.
class ServerOpening {
public:
    using Settings = std::vector<std::pair<const char *, QByteArray>>;

    explicit ServerOpening(Settings settings);
    ~ServerOpening() { *m_isGivenUp = true; }
    ServerOpening(const ServerOpening &) = delete;
    ServerOpening &operator=(const ServerOpening &) = delete;

    bool isDone(int milliseconds = 0) const; ///< waits so long at most
    PGconn *take(); ///< once, when it is done; also a line that couldn't be opened, which tells why

private:
    using Line = std::unique_ptr<PGconn, decltype(&PQfinish)>;
    static Line open(const Settings &settings, const std::atomic<bool> &isGivenUp);

    std::shared_ptr<std::atomic<bool>> m_isGivenUp = std::make_shared<std::atomic<bool>>(false);
    std::future<Line> m_line;
};
