#include "mail/sending.h"

#include "base/clock.h"
#include <QUrl>
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstring>
#include <curl/curl.h>
#include <future>
#include <optional>
#include <sys/socket.h>
#include <utility>

/// One connection, worked on by a thread of its own, since it waits for most of its time. What stands below is set by
/// that thread and read by the window's.
struct MailConnection::Talk {
    CURL *handle = curl_easy_init();
    QByteArray message;
    // Only read when the thread has ended
    QByteArray answer; ///< the last one
    QByteArray refusal; ///< the last one that began with 4 or 5
    QByteArray recipient; ///< whom the server was told last, while nothing else is said
    QByteArray refused; ///< the recipient whom that refusal concerns
    std::optional<std::chrono::steady_clock::time_point> lastWait; ///< for the answer, after the user stopped it
    std::atomic<qsizetype> sent = 0;
    std::atomic<bool> connected = false;
    std::atomic<bool> stopped = false; ///< by the user

    Talk() = default;
    Talk(const Talk &) = delete;
    ~Talk()
    {
        // It says goodbye, and doesn't wait for an answer: a server that is gone would hold the window for minutes.
        curl_socket_t connection = CURL_SOCKET_BAD;
        if (curl_easy_getinfo(handle, CURLINFO_ACTIVESOCKET, &connection) == CURLE_OK && connection != CURL_SOCKET_BAD)
            shutdown(connection, SHUT_RD);
        curl_easy_cleanup(handle);
    }

    void begin(const QByteArray &next)
    {
        message = next;
        answer.clear();
        refusal.clear();
        refused.clear();
        lastWait.reset();
        sent = 0;
        stopped = false;
    }
    bool saidAll() const { return sent == message.size(); }
    /// "354": the server waits for the message.
    bool isAnswered() const { return saidAll() && !answer.startsWith("354"); }

    static size_t say(char *into, size_t size, size_t count, void *data)
    {
        auto &talk = *static_cast<Talk *>(data);
        if (talk.stopped)
            return CURL_READFUNC_ABORT;
        const qsizetype length = std::min(qsizetype(size * count), talk.message.size() - talk.sent);
        std::memcpy(into, talk.message.constData() + talk.sent, size_t(length));
        talk.sent += length;
        return size_t(length);
    }
    static size_t hear(char *line, size_t size, size_t count, void *data)
    {
        auto &talk = *static_cast<Talk *>(data);
        talk.answer = QByteArray(line, qsizetype(size * count)).trimmed();
        if (talk.answer.startsWith('4') || talk.answer.startsWith('5')) {
            talk.refusal = talk.answer;
            talk.refused = talk.recipient;
        }
        talk.connected = true;
        return size * count;
    }
    /// What is said besides the message. Answers don't tell which of several addresses they mean.
    static int follow(CURL *, curl_infotype kind, char *text, size_t size, void *data)
    {
        if (kind == CURLINFO_HEADER_OUT) {
            const QByteArray said = QByteArray(text, qsizetype(size)).trimmed();
            const bool names = said.startsWith("RCPT TO:<");
            static_cast<Talk *>(data)->recipient = names ? said.mid(9, said.indexOf('>') - 9) : QByteArray();
        }
        return 0;
    }
    static int goesOn(void *data, curl_off_t, curl_off_t, curl_off_t, curl_off_t)
    {
        auto &talk = *static_cast<Talk *>(data);
        if (!talk.stopped)
            return 0;
        // A server that has it all is about to answer: then it is known whether it was in time.
        const auto now = std::chrono::steady_clock::now();
        if (!talk.lastWait)
            talk.lastWait = now + std::chrono::seconds(3);
        return talk.saidAll() && now < *talk.lastWait ? 0 : 1;
    }
};

namespace {

constexpr auto breath = std::chrono::milliseconds(50);
constexpr long patience = 300; // seconds without any progress: servers look long at what they were sent

/// `refusal` is what the server said, if it did, and `refused` of whom.
QString reasonOf(CURLcode code, const MailServer &server, const QByteArray &refusal, const QByteArray &refused)
{
    switch (code) {
    case CURLE_COULDNT_RESOLVE_HOST:
        return "nie znaleziono serwera " + server.host;
    case CURLE_COULDNT_CONNECT:
        return QString("serwer %1 nie przyjmuje połączeń na porcie %2").arg(server.host).arg(server.port);
    case CURLE_OPERATION_TIMEDOUT:
        return "serwer " + server.host + " nie odpowiada";
    case CURLE_PEER_FAILED_VERIFICATION:
        return "certyfikat serwera " + server.host + " nie jest ważny lub należy do kogoś innego";
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_USE_SSL_FAILED:
        return "serwer " + server.host + " nie zapewnia szyfrowanego połączenia";
    case CURLE_LOGIN_DENIED:
        return "serwer nie przyjął nazwy konta lub hasła";
    default:
        return refusal.isEmpty() ? "połączenie z serwerem zostało przerwane"
            : refused.isEmpty()
            ? "odpowiedź serwera: " + QString::fromUtf8(refusal)
            : "serwer nie przyjął adresu " + QString::fromUtf8(refused) + ": " + QString::fromUtf8(refusal);
    }
}

using List = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;

List recipients(const MailMessage &message)
{
    List list(nullptr, curl_slist_free_all);
    for (const MailAddress &one : message.to + message.copies)
        list.reset(curl_slist_append(list.release(), one.address.toLatin1().constData()));
    return list;
}

} // namespace

static MailServer usable(MailServer server)
{
    if (server.host.isEmpty())
        throw Error("Proszę najpierw określić serwer poczty wychodzącej (w menu Ustawienia - Środowisko - Internet)");
    if (server.sender.address.isEmpty())
        throw Error("Proszę najpierw określić e-mail użytkownika (w menu Ustawienia - Środowisko - Internet)");
    if (server.logon && !server.encrypted)
        throw Error("Hasło można wysłać tylko szyfrowanym połączeniem.");
    if (server.logon && server.password.isEmpty())
        throw Error("Brak hasła do serwera " + server.host + " (w menu Ustawienia - Środowisko - Internet)");
    return server;
}

MailConnection::MailConnection(MailServer server)
    : m_server(usable(std::move(server))), m_talk(std::make_unique<Talk>())
{
    CURL *one = m_talk->handle;
    const auto set = [one](CURLoption option, auto value) { curl_easy_setopt(one, option, value); };
    const bool atOnce = m_server.encrypted && m_server.port == 465;
    QUrl url;
    url.setScheme(atOnce ? "smtps" : "smtp");
    url.setHost(m_server.host);
    url.setPort(m_server.port);
    if (!url.isValid() || url.host().isEmpty())
        throw Error("Nieprawidłowa nazwa serwera poczty: " + m_server.host);
    set(CURLOPT_URL, url.toEncoded().constData());
    set(CURLOPT_PROTOCOLS_STR, "smtp,smtps");
    set(CURLOPT_USE_SSL, long(m_server.encrypted ? CURLUSESSL_ALL : CURLUSESSL_NONE));
    set(CURLOPT_SSLVERSION, long(CURL_SSLVERSION_TLSv1_2));
    if (const QByteArray trusted = qgetenv("SSL_CERT_FILE"); !trusted.isEmpty()) // as other programs take it
        set(CURLOPT_CAINFO, trusted.constData());
    if (m_server.logon) {
        set(CURLOPT_USERNAME, m_server.user.toUtf8().constData());
        set(CURLOPT_PASSWORD, m_server.password.toUtf8().constData());
    }
    set(CURLOPT_PROXY, "");
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L); // who stops it doesn't wait for a name server that is silent
    set(CURLOPT_CONNECTTIMEOUT, 30L);
    set(CURLOPT_SERVER_RESPONSE_TIMEOUT, patience);
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, patience);
    set(CURLOPT_UPLOAD, 1L);
    set(CURLOPT_READFUNCTION, &Talk::say);
    set(CURLOPT_READDATA, m_talk.get());
    set(CURLOPT_HEADERFUNCTION, &Talk::hear);
    set(CURLOPT_HEADERDATA, m_talk.get());
    set(CURLOPT_XFERINFOFUNCTION, &Talk::goesOn);
    set(CURLOPT_XFERINFODATA, m_talk.get());
    set(CURLOPT_NOPROGRESS, 0L);
    set(CURLOPT_DEBUGFUNCTION, &Talk::follow);
    set(CURLOPT_DEBUGDATA, m_talk.get());
    set(CURLOPT_VERBOSE, 1L); // for that function
}

MailConnection::~MailConnection() = default;

void MailConnection::send(const MailMessage &message, const Listener &listener)
{
    Talk &talk = *m_talk;
    talk.begin(mailBytes(message, Clock::now()));
    const List to = recipients(message);
    curl_easy_setopt(talk.handle, CURLOPT_MAIL_FROM, message.from.address.toLatin1().constData());
    curl_easy_setopt(talk.handle, CURLOPT_MAIL_RCPT, to.get());
    curl_easy_setopt(talk.handle, CURLOPT_INFILESIZE_LARGE, curl_off_t(talk.message.size()));

    std::future<CURLcode> result = std::async(std::launch::async, [&talk] { return curl_easy_perform(talk.handle); });
    const struct Stop { // an error of the listener doesn't wait for the server
        Talk &talk;
        ~Stop() { talk.stopped = true; }
    } atEnd{talk};
    while (result.wait_for(breath) != std::future_status::ready)
        if (!listener(talk.sent > 0        ? State::Sending
                          : talk.connected ? State::Connected
                                           : State::Connecting,
                      talk.sent, talk.message.size()))
            talk.stopped = true;
    const CURLcode code = result.get();
    if (code == CURLE_OK)
        return;
    const bool uncertain = talk.saidAll() && !talk.isAnswered();
    if (talk.stopped && !uncertain)
        throw AbortError();
    MailError error(talk.stopped ? "przerwano, zanim serwer odpowiedział"
                                 : reasonOf(code, m_server, talk.refusal, talk.refused));
    error.uncertain = uncertain;
    error.ofServer = code == CURLE_LOGIN_DENIED || (talk.sent == 0 && talk.refusal.isEmpty());
    throw error;
}
