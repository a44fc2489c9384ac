#pragma once

#include <QString>

// Passwords of mail, proxies and services. They lie in a file of this computer's user that nobody else can read, never
// in a shared settings file. `name` says whose and what it is: "user 3 mail", "firm 5 bank".

QString readSecret(const QString &name); ///< "" when there is none
void writeSecret(const QString &name, const QString &secret); ///< "" forgets it
void forgetSecrets(const QString &owner); ///< all of "firm 5"
QString secretsFile();

// The users' own passwords are kept only as salted hashes. Their letters may be typed in any case.

QString hashPassword(const QString &password); ///< "" for the empty password
/// Whether the password belongs to the stored hash. An empty hash belongs to the empty password.
bool verifyPassword(const QString &password, const QString &hash);
