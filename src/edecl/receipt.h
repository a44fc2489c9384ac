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

/// What proves that a receipt comes from the tax office and belongs to the document that was sent. A true one may have
/// a certificate that isn't known here yet, so none is refused for that: it is kept, and users are told.
struct ReceiptProof {
    enum Result {
        Proven,
        Unchecked, ///< something needed for it is missing here
        Broken, ///< it was changed after it was signed: the gateway has to be asked again
    };
    Result result = Proven;
    QString remark; ///< what isn't proven
};

/// The tax office's certificates stand in a file that this computer's user chose (`computerIni`, section "eDeklaracja":
/// "CertyfikatyUPO"), or the one that issued them: colleagues can't write there.
ReceiptProof proofOf(const QByteArray &upo, const QByteArray &document);

/// When the declaration arrived; where the receipt doesn't say so, when it was signed. Null without either.
QDateTime ParseSigningTime(const QByteArray &upo);
