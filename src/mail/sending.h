#pragma once

#include "base/errors.h"
#include "mail/message.h"
#include "mail/server.h"
#include <functional>
#include <memory>

/// A message that no server took.
struct MailError : Error {
    explicit MailError(QString text) : Error(std::move(text)) { }
    bool uncertain = false; ///< the server had all of it, but its answer didn't come
    bool ofServer = false; ///< no other message would go either: no connection, a wrong password
};

/// Hands messages to a server, one after the other over the same connection. With an encrypted one nothing is said
/// before the server has proved by its certificate that it is this host.
class MailConnection {
public:
    enum class State { Connecting, Connected, Sending };
    /// Hears how it goes on, twenty times a second, and stops it with false. Windows may live meanwhile.
    using Listener = std::function<bool(State state, qint64 sent, qint64 size)>;

    /// Throws for settings that can't be used: no host, no sender, a password over an open connection.
    explicit MailConnection(MailServer server);
    ~MailConnection();

    /// Returns when the server has said that it takes the message, and throws a `MailError` otherwise; an `AbortError`
    /// when `listener` stopped it in time. Nobody got it then, or all of them.
    void send(const MailMessage &message, const Listener &listener);
    const MailServer &server() const { return m_server; }

private:
    struct Talk;
    const MailServer m_server;
    std::unique_ptr<Talk> m_talk;
};
