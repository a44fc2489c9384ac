#include "engine/server/serveropening.h"

#include <QDeadlineTimer>
#include <array>
#include <openssl/ssl.h>
#include <poll.h>
#include <thread>

ServerOpening::ServerOpening(Settings settings, const QByteArray &known)
{
    std::packaged_task<Opened()> work(
        [=, settings = std::move(settings), isGivenUp = m_isGivenUp] { return open(settings, known, *isGivenUp); });
    m_line = work.get_future();
    std::thread(std::move(work)).detach();
}

bool ServerOpening::isDone(int milliseconds) const
{
    return m_line.wait_for(std::chrono::milliseconds(milliseconds)) == std::future_status::ready;
}

ServerOpening::Opened ServerOpening::take()
{
    return m_line.get();
}

/// Empty as long as the line isn't encrypted.
static QByteArray fingerprintOf(PGconn *line)
{
    auto *encryption = static_cast<SSL *>(PQsslStruct(line, "OpenSSL"));
    const std::unique_ptr<X509, decltype(&X509_free)> certificate(
        encryption ? SSL_get1_peer_certificate(encryption) : nullptr, X509_free);
    std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
    unsigned int size = 0;
    if (certificate)
        X509_digest(certificate.get(), EVP_sha256(), digest.data(), &size);
    return QByteArray(reinterpret_cast<const char *>(digest.data()), int(size)).toHex();
}

/// As libpq does it alone, but a refusal comes with its code: its text is in the server's language.
ServerOpening::Opened ServerOpening::open(const Settings &settings, const QByteArray &known,
                                          const std::atomic<bool> &isGivenUp)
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
    Opened opened{{PQconnectStartParams(names.data(), values.data(), 0), PQfinish}, {}};
    const auto &line = opened.line;
    PQsetErrorVerbosity(line.get(), PQERRORS_SQLSTATE);
    const QDeadlineTimer end(patience);
    PostgresPollingStatusType state = PGRES_POLLING_WRITING;
    while ((state == PGRES_POLLING_READING || state == PGRES_POLLING_WRITING) && !isGivenUp && !end.hasExpired()) {
        pollfd socket{PQsocket(line.get()), short(state == PGRES_POLLING_READING ? POLLIN : POLLOUT), 0};
        if (socket.fd < 0)
            break;
        if (::poll(&socket, 1, turn) != 0)
            state = PQconnectPoll(line.get());
        if (opened.fingerprint.isEmpty() && PQstatus(line.get()) == CONNECTION_MADE) { // nothing is said yet
            opened.fingerprint = fingerprintOf(line.get());
            if (!known.isEmpty() && !opened.fingerprint.isEmpty() && opened.fingerprint != known)
                return opened;
        }
    }
    PQsetErrorVerbosity(line.get(), PQERRORS_DEFAULT);
    return opened;
}
