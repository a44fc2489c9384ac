#pragma once

#include <QString>

/// A private PostgreSQL server, shared by all tests that run together; a test by hand starts one of its own.
struct TestServer {
    QString folder; ///< of its socket, where "lidvar" needs no password
    int port = 0; ///< on 127.0.0.1, with passwords

    static const TestServer &instance();
    /// A new database on it, as the root that `Database` takes: empty, or with firm 1.
    QString newDatabase() const;
    QString newBooks() const;
    void drop(const QString &root) const;
};

/// Whether LIDVAR_ON_SERVER asks the tests to keep their databases there.
bool areTestsOnServer();
