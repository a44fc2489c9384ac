#include "edecl/receipt.h"

#include "base/errors.h"
#include "core/settings.h"
#include "edecl/certificate.h"
#include "edecl/filing.h"
#include "edecl/xades.h"
#include <QCryptographicHash>
#include <QHash>
#include <QSslCertificate>
#include <QXmlStreamReader>
#include <openssl/x509_vfy.h>

namespace {

QDateTime timeFrom(const QString &text)
{
    return QDateTime::fromString(text.trimmed(), Qt::ISODateWithMs).toLocalTime();
}

/// The texts of all elements by name, those of one name in a row.
QHash<QString, QStringList> elementsOf(const QByteArray &xml)
{
    QHash<QString, QStringList> texts;
    QXmlStreamReader reader(xml);
    QStringList open;
    while (!reader.atEnd()) {
        reader.readNext();
        if (reader.isStartElement()) {
            open << reader.name().toString();
            texts[open.last()] << QString();
        } else if (reader.isEndElement()) {
            open.removeLast();
        } else if (reader.isCharacters() && !open.isEmpty()) {
            texts[open.last()].last() += reader.text();
        }
    }
    if (reader.hasError())
        return {};
    return texts;
}

} // namespace

Receipt::Receipt(const QByteArray &upo)
{
    const auto elements = elementsOf(upo);
    const auto text = [&](const char *name) { return elements.value(name).value(0).trimmed(); };
    if (!elements.contains("NumerReferencyjny"))
        throw Error("To nie jest urzędowe poświadczenie odbioru.");
    receiver = text("NazwaPodmiotuPrzyjmujacego");
    refId = text("NumerReferencyjny");
    arrived = timeFrom(text("DataWplyniecia"));
    structure = text("NazwaStrukturyLogicznej");
    form = text("KodFormularza");
    taxOffice = text("KodUrzedu");
    for (const char *name : {"NIP1", "PESEL1", "NumerIdentyfikacyjny"})
        taxpayer = taxpayer.isEmpty() ? text(name) : taxpayer;
    for (const char *name : {"NIP2", "PESEL2"})
        secondParty = secondParty.isEmpty() ? text(name) : secondParty;
    documentDigest = text("SkrotDokumentu");
    structureDigest = text("SkrotZlozonejStruktury");
    timeStamp = text("StempelCzasu");
    accepted = text("Przyjeto") == "true" || text("Przyjeto") == "1";
    errors = elements.value("Blad");
}

void checkReceipt(const QByteArray &upo, const QString &refId)
{
    const Receipt receipt(upo);
    if (receipt.refId != refId)
        throw Error("Bramka przysłała potwierdzenie innego dokumentu, o numerze " + receipt.refId + '.');
    if (!receipt.accepted || !receipt.errors.isEmpty())
        throw Error("Urząd nie przyjął dokumentu. " + receipt.errors.join(' '));
}

// --- Who signed it, and for what

/// PEM, with any number of certificates, or DER.
static QList<QSslCertificate> officeCertificates()
{
    const QString file = computerIni().read().readString(u"eDeklaracja", u"CertyfikatyUPO");
    if (file.isEmpty())
        return {};
    const QList<QSslCertificate> certificates = QSslCertificate::fromPath(file, QSsl::Pem);
    return certificates.isEmpty() ? QSslCertificate::fromPath(file, QSsl::Der) : certificates;
}

/// Whether it is one of those known, or one that they issued for the same purpose. Receipts outlive certificates.
static bool isOfOffice(const QByteArray &signer, const QList<QSslCertificate> &known)
{
    if (std::ranges::any_of(known, [&](const QSslCertificate &one) { return one.toDer() == signer; }))
        return true;
    const Certificate its(signer);
    if (its.name != "e-Deklaracje" || !its.company.startsWith("Ministerstwo")) // issuers have other customers too
        return false;
    const std::unique_ptr<X509_STORE, decltype(&X509_STORE_free)> store(X509_STORE_new(), X509_STORE_free);
    for (const QSslCertificate &one : known)
        X509_STORE_add_cert(store.get(), x509From(one.toDer()).get());
    const std::unique_ptr<X509_STORE_CTX, decltype(&X509_STORE_CTX_free)> chain(X509_STORE_CTX_new(),
                                                                                X509_STORE_CTX_free);
    const auto certificate = x509From(signer);
    X509_STORE_CTX_init(chain.get(), store.get(), certificate.get(), nullptr);
    X509_STORE_CTX_set_flags(chain.get(), X509_V_FLAG_PARTIAL_CHAIN | X509_V_FLAG_NO_CHECK_TIME);
    return X509_verify_cert(chain.get()) == 1;
}

/// The receipt has the digest that the signer signed, and one of the whole document.
static bool isFor(const Receipt &receipt, const QByteArray &document)
{
    const QString told = receipt.documentDigest + ' ' + receipt.structureDigest;
    if (told.contains(QCryptographicHash::hash(document, QCryptographicHash::Md5).toHex(), Qt::CaseInsensitive))
        return true;
    try {
        const CheckedSignature sent = checkSignature(document); // the digest alone also stands in a changed one
        return !sent.digest.isEmpty() && told.contains(sent.digest) && figuresIn(sent.content) == figuresIn(document);
    } catch (const Error &) {
        return false;
    }
}

ReceiptProof proofOf(const QByteArray &upo, const QByteArray &document)
{
    const auto signature = [&]() -> std::optional<CheckedSignature> {
        try {
            CheckedSignature checked = checkSignature(upo);
            // Nothing else may stand beside what was signed.
            return Receipt(checked.content) == Receipt(upo) ? std::optional(std::move(checked)) : std::nullopt;
        } catch (const Error &) {
            return {};
        }
    }();
    if (!signature)
        return {ReceiptProof::Broken, "Podpis potwierdzenia nie zgadza się z jego treścią. Pobierz je ponownie."};
    const QList<QSslCertificate> known = officeCertificates();
    if (known.isEmpty())
        return {ReceiptProof::Unchecked,
                "Nie sprawdzono, czy podpisało je ministerstwo: jego certyfikatów nie wskazano w środowisku programu."};
    if (!isOfOffice(signature->certificate, known))
        return {ReceiptProof::Unchecked,
                "Podpisano je certyfikatem, którego nie ma wśród wskazanych w środowisku programu: " + signature->signer
                    + ". Sprawdź, czy ministerstwo go zmieniło."};
    if (!isFor(Receipt(signature->content), document))
        return {ReceiptProof::Unchecked, "Skrót dokumentu w potwierdzeniu jest inny niż wysłanej e-deklaracji."};
    return {};
}

QDateTime ParseSigningTime(const QByteArray &upo)
{
    const auto elements = elementsOf(upo);
    for (const char *name : {"DataWplyniecia", "SigningTime"})
        if (const QDateTime time = timeFrom(elements.value(name).value(0)); time.isValid())
            return time;
    return {};
}
