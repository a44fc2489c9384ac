#pragma once

#include <QDateTime>
#include <memory>

struct x509_st;

/// Whose certificate it is and how long it is valid, for users to read.
struct Certificate {
    explicit Certificate(const QByteArray &der); ///< throws when it is none

    QByteArray der;
    QString subject; ///< "Jan Kowalski (PNOPL-80010111111)"
    QString issuer;
    QDateTime validFrom;
    QDateTime validTo;
    bool ofIssuer = false; ///< it signs certificates, not documents
};

/// For code that needs more of it than that.
std::unique_ptr<x509_st, void (*)(x509_st *)> x509From(const QByteArray &der);
QByteArray derOf(x509_st *certificate);
