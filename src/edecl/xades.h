#pragma once

#include <QByteArray>
#include <functional>

/// Puts an e-declaration into a signature of the kind that the gateway takes: XAdES, enveloping, RSA with SHA-256.
/// `sign` signs bytes with the key of the certificate, which is given as DER. Nothing may change a byte of the result.
QByteArray signedDocument(const QByteArray &document, const QByteArray &certificate,
                          const std::function<QByteArray(const QByteArray &data)> &sign);

/// Answers the XML that was signed in a document, whoever signed it. Throws when it was changed since, or isn't signed.
QByteArray checkSignature(const QByteArray &document);
