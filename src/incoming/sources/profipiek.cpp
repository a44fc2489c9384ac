// ProfiPIEK: a file of invoices, and one of their amounts at each VAT rate.

#include "base/errors.h"
#include "base/text.h"
#include "incoming/sources/sources.h"
#include <QHash>

namespace {

/// A field from 1; "|" quotes.
QString fieldOf(const QString &line, int n)
{
    return DecodeLineBreaks(CsvField(line, n));
}

QDate dateOf(const QString &text, int number)
{
    const QDate day = QDate::fromString(text, "yyyyMMdd");
    if (!day.isValid())
        stopConversion(number, "Nieprawidłowa data: " + text);
    return day;
}

ImportDocument documentOf(const QString &line, int number)
{
    const auto field = [&line](int n) { return fieldOf(line, n); };
    ImportDocument d;
    d.kind = EntryKind::Sale;
    d.date = dateOf(field(5), number);
    d.vatDate = d.date;
    d.other = dateOf(field(10), number);
    bool isNumber = false;
    const int days = field(15).toInt(&isNumber);
    if (!isNumber)
        stopConversion(number, "Nieprawidłowa liczba: " + field(15));
    d.due = d.date.addDays(days);
    d.number = field(4);
    if (const QString form = field(14); form != u"G" && form != u"P")
        stopConversion(number, "Nieznany typ płatności: " + form);
    d.cash = field(14) == u"G";
    d.origin = {.invoice = field(17).toInt()};
    d.contractor = {
        .shortName = field(6), .account = "201-" + field(16), .name = {field(6), field(7)}, .nip = field(9)};
    d.numberInSource = field(8);
    d.sum = field(9);
    d.event = "Sprzedaż";
    return d;
}

ImportDocument::Row rowOf(const QString &line, int number)
{
    const auto amount = [&](int n) {
        const auto amount = plainAmount(fieldOf(line, n));
        if (!amount)
            stopConversion(number, "Nieprawidłowa kwota: " + fieldOf(line, n));
        return *amount;
    };
    requireSum(number, amount(6), amount(7), amount(8));
    const QString rate = fieldOf(line, 4).chopped(std::min<qsizetype>(3, fieldOf(line, 4).size())); // "23.00"
    return {.column = "7",
            .net = amount(6),
            .rate = rate,
            .vat = amount(7),
            .gross = amount(8),
            .account = "701-" + rate.rightJustified(2, u'0')};
}

} // namespace

Conversion convertProfiPiek(const QByteArray &documents, const QByteArray &positions)
{
    Conversion conversion;
    QHash<QString, QStringList> positionsOf;
    QStringList order;
    for (const QString &line : filledLines(positions, CodePage::Mazovia)) {
        const QString invoice = fieldOf(line, 2);
        if (!positionsOf.contains(invoice))
            order << invoice;
        positionsOf[invoice] << line;
    }
    int number = 0;
    for (const QString &line : filledLines(documents, CodePage::Mazovia)) {
        ++number;
        const QStringList rows = positionsOf.take(fieldOf(line, 1));
        const QString kind = fieldOf(line, 2), name = fieldOf(line, 3);
        if (name != u"FS" && name != u"FK") {
            conversion.warnings << QString("Linia nr:%1. Nieznane oznaczenie dokumentu: ").arg(number) + name;
            continue;
        }
        if (kind != u"S") {
            conversion.warnings << QString("Linia nr:%1. Nieznany typ dokumentu: ").arg(number) + kind;
            continue;
        }
        if (rows.isEmpty()) {
            conversion.errors << QString("Linia nr:%1. W pliku z pozycjami brak pozycji faktury ").arg(number)
                    + fieldOf(line, 4);
            continue;
        }
        ImportDocument document = documentOf(line, number);
        for (const QString &row : rows)
            document.rows.push_back(rowOf(row, number));
        conversion.documents.push_back(document);
    }
    for (const QString &invoice : order)
        if (positionsOf.contains(invoice))
            conversion.warnings << "W pliku z dokumentami brak faktury, do której są pozycje: " + invoice;
    return conversion;
}
