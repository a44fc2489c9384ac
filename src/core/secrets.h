#pragma once

#include <QString>

// Passwords of mail, proxies and services. They lie in a file of this computer's user that nobody else can read, never
// in a shared settings file. `name` says whose and what it is: "user 3 mail", "firm 5 bank".

/// "" when there is none. A password is bound to the `server` it was typed for, "host:port": shared settings name the
/// server, and whoever changes them must not be sent it.
QString readSecret(const QString &name, const QString &server = {});
void writeSecret(const QString &name, const QString &secret, const QString &server = {}); ///< "" forgets it
void forgetSecrets(const QString &owner); ///< all of "firm 5"
QString secretsFile();

// The users' own passwords are kept only as salted hashes. Their letters may be typed in any case.

QString hashPassword(const QString &password); ///< "" for the empty password
/// Whether the password belongs to the stored hash. An empty hash belongs to the empty password.
bool verifyPassword(const QString &password, const QString &hash);
