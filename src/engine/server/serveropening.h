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

    /// Of a server whose certificate has another fingerprint than `known`, if that one isn't empty, nothing is asked:
    /// it would learn what can be tried out against weak passwords.
    ServerOpening(Settings settings, const QByteArray &known);
    ~ServerOpening() { *m_isGivenUp = true; }
    ServerOpening(const ServerOpening &) = delete;
    ServerOpening &operator=(const ServerOpening &) = delete;

    bool isDone(int milliseconds = 0) const; ///< waits so long at most
    struct Opened {
        std::unique_ptr<PGconn, decltype(&PQfinish)> line; ///< also one that couldn't be opened, which tells why
        QByteArray fingerprint; ///< SHA-256 of the certificate; empty without encryption
    };
    Opened take(); ///< once, when it is done

private:
    static Opened open(const Settings &settings, const QByteArray &known, const std::atomic<bool> &isGivenUp);

    std::shared_ptr<std::atomic<bool>> m_isGivenUp = std::make_shared<std::atomic<bool>>(false);
    std::future<Opened> m_line;
};
