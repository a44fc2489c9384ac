#pragma once

#include <QDateTime>
#include <functional>

/// Puts an e-declaration into a signature of the kind that the gateway takes: XAdES, enveloping, RSA with SHA-256.
/// `sign` signs bytes with the key of the certificate, which is given as DER. Nothing may change a byte of the result.
QByteArray signedDocument(const QByteArray &document, const QByteArray &certificate,
                          const std::function<QByteArray(const QByteArray &data)> &sign);

/// What a signature proves. Whose certificate it is, the caller has to judge.
struct CheckedSignature {
    QByteArray certificate; ///< whose key signed, as DER
    QString signer; ///< the common name in the certificate
    QDateTime signedAt; ///< as the signer states; null when he doesn't
    QByteArray content; ///< the XML that was signed
    QByteArray digest; ///< … in Base64, as the signer wrote it
};

/// Checks a signed XML document. Throws when it was changed after signing, or is none.
CheckedSignature checkSignature(const QByteArray &document);
