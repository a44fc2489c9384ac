#include "network/windows/onlineservice.h"

#include "base/errors.h"
#include "core/administratorsini.h"
#include "core/messages.h"
#include "network/https.h"
#include "ui/controls/guarded.h"
#include <QCoreApplication>
#include <QDesktopServices>
#include <QNetworkAccessManager>
#include <QUrl>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>
#include <memory>
#include <optional>

namespace {

const QString section = "Serwis";
const QString serviceName = "urn:OnlineServiceIntf-IOnlineService";
const QString envelope = "http://schemas.xmlsoap.org/soap/envelope/";

[[noreturn]] void refuse()
{
    throw Error("Serwis internetowy programu nie jest skonfigurowany.");
}

/// Asked once a run.
bool mainHostAnswers()
{
    static std::optional<bool> answers;
    if (!answers)
        try {
            askByHttps(QNetworkRequest("https://" + serviceHost() + "/service"));
            answers = true;
        } catch (const Error &) {
            answers = false;
        }
    return *answers;
}

QHash<QString, QString> call(const QString &operation, const QList<std::pair<QString, QString>> &parameters)
{
    QNetworkRequest request(ServiceEndpoint(ServiceAddress::Soap));
    request.setHeader(QNetworkRequest::ContentTypeHeader, "text/xml; charset=utf-8");
    request.setRawHeader("SOAPAction", ('"' + serviceName + '#' + operation + '"').toUtf8());
    return soapAnswer(askByHttps(request, soapRequest(operation, parameters)));
}

} // namespace

bool isServiceSetUp()
{
    return !administratorsIniReadString(section, u"Host").isEmpty();
}

QString serviceHost()
{
    if (!isServiceSetUp())
        refuse();
    return administratorsIniReadString(section, u"Host");
}

bool hasWebPage(const QString &setting)
{
    return !administratorsIniReadString(section, setting).isEmpty();
}

void openWebPage(const QString &setting)
{
    const QString site = administratorsIniReadString(section, setting);
    if (site.isEmpty())
        refuse();
    const QUrl address = QUrl::fromUserInput(site);
    if (address.scheme() != "http" && address.scheme() != "https") // a program or a file of this computer, perhaps
        throw Error("Nieprawidłowy adres strony: " + site);
    QDesktopServices::openUrl(address);
}

QString ServiceEndpoint(ServiceAddress kind)
{
    const QString host = serviceHost();
    struct Paths {
        const char *onMain;
        const char *onSecond;
        bool secondHost;
    };
    static constexpr Paths paths[]{{"/service/soap/IOnlineService", "/soap/IOnlineService", true},
                                   {"/cQuendra/cQuendra.dll/re?&path=", "/", false},
                                   {"/Dane", "/Dane", true}};
    const Paths &path = paths[int(kind)];
    if (mainHostAnswers())
        return "https://" + host + path.onMain;
    return "https://" + (path.secondHost ? administratorsIniReadString(section, u"Host2") : host) + path.onSecond;
}

void download(const QString &address, const std::function<void(const QByteArray &file, const QString &fault)> &done)
{
    auto network = std::make_unique<QNetworkAccessManager>();
    QNetworkReply *reply = beginHttps(*network, QNetworkRequest(address));
    QObject::connect(reply, &QNetworkReply::finished, network.get(), [=, owner = network.get()] {
        owner->deleteLater(); // and the answer with it
        guarded([=] {
            QByteArray file;
            QString fault;
            try {
                file = answerOf(*reply);
            } catch (const Error &error) {
                fault = error.message;
            }
            done(file, fault);
        });
    });
    network.release()->setParent(QCoreApplication::instance());
}

QByteArray fetchOrThrow(const QString &address)
{
    return askByHttps(QNetworkRequest(address));
}

QByteArray DownloadFile(const QString &address)
{
    try {
        return fetchOrThrow(address);
    } catch (const Error &error) {
        ErrorMsg("Przerwano pobieranie danych ze strony " + address
                 + "\r\nSprawdź czy masz połączenie z internetem.\r\nJeżeli używasz serwera proxy sprawdź poprawność "
                   "ustawień\r\nw menu Ustawienia - Parametry systemu - Internet - HTTP\r\nKod błędu:"
                 + error.message);
        throw AbortError();
    }
}

QByteArray soapRequest(const QString &operation, const QList<std::pair<QString, QString>> &parameters)
{
    QByteArray message;
    QXmlStreamWriter xml(&message);
    xml.writeStartDocument();
    xml.writeNamespace(envelope, "SOAP-ENV");
    xml.writeNamespace(serviceName, "NS1");
    xml.writeStartElement(envelope, "Envelope");
    xml.writeStartElement(envelope, "Body");
    xml.writeAttribute(envelope, "encodingStyle", "http://schemas.xmlsoap.org/soap/encoding/");
    xml.writeStartElement(serviceName, operation);
    for (const auto &[name, value] : parameters)
        xml.writeTextElement(name, value);
    xml.writeEndDocument();
    return message;
}

QHash<QString, QString> soapAnswer(const QByteArray &message)
{
    QHash<QString, QString> values;
    QXmlStreamReader xml(message);
    QString element;
    while (!xml.atEnd()) {
        xml.readNext();
        if (xml.isStartElement())
            element = xml.name().toString();
        else if (xml.isCharacters() && !xml.isWhitespace())
            values[element] += xml.text();
    }
    if (xml.hasError())
        throw Error(xml.errorString());
    if (values.contains("faultstring"))
        throw Error(values["faultstring"]);
    return values;
}

Recommendation GetRecomendation()
{
    const auto answer = call("GetRecomendation", {{"Naglowek", ""}, {"Tresc", ""}});
    return {answer["return"] == "true", answer["Naglowek"], answer["Tresc"]};
}

bool SendRecomendation(const RecommendationLetter &letter)
{
    return call("SendRecomendation",
                {{"Promotion", letter.promotion ? "true" : "false"},
                 {"NazwaProgramu", letter.program},
                 {"EmailZnajomego", letter.friendsEmail},
                 {"Tresc", letter.text},
                 {"ImieNazwisko", letter.name},
                 {"Email", letter.email},
                 {"Adres", letter.address}})["return"]
        == "true";
}
