#include "edecl/certificate.h"

#include "base/errors.h"
#include <openssl/x509v3.h>

static QString partOf(const X509_NAME *name, int kind)
{
    const int place = X509_NAME_get_index_by_NID(name, kind, -1);
    unsigned char *utf8 = nullptr;
    if (place < 0 || ASN1_STRING_to_UTF8(&utf8, X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, place))) < 0)
        return {};
    const QString text = QString::fromUtf8(reinterpret_cast<char *>(utf8));
    OPENSSL_free(utf8);
    return text;
}

/// A name, and what tells it from others of that name.
static QString shown(const X509_NAME *name)
{
    const QString company = partOf(name, NID_organizationName);
    const QString person = partOf(name, NID_commonName);
    const QString number = partOf(name, NID_serialNumber);
    const QString more = number.isEmpty() ? company : number;
    return person.isEmpty() ? company : more.isEmpty() || more == person ? person : person + " (" + more + ')';
}

static QDateTime timeOf(const ASN1_TIME *time)
{
    tm parts{};
    if (!ASN1_TIME_to_tm(time, &parts))
        return {};
    const QDate date(parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday);
    return QDateTime(date, {parts.tm_hour, parts.tm_min, parts.tm_sec}, Qt::UTC).toLocalTime();
}

Certificate::Certificate(const QByteArray &bytes) : der(bytes)
{
    const auto x509 = x509From(der);
    subject = shown(X509_get_subject_name(x509.get()));
    issuer = shown(X509_get_issuer_name(x509.get()));
    validFrom = timeOf(X509_get0_notBefore(x509.get()));
    validTo = timeOf(X509_get0_notAfter(x509.get()));
    ofIssuer = X509_check_ca(x509.get()) == 1;
}

std::unique_ptr<x509_st, void (*)(x509_st *)> x509From(const QByteArray &der)
{
    auto *place = reinterpret_cast<const unsigned char *>(der.constData());
    std::unique_ptr<x509_st, void (*)(x509_st *)> x509(d2i_X509(nullptr, &place, long(der.size())), X509_free);
    if (!x509)
        throw Error("Nieprawidłowy certyfikat.");
    return x509;
}

QByteArray derOf(x509_st *certificate)
{
    QByteArray der(i2d_X509(certificate, nullptr), '\0');
    auto *place = reinterpret_cast<unsigned char *>(der.data());
    i2d_X509(certificate, &place);
    return der;
}
