#pragma once

#include "base/errors.h"

// The tax administration's gateway for e-declarations, by SOAP over HTTPS. Other addresses than the ones below hold
// only where this computer's user has typed them (`computerIni`, section "eDeklaracja": "Bramka", and "BramkaTestowa"
// for the diagnostics mode, whose documents are not filed): declarations tell who earns what.

inline constexpr const char *liveGate = "https://bramka.e-deklaracje.mf.gov.pl/uslugi/dokumenty/";
inline constexpr const char *testGate = "https://test-bramka.edeklaracje.gov.pl/uslugi/dokumenty/";

/// What the gateway says of a document.
struct GatewayAnswer {
    int status = 0;
    QString description; ///< of the status, in the gateway's words
    QString refId; ///< of a document that it took
    QByteArray receipt;
};

/// What a status means for the document.
enum class Verdict {
    Accepted, ///< its receipt is there
    InProgress, ///< ask later
    Unknown, ///< it isn't there: the same document may be sent again
    Refused, ///< for good: it has to be written anew
};
Verdict verdictOf(int status);

/// The status in words, with what the user can do about it.
QString statusText(int status, const QString &description);

/// No answer came from the gateway.
struct GatewayError : Error {
    GatewayError(QString text, bool maybe) : Error(std::move(text)), mayHaveArrived(maybe) { }
    bool mayHaveArrived; ///< what was sent
};

/// Each waits for the answer, and can be broken in the progress dialog that the caller shows.
GatewayAnswer sendDocument(const QByteArray &document, bool withAuthorizationData);
GatewayAnswer requestUpo(const QString &refId);
