#pragma once

#include <QDateTime>
#include <QStringList>

/// The official receipt of an e-declaration ("UPO"), as its XML says it. What an older one lacks is empty.
struct Receipt {
    explicit Receipt(const QByteArray &upo); ///< throws when it is none

    QString receiver; ///< of the declaration
    QString refId;
    QDateTime arrived; ///< the date of filing
    QString structure; ///< form, variant and schema
    QString form;
    QString taxOffice; ///< its code
    QString taxpayer; ///< NIP, PESEL or another number
    QString secondParty;
    QString documentDigest;
    QString structureDigest;
    QString timeStamp;
    bool accepted = false;
    QStringList errors;

    bool operator==(const Receipt &) const = default;
};

/// Whether this is the receipt of the document with that number. Throws what speaks against it.
void checkReceipt(const QByteArray &upo, const QString &refId);

/// What users are told of a receipt that was changed since it was signed; "" for a true one.
QString signatureFault(const QByteArray &upo);

/// When the declaration arrived; where the receipt doesn't say so, when it was signed. Null without either.
QDateTime ParseSigningTime(const QByteArray &upo);
