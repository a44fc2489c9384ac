#pragma once

#include "support/process.h"
#include "support/server.h"
#include <QTemporaryDir>

/// The network between an office's computers and its server: every message to it takes so long. The server on this
/// computer is reached through a socket of the relay's own.
class Relay {
public:
    Relay(const TestServer &server, double milliseconds);

    QString through(const QString &root) const; ///< the same database, by that way

private:
    const TestServer m_server;
    const QTemporaryDir m_folder;
    const OtherProcess m_process;
};
