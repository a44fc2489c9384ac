#pragma once

#include <QString>

/// A private PostgreSQL server, shared by all tests that run together; a test by hand starts one of its own.
struct TestServer {
    QString folder; ///< of its socket, where "lidvar" needs no password
    int port = 0; ///< on 127.0.0.1, with passwords

    static const TestServer &instance();
    /// A new empty database on it, as the root that `Database` takes.
    QString newDatabase() const;
};
