#pragma once

#include "support/process.h"
#include <QString>
#include <atomic>
#include <memory>

/// A cable to a server on this computer. Who pulls it tells nobody: nothing comes through any more, and what was on its
/// way arrives when it is plugged in again.
///
/// Usually a program in between stops reading, and both sides take the line for sound. With `Real` the station has a
/// network of its own, where packets are lost; only root can make one, and the server has to listen on all addresses.
class Cable {
public:
    enum Kind { Relay, Real };
    explicit Cable(int serverPort, Kind kind = Relay);
    ~Cable();
    Cable(const Cable &) = delete;
    Cable &operator=(const Cable &) = delete;

    const QString &host() const { return m_host; }
    int port() const { return m_port; } ///< in place of the server's
    void enter() const; ///< called by the station's process: its lines go this way from now on
    void pull() { setPulled(true); }
    void plugIn() { setPulled(false); }

private:
    void setPulled(bool pulled);

    QString m_network; ///< "lidvar3"
    QString m_host = QStringLiteral("127.0.0.1");
    int m_port = 0;
    int m_listener = -1;
    std::atomic<bool> *m_isPulled; ///< in memory that both processes see
    std::unique_ptr<OtherProcess> m_relay;
};
