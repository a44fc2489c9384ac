#include "edecl/gateway.h"

#include "core/session.h"
#include "core/settings.h"
#include "edecl/xml.h"
#include "network/https.h"
#include <QUrl>
#include <QXmlStreamReader>

namespace {

const QString envelopeNamespace = "http://schemas.xmlsoap.org/soap/envelope/";
const QString messageNamespace = "https://bramka.e-deklaracje.mf.gov.pl/xsd"; // of the test gate too
constexpr int patience = 60'000; // a document may be long, and the gate busy on the last day

QString address()
{
    const bool test = session().diagnostics;
    const QString set = computerIni().read().readString(u"eDeklaracja", test ? u"BramkaTestowa" : u"Bramka");
    return set.isEmpty() ? test ? testGate : liveGate : set;
}

QByteArray messageOf(const QString &operation, const QString &parameter, const QString &value)
{
    XmlElement envelope("soapenv:Envelope");
    envelope.setAttribute("xmlns:soapenv", envelopeNamespace);
    XmlElement &request = envelope.add("soapenv:Body").add(operation);
    request.setAttribute("xmlns", messageNamespace);
    request.add(parameter, value);
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>" + envelope.toString().toUtf8();
}

/// Throws what the gate refuses the whole message with, or that this is no answer of a gate.
GatewayAnswer readAnswer(const QByteArray &message)
{
    GatewayAnswer answer;
    QXmlStreamReader xml(message);
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        if (xml.name() == u"faultstring")
            throw GatewayError("Bramka e-Deklaracji zgłosiła błąd: " + xml.readElementText(), true);
        if (xml.namespaceUri() != messageNamespace)
            continue;
        if (xml.name() == u"status")
            answer.status = xml.readElementText().trimmed().toInt();
        else if (xml.name() == u"statusOpis")
            answer.description = xml.readElementText().trimmed();
        else if (xml.name() == u"refId")
            answer.refId = xml.readElementText().trimmed();
        else if (xml.name() == u"upo")
            answer.receipt = xml.readElementText().toUtf8(); // letter by letter: it is signed
    }
    if (xml.hasError() || answer.status == 0)
        throw GatewayError("Odpowiedź bramki e-Deklaracji jest niezrozumiała.", true);
    return answer;
}

/// A failed connection in words, and whether the request may have got through all the same.
GatewayError explained(const NetworkError &error)
{
    const QString host = QUrl(address()).host();
    switch (error.cause) {
    case QNetworkReply::ConnectionRefusedError:
    case QNetworkReply::HostNotFoundError:
    case QNetworkReply::TemporaryNetworkFailureError:
    case QNetworkReply::NetworkSessionFailedError:
    case QNetworkReply::ProxyConnectionRefusedError:
    case QNetworkReply::ProxyNotFoundError:
    case QNetworkReply::ProxyAuthenticationRequiredError:
        return {"Nie można połączyć się z bramką e-Deklaracji (" + host
                    + ").\r\nSprawdź połączenie z internetem, a jeżeli używasz serwera proxy, jego ustawienia.",
                false};
    case QNetworkReply::SslHandshakeFailedError:
        return {"Serwer " + host + " nie potwierdził certyfikatem, że jest bramką e-Deklaracji. Nic mu nie wysłano.",
                false};
    case QNetworkReply::OperationCanceledError:
        return {"Bramka e-Deklaracji nie odpowiedziała na czas albo połączenie przerwano.", true};
    default:
        return {"Połączenie z bramką e-Deklaracji zostało zerwane (" + error.message + ").", true};
    }
}

GatewayAnswer ask(const QString &operation, const QString &parameter, const QString &value)
{
    QNetworkRequest request(address());
    request.setHeader(QNetworkRequest::ContentTypeHeader, "text/xml; charset=utf-8");
    request.setRawHeader("SOAPAction", "\"urn:" + operation.toUtf8() + '"');
    try {
        return readAnswer(askByHttps(request, messageOf(operation, parameter, value), patience));
    } catch (const NetworkError &error) {
        if (error.body.contains("faultstring"))
            return readAnswer(error.body);
        throw explained(error);
    }
}

/// What the user can do about a refusal, where the gate's own words don't say it.
QString adviceFor(int status)
{
    switch (status) {
    case 300:
        return "Dokumenty wysłane w trybie diagnostycznym zna tylko system testowy.";
    case 402:
        return "Osoba podpisująca musi mieć złożone w urzędzie pełnomocnictwo UPL-1. Po jego złożeniu należy odczekać "
               "kilka dni i wysłać deklarację ponownie.";
    case 410:
        return "Korektę trzeba podpisać certyfikatem.";
    case 411:
        return "Być może to wcześniejsza wysyłka tej samej deklaracji. Jeżeli nie, należy złożyć korektę.";
    case 412:
    case 414:
        return "Sprawdź imię, nazwisko, datę urodzenia, NIP lub PESEL oraz kwotę przychodu.";
    case 422:
    case 423:
        return "Bez podpisu może wysłać deklarację tylko osoba fizyczna, we własnym imieniu.";
    default:
        return {};
    }
}

} // namespace

Verdict verdictOf(int status)
{
    if (status == 300)
        return Verdict::Unknown;
    if (status >= 400)
        return Verdict::Refused;
    return status >= 200 && status < 300 ? Verdict::Accepted : Verdict::InProgress;
}

QString statusText(int status, const QString &description)
{
    const QString advice = adviceFor(status);
    return QString::number(status) + (description.isEmpty() ? "" : " - " + description)
        + (advice.isEmpty() ? "" : "\r\n" + advice);
}

GatewayAnswer sendDocument(const QByteArray &document, bool withAuthorizationData)
{
    return ask(withAuthorizationData ? "sendUnsignDocument" : "sendDocument", "document",
               QString::fromLatin1(document.toBase64()));
}

GatewayAnswer requestUpo(const QString &refId)
{
    return ask("requestUPO", "refId", refId);
}
