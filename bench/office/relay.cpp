/*
 * Stands between the stations and the server's socket and passes the bytes on, those to the server
 * after a delay, the answers at once. A process of its own does it in a single loop, which sleeps
 * until a socket has something or the next message is due. Each connection is a Pair of two
 * sockets with a queue of what is still under way. The constructor returns when the relay listens;
 * from then on a path from through() leads to it.
 */
#include "relay.h"

#include <chrono>
#include <cstring>
#include <deque>
#include <list>
#include <optional>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

using Clock = std::chrono::steady_clock;

// PostgreSQL's clients look for a socket of this name in the folder they are given, so another
// folder with the same port is enough to lead them here.
int socketAt(const QString &folder, int port, bool listens)
{
    sockaddr_un place{AF_UNIX, {}};
    std::strcpy(place.sun_path, (folder + "/.s.PGSQL." + QString::number(port)).toUtf8().constData());
    const int line = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const auto *address = reinterpret_cast<const sockaddr *>(&place);
    if (listens ? ::bind(line, address, sizeof place) != 0 || ::listen(line, 64) != 0
                : ::connect(line, address, sizeof place) != 0)
        throw std::runtime_error("The relay can't reach " + std::string(place.sun_path));
    return line;
}

void writeAll(int line, const std::string &bytes)
{
    // A write may take only a part of the bytes; the rest follows in the next round.
    for (size_t done = 0; done < bytes.size();) {
        const ssize_t now = ::write(line, bytes.data() + done, bytes.size() - done);
        if (now <= 0)
            return; // the other side is gone, which the next reading tells
        done += size_t(now);
    }
}

struct Pair {
    int station, server;
    struct Message {
        Clock::time_point due;
        std::string bytes;
    };
    std::deque<Message> underWay;
};

/// False when it ended.
bool readFrom(int line, std::string &bytes)
{
    // Room for 262,144 bytes. What is longer comes in several readings, and each becomes a message
    // with its own due time.
    bytes.resize(1 << 18);
    const ssize_t count = ::read(line, bytes.data(), bytes.size());
    bytes.resize(size_t(std::max<ssize_t>(count, 0)));
    return count > 0;
}

// The timer slack of 1 ns matters because the system's usual slack would lengthen so short a delay
// noticeably.
void relay(const TestServer &server, const QString &folder, Clock::duration delay, const OtherProcess::Line &office)
{
    ::prctl(PR_SET_TIMERSLACK, 1);
    const int door = socketAt(folder, server.port, true);
    // Only now can a station connect, and the constructor of Relay waits for this.
    office.tell();
    std::list<Pair> pairs;
    for (std::string bytes;;) {
        // Built anew in each round: the door first, then two lines for each pair in the order of
        // the list. The walk below relies on that order.
        std::vector<pollfd> lines{{door, POLLIN, 0}};
        std::optional<Clock::time_point> next;
        for (const Pair &pair : pairs) {
            lines.push_back({pair.station, POLLIN, 0});
            lines.push_back({pair.server, POLLIN, 0});
            // The delay is the same for all messages, so the front of a queue is always its
            // earliest.
            if (!pair.underWay.empty())
                next = std::min(next.value_or(Clock::time_point::max()), pair.underWay.front().due);
        }
        timespec left{};
        // Nanoseconds have to stay below a second. A longer wait just wakes early and is reckoned
        // again; a message already due gives 0.
        if (next)
            left.tv_nsec = long(std::clamp<Clock::duration::rep>((*next - Clock::now()).count(), 0, 999'999'999));
        ::ppoll(lines.data(), lines.size(), next ? &left : nullptr, nullptr);
        auto line = lines.begin() + 1;
        // `line` moves on in each round, but `pair` only in the body, because erase() already
        // answers the next one.
        for (auto pair = pairs.begin(); pair != pairs.end(); line += 2) {
            bool isOpen = true;
            if (line[0].revents != 0 && (isOpen = readFrom(pair->station, bytes)))
                pair->underWay.push_back({Clock::now() + delay, bytes});
            // Answers aren't delayed, so a question with its answer costs the delay once.
            if (isOpen && line[1].revents != 0 && (isOpen = readFrom(pair->server, bytes)))
                writeAll(pair->station, bytes);
            // When one side has ended, what is still under way goes out at once, so the last
            // message of a station isn't lost with the connection.
            while (!pair->underWay.empty() && (!isOpen || pair->underWay.front().due <= Clock::now())) {
                writeAll(pair->server, pair->underWay.front().bytes);
                pair->underWay.pop_front();
            }
            if (isOpen) {
                ++pair;
                continue;
            }
            ::close(pair->station);
            ::close(pair->server);
            pair = pairs.erase(pair);
        }
        // Comes after the walk, because a pair added before it would have no lines in this round's
        // poll.
        if (lines[0].revents != 0)
            pairs.push_back({::accept(door, nullptr, nullptr), socketAt(server.folder, server.port, false), {}});
    }
}

} // namespace

Relay::Relay(const TestServer &server, double milliseconds)
    : m_server(server), m_process([&](const OtherProcess::Line &office) {
          relay(server, m_folder.path(),
                std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double, std::milli>(milliseconds)),
                office);
      })
{
    // m_folder is declared before m_process, so it exists when the process starts to use it.
    m_process.await();
}

QString Relay::through(const QString &root) const
{
    // Only the server's folder is exchanged; the rest of the path, and with it the database,
    // stays.
    return QString(root).replace(m_server.folder, m_folder.path());
}
