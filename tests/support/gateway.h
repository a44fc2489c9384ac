#pragma once

#include "support/https_server.h"
#include "support/signature_card.h"
#include <QCryptographicHash>
#include <QFile>
#include <QMap>
#include <QRegularExpression>
#include <deque>

/// Stands for the tax administration's gateway: it takes only documents whose signature the tools of strangers accept,
/// or that end with authorization data, and signs its receipts with those tools. A document is in progress when it is
/// first asked about.
class TestGateway : public HttpsServer {
public:
    explicit TestGateway(const TestCard &card) : m_folder(card.folder()) { }

    QString address() const { return "https://" + host() + "/uslugi/dokumenty/"; }
    std::deque<int> statuses; ///< answered next, in place of what it would say
    bool hangsUp = false; ///< it hears a message out and gives no answer
    QMap<QString, QByteArray> documents; ///< by number
    int sendings = 0;

protected:
    std::optional<QByteArray> answerTo(const QByteArray &request) override
    {
        const QString message = QString::fromUtf8(request);
        const QString operation = between(message, "SOAPAction: \"urn:", "\"");
        GatewayReply reply;
        if (operation == "requestUPO")
            reply = receiptOf(between(message, "<refId>", "</refId>"));
        else
            reply = take(QByteArray::fromBase64(between(message, "<document>", "</document>").toLatin1()),
                         operation == "sendDocument");
        if (hangsUp)
            return {};
        if (!statuses.empty()) {
            reply = {statuses.front()};
            statuses.pop_front();
        }
        return "<s:Envelope xmlns:s='http://schemas.xmlsoap.org/soap/envelope/'><s:Body><x:" + operation.toUtf8()
            + "Response xmlns:x='https://bramka.e-deklaracje.mf.gov.pl/xsd'>" + reply.rest + "<x:status>"
            + QByteArray::number(reply.status) + "</x:status><x:statusOpis>Opis " + QByteArray::number(reply.status)
            + "</x:statusOpis></x:" + operation.toUtf8() + "Response></s:Body></s:Envelope>";
    }

private:
    struct GatewayReply {
        int status = 0;
        QByteArray rest = {};
    };

    static QString between(const QString &text, const QString &from, const QString &to)
    {
        const auto start = text.indexOf(from) + from.size();
        return text.mid(start, text.indexOf(to, start) - start);
    }

    /// As the signer has it in his document; one without a signature has its own in brackets.
    static QByteArray digestOf(const QByteArray &document)
    {
        const QString text = QString::fromUtf8(document), tag = "DigestValue>";
        return text.contains(tag)
            ? between(text, tag, "</").toUtf8()
            : '[' + QCryptographicHash::hash(document, QCryptographicHash::Md5).toHex().toUpper() + ']';
    }

    void write(const QString &name, const QByteArray &bytes) const
    {
        QFile file(m_folder + '/' + name);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }

    GatewayReply take(const QByteArray &document, bool isSigned)
    {
        ++sendings;
        write("sent.xml", document);
        if (isSigned && !runShell(m_folder, "xmlsec1 --verify --trusted-pem ca.pem sent.xml"))
            return {403};
        EXPECT_TRUE(isSigned || document.contains("</podp:DaneAutoryzujace>"));
        const QString number = QCryptographicHash::hash(document, QCryptographicHash::Md5).toHex(); // twice the same
        documents[number] = document;
        return {301, "<x:refId>" + number.toLatin1() + "</x:refId>"};
    }

    GatewayReply receiptOf(const QString &number)
    {
        if (!documents.contains(number))
            return {300};
        if (!m_asked.contains(number)) {
            m_asked << number;
            return {302};
        }
        write(
            "upo.xml",
            R"(<ds:Signature xmlns:ds="http://www.w3.org/2000/09/xmldsig#"><ds:SignedInfo><ds:CanonicalizationMethod Algorithm="http://www.w3.org/TR/2001/REC-xml-c14n-20010315#WithComments"/><ds:SignatureMethod Algorithm="http://www.w3.org/2001/04/xmldsig-more#rsa-sha256"/><ds:Reference URI="#UPO"><ds:DigestMethod Algorithm="http://www.w3.org/2001/04/xmlenc#sha256"/><ds:DigestValue/></ds:Reference></ds:SignedInfo><ds:SignatureValue/><ds:KeyInfo><ds:X509Data/></ds:KeyInfo><ds:Object Id="UPO"><Potwierdzenie wersjaSchemy="6-0">
  <NazwaPodmiotuPrzyjmujacego>Ministerstwo Finansów</NazwaPodmiotuPrzyjmujacego>
  <NumerReferencyjny>)"
                + number.toUtf8() + R"( </NumerReferencyjny>
  <SkrotDokumentu>)"
                + digestOf(documents[number]) + R"(</SkrotDokumentu>
  <SkrotZlozonejStruktury>0123</SkrotZlozonejStruktury>
  <NazwaStrukturyLogicznej>schemat.xsd dla VAT-7 wariant 14 &amp; schemat 1-0E</NazwaStrukturyLogicznej>
  <DataWplyniecia>2014-02-20T11:12:13.123+01:00</DataWplyniecia><StempelCzasu>MjAxNA==</StempelCzasu>
  <NIP1>1111111111</NIP1><KodUrzedu>1438</KodUrzedu><KodFormularza>VAT-7</KodFormularza><Przyjeto>true</Przyjeto>
</Potwierdzenie></ds:Object></ds:Signature>)");
        runShell(m_folder, "xmlsec1 --sign --privkey-pem urzad.key,urzad.pem --output signed-upo.xml upo.xml");
        QFile file(m_folder + "/signed-upo.xml");
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return {200, "<x:upo>" + QString::fromUtf8(file.readAll()).toHtmlEscaped().toUtf8() + "</x:upo>"};
    }

    QString m_folder;
    QStringList m_asked;
};
