#include "cash/statements/filelines.h"

#include "base/errors.h"
#include "base/text.h"
#include <QRegularExpression>
#include <QStringDecoder>

std::vector<FileLine> linesOf(const QByteArray &bytes, CodePage page)
{
    const qsizetype end = bytes.indexOf('\x1a'); // of files that DOS programs write
    const QByteArray whole = bytes.first(end < 0 ? bytes.size() : end);
    QStringDecoder utf8(QStringDecoder::Utf8);
    QString text = utf8(whole);
    if (utf8.hasError())
        text = decode(whole, page);

    if (!text.contains(u'\n'))
        text.replace(u'\r', u'\n');
    std::vector<FileLine> lines;
    for (const QStringView line : QStringView(text).split(u'\n'))
        lines.push_back({int(lines.size()) + 1, line.endsWith(u'\r') ? line.chopped(1).toString() : line.toString()});
    if (lines.back().text.isEmpty())
        lines.pop_back();
    return lines;
}

void refuseLine(int line, const QString &text)
{
    throw Error(text + "\rLinia nr: " + QString::number(line));
}

QString cutFile(int line)
{
    return "Błędny format pliku.\rPlik jest niekompletny.\rLinia nr: " + QString::number(line);
}

void refuseCutFile(int line)
{
    throw Error(cutFile(line));
}

/// Splits at commas outside of quotes. False when the line ends inside them.
static bool split(const QString &text, QStringList &fields)
{
    QString field;
    bool quoted = false;
    bool plainQuotes = false; // the text's own quotes stand there as they are
    const auto endsAt = [&text](qsizetype i) { return i >= text.size() || text[i] == u','; };
    for (qsizetype i = 0; i <= text.size(); ++i) {
        if (i == text.size() || (text[i] == u',' && !quoted)) {
            fields << field;
            field.clear();
            plainQuotes = false;
        } else if (text[i] != u'"') {
            field += text[i];
        } else if (!quoted) {
            if (i == 0 || text[i - 1] == u',')
                quoted = true;
            else
                field += u'"';
        } else if (endsAt(i + 1)) {
            quoted = false;
        } else {
            field += u'"';
            if (text[i + 1] != u'"')
                plainQuotes = true;
            else if (!plainQuotes || !endsAt(i + 2))
                ++i;
        }
    }
    return !quoted;
}

QStringList quotedFields(const FileLine &line, int least)
{
    QStringList fields;
    bool whole = split(line.text, fields);
    if (whole && fields.size() == 1 && line.text.startsWith(u'"')) {
        const QString inner = fields.takeFirst();
        whole = split(inner, fields);
    }
    if (!whole || fields.size() < least)
        refuseCutFile(line.number);
    return fields;
}

QStringList closedFields(const FileLine &line, QChar separator, int least)
{
    QStringList fields = line.text.split(separator);
    fields.removeLast();
    if (fields.size() < least)
        refuseCutFile(line.number);
    return fields;
}

Currency amountIn(const FileLine &line, const QString &text)
{
    if (text.trimmed().isEmpty())
        return {};
    const auto amount = Currency::fromText(text);
    if (!amount)
        refuseLine(line.number, "Niepoprawna kwota " + text);
    return amount->rounded();
}

QDateTime dateIn(const FileLine &line, const QString &text, const QString &format, int firstYear,
                 const QString &message)
{
    const QString day = text.trimmed().left(format.size());
    const QString time = text.trimmed().mid(format.size()).trimmed();
    const QDate date = QDate::fromString(day, format);
    const QTime clock = time.isEmpty() ? QTime(0, 0) : QTime::fromString(time.left(5), "HH:mm");
    if (!date.isValid() || !clock.isValid() || date.year() < firstYear)
        refuseLine(line.number, message + text);
    return QDateTime(date, clock);
}

QString accountOf(const QString &field)
{
    QString account = StripSeparators(field).remove(u'/');
    if (account.startsWith("PL"))
        account.remove(0, 2);
    return DigitsOnly(account).size() < 12 ? QString() : account;
}

QString accountIn(const QString &text)
{
    static const QRegularExpression beginning(QStringLiteral(R"(^[\s/]*(PL\s*|[A-Z]{2}(?=\d))?\d[\d\s-]*)"));
    const QString account = accountOf(beginning.match(text).captured());
    const bool polish = !account.isEmpty() && account.front().isDigit();
    return polish ? account.left(26) : account;
}
