#include "incoming/sources/sources.h"

#include "base/errors.h"
#include "base/text.h"
#include "incoming/filetext.h"

void stopConversion(int place, const QString &reason)
{
    throw Error(QString("Konwersja przerwana na linii nr %1. Błąd:\r").arg(place) + reason);
}

std::optional<Currency> plainAmount(const QString &text)
{
    const bool plain =
        std::ranges::all_of(text, [](QChar c) { return IsDigitChar(c) || c == u'.' || c == u'-' || c == u' '; });
    return plain ? Currency::fromText(text) : std::nullopt;
}

void refuseCutFile()
{
    throw Error("Plik jest niekompletny: nie ma w nim końca ostatniej linii.\rUtwórz go jeszcze raz. Jeżeli był "
                "poprawiany w edytorze, dodaj na końcu pustą linię.");
}

void requireEnd(const QByteArray &file)
{
    if (!file.isEmpty() && !QByteArrayView("\n\r\x1a").contains(file.back()))
        refuseCutFile();
}

void requireSum(int place, Currency net, Currency vat, Currency gross)
{
    if ((net + vat - gross).abs() > Currency::fromGrosze(1))
        stopConversion(place,
                       "Netto " + net.toString() + " i VAT " + vat.toString() + " nie dają kwoty brutto "
                           + gross.toString());
}

QStringList filledLines(const QByteArray &file, CodePage page)
{
    requireEnd(file);
    QStringList lines = textOfFile(file, page).split(u'\n');
    for (QString &line : lines)
        if (line.endsWith(u'\r'))
            line.chop(1);
    lines.removeIf([](const QString &line) { return line.trimmed().isEmpty() || line == u"\x1a"; });
    return lines;
}
