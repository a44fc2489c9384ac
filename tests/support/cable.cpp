/*
 * Puts a line between a client and a server that can be interrupted without closing it. One kind
 * runs a relay in another process, which copies bytes both ways and rests while a shared flag is
 * set; the other builds a network namespace with a pair of virtual interfaces and discards their
 * packets. The constructor prepares either kind completely, so that a client can connect as soon
 * as it returns, and the destructor takes it down.
 */
#include "support/cable.h"

#include <arpa/inet.h>
#include <array>
#include <cstdlib>
#include <fcntl.h>
#include <list>
#include <new>
#include <poll.h>
#include <sched.h>
#include <stdexcept>
#include <sys/mman.h>
#include <sys/socket.h>
#include <unistd.h>
#include <vector>

namespace {

sockaddr_in local(int port)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    // Port 0 lets the system choose a free one.
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

/// One line through the cable: what comes in at one end goes out at the other.
struct Through {
    std::array<int, 2> ends;

    bool pass(int from) const
    {
        char bytes[65536];
        const ssize_t count = ::read(ends[size_t(from)], bytes, sizeof bytes);
        // A send may take only part of the bytes, so the rest is offered again. At the end of the
        // stream (0) or after an error (-1) the loop does not run and the result is false.
        for (ssize_t sent = 0; sent < count;) {
            // Without MSG_NOSIGNAL, writing to a closed end would kill the whole relay with
            // SIGPIPE and not just end this line.
            const ssize_t more = ::send(ends[size_t(1 - from)], bytes + sent, size_t(count - sent), MSG_NOSIGNAL);
            if (more <= 0)
                return false;
            sent += more;
        }
        return count > 0;
    }
};

[[noreturn]] void relay(int listener, int serverPort, const std::atomic<bool> &isPulled)
{
    std::list<Through> lines;
    for (;;) {
        // Nothing is read, accepted or closed meanwhile. Bytes wait in the system's buffers and go
        // on afterwards.
        if (isPulled) {
            ::usleep(10'000);
            continue;
        }
        // The listener has place 0, then come two places for each line in the order of the list:
        // the first line has 1 and 2, the second 3 and 4. The wait ends after 10 ms at the latest,
        // so that a pulled cable is noticed on quiet lines, too.
        std::vector<pollfd> places{{listener, POLLIN, 0}};
        for (const Through &line : lines)
            for (int end : line.ends)
                places.push_back({end, POLLIN, 0});
        ::poll(places.data(), places.size(), 10);
        size_t place = 1;
        for (auto line = lines.begin(); line != lines.end();) {
            bool isOpen = true;
            for (int end = 0; end < 2; ++end)
                if (places[place++].revents != 0 && isOpen)
                    isOpen = line->pass(end);
            if (!isOpen)
                for (int end : line->ends)
                    ::close(end);
            line = isOpen ? std::next(line) : lines.erase(line);
        }
        if (places[0].revents == 0)
            continue;
        // New lines join only after the walk above, since they have no places in this round.
        const int client = ::accept(listener, nullptr, nullptr);
        const int server = ::socket(AF_INET, SOCK_STREAM, 0);
        const sockaddr_in address = local(serverPort);
        // When the server refuses, the client's connection is accepted and closed at once.
        if (::connect(server, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0) {
            lines.push_back({{client, server}});
        } else {
            ::close(client);
            ::close(server);
        }
    }
}

} // namespace

/// "%1" stands for the network.
static void run(const char *commands, const QString &network)
{
    const QByteArray text = QString::fromUtf8(commands).replace(QLatin1String("%1"), network).toUtf8();
    // For commands joined by semicolons the shell reports the status of the last one.
    if (std::system(text.constData()) != 0)
        throw std::runtime_error("refused: " + text.toStdString());
}

void Cable::enter() const
{
    if (m_network.isEmpty())
        return;
    const int place = ::open(("/run/netns/" + m_network.toStdString()).c_str(), O_RDONLY | O_CLOEXEC);
    // This moves only the calling thread; threads started later inherit the network. A namespace
    // that could not be opened (-1) fails here as well.
    if (::setns(place, CLONE_NEWNET) != 0)
        throw std::runtime_error("no network");
    ::close(place);
}

void Cable::setPulled(bool pulled)
{
    if (m_network.isEmpty())
        *m_isPulled = pulled;
    else
        // Unlike a queue without room it takes what is sent: else the server would try harder, and never give up.
        run(pulled ? "tc qdisc replace dev %1 root blackhole; ip netns exec %1 tc qdisc replace dev eth0 root blackhole"
                   : "tc qdisc del dev %1 root; ip netns exec %1 tc qdisc del dev eth0 root",
            m_network);
}

Cable::Cable(int serverPort, Kind kind)
    : m_listener(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)),
      m_isPulled(new (::mmap(nullptr, sizeof(std::atomic<bool>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1,
                             0)) std::atomic<bool>(false))
{
    if (kind == Real) {
        static int made = 0;
        do // others may try something, too
            m_network = QStringLiteral("lidvar%1").arg(++made);
        while (::access(("/run/netns/" + m_network.toStdString()).c_str(), F_OK) == 0);
        m_host = QStringLiteral("10.203.%1.1").arg(made);
        m_port = serverPort;
        run("ip netns add %1; ip link add %1 type veth peer name eth0 netns %1; ip link "
            "set %1 up;"
            " ip -n %1 link set eth0 up; n=%1; n=${n#lidvar}; ip addr add 10.203.$n.1/24 dev %1;"
            " ip -n %1 addr add 10.203.$n.2/24 dev eth0",
            m_network);
        return;
    }
    sockaddr_in address = local(0);
    socklen_t size = sizeof address;
    ::bind(m_listener, reinterpret_cast<const sockaddr *>(&address), size);
    ::listen(m_listener, 20);
    ::getsockname(m_listener, reinterpret_cast<sockaddr *>(&address), &size);
    // The port that the system chose, read back from the socket.
    m_port = ntohs(address.sin_port);
    m_relay = std::make_unique<OtherProcess>(
        [=, this](const OtherProcess::Line &) { relay(m_listener, serverPort, *m_isPulled); });
}

Cable::~Cable()
{
    // The interface usually disappears together with its namespace, so failing to delete it does
    // not count.
    if (!m_network.isEmpty())
        run("ip netns del %1; ip link del %1 2>/dev/null || true", m_network);
    m_relay.reset();
    ::close(m_listener);
    ::munmap(m_isPulled, sizeof *m_isPulled);
}
