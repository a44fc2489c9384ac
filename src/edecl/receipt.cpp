#include "edecl/receipt.h"

#include "base/errors.h"
#include "edecl/xades.h"
#include <QHash>
#include <QXmlStreamReader>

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

QString signatureFault(const QByteArray &upo)
{
    try {
        if (Receipt(checkSignature(upo)) == Receipt(upo)) // nothing else may stand beside what was signed
            return {};
    } catch (const Error &) {
    }
    return "Podpis potwierdzenia nie zgadza się z jego treścią. Pobierz je ponownie.";
}

QDateTime ParseSigningTime(const QByteArray &upo)
{
    const auto elements = elementsOf(upo);
    for (const char *name : {"DataWplyniecia", "SigningTime"})
        if (const QDateTime time = timeFrom(elements.value(name).value(0)); time.isValid())
            return time;
    return {};
}
