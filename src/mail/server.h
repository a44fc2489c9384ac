#pragma once

#include "mail/address.h"

/// A server that takes mail, and in whose name it is sent.
struct MailServer {
    QString host;
    int port = 25;
    bool encrypted = true; ///< TLS from the first byte on port 465, else before anything is said
    bool logon = false;
    QString user, password;
    MailAddress sender;
    bool relay = false; ///< the installation's: nobody reads answers there
};

/// The server of the user's settings, or that of the installation, which "Serwer KORVAN" chooses. The installation's
/// is off while its host is empty.
MailServer chosenMailServer();
bool hasRelay();
/// Where the password of a server is kept, and to whom it belongs.
QString mailSecret();
inline const QString relaySecret = "relay mail";
