/*
 * Parses the central bank's table of average rates and builds the paths of such tables on its
 * host. The path of the current table comes from the link in the index page, that of an archived
 * one is computed from number and day. Nothing is fetched here: callers pass in the bytes and get
 * paths back.
 */
#include "currencies/ratetables.h"

#include "base/errors.h"
#include <QRegularExpression>

const QString RateIndexPath = "/Kursy/KursyA.html";
static const QString tables = "/Kursy/xml/";

/// The file is in a Latin code page, but all that counts in it is plain ASCII.
RateTable readRateTable(const QByteArray &file)
{
    // The closing tag must repeat the opening one, and the lazy group leaves the blanks around a
    // value out of it.
    static const QRegularExpression element("<(numer_tabeli|data_publikacji|przelicznik|kod_waluty|kurs_sredni)>"
                                            "\\s*([^<]*?)\\s*</\\1>");
    RateTable table;
    QString code;
    int unit = 1;
    // Unit and code wait here until the rate that completes their quote, so they must precede it
    // in the file. Taking them resets the unit to 1 for a position that names none.
    for (auto found = element.globalMatch(QString::fromLatin1(file)); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        const QString name = match.captured(1), value = match.captured(2);
        if (name == "numer_tabeli" && table.number.isEmpty())
            table.number = value;
        else if (name == "data_publikacji" && table.published.isNull())
            table.published = QDate::fromString(value, Qt::ISODate);
        else if (name == "przelicznik")
            unit = value.toInt();
        else if (name == "kod_waluty")
            code = value;
        else if (const auto rate = Currency::fromText(value); name == "kurs_sredni" && rate && *rate > 0 && unit > 0)
            table.quotes.append({std::exchange(code, {}), {*rate, std::exchange(unit, 1)}});
    }
    if (table.number.isEmpty() || !table.published.isValid() || table.quotes.isEmpty())
        throw Error("To nie jest tabela kursów średnich NBP.");
    return table;
}

QString currentTablePath(const QByteArray &indexPage)
{
    // Only the file's name is taken from the first matching link; the directory is replaced by
    // `tables`.
    static const QRegularExpression link(R"(href="/[^"]*xml/([A-Za-z0-9]+)\.xml")",
                                         QRegularExpression::CaseInsensitiveOption);
    const QString name = link.match(QString::fromLatin1(indexPage)).captured(1);
    return name.isEmpty() ? QString() : tables + name + ".xml";
}

QString archivedTablePath(int number, QDate day)
{
    // The number is padded to three digits: 7 gives a name that begins with "a007z".
    return tables + QString("a%1z%2.xml").arg(number, 3, 10, QChar(u'0')).arg(day.toString("yyMMdd"));
}
