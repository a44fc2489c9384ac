#pragma once

/// A user's first password on a server: the old ones can't be taken there.
struct FirstPassword {
    QString user;
    QString password;
};

/// Copies the open database to a server that has none yet: all tables, compared row by row afterwards, the small files
/// beside them, and a login for each user. The present one stays as it is, and open. ADMIN has logged on to the server
/// (`logOnToServer`) and keeps his password there. Nobody else may be at work. A failure leaves nothing on the server.
QList<FirstPassword> copyDatabaseToServer(const QString &root);
