#pragma once

#include <QString>

/// A private PostgreSQL server, shared by all tests that run together; a test by hand starts one of its own.
struct TestServer {
    QString folder; ///< of its socket, where "lidvar" needs no password
    int port = 0; ///< on 127.0.0.1, with passwords

    static const TestServer &instance();
    static TestServer own(); ///< another one, which nobody else minds being restarted
    void listenEverywhere() const; ///< not only to this computer, still by encrypted lines with a password
    void restart(const QString &how) const; ///< "fast", or "immediate" as after a crash
    /// A new database on it, as the root that `Database` takes: empty, or with firm 1.
    QString newDatabase() const;
    QString newBooks() const;
    /// The same prepared as an office's (src/office/setup.sql), where ADMIN has made a database with firm 1. Users are
    /// logins of their own: by its socket without passwords.
    enum Contents { Empty, WithFirm };
    QString newOffice(const QString &passwordOfAdmin, Contents contents = WithFirm) const;
    void drop(const QString &root) const;
};

/// From now on this user opens databases, "ANNA"; "" for the server's own.
void workOnServerAs(const QString &root, const QString &user, const QString &password = {});

/// Whether LIDVAR_ON_SERVER asks the tests to keep their databases there.
bool areTestsOnServer();
