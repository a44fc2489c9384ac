#include "base/text.h"

#include <QRegularExpression>
#include <algorithm>

template <class Keep> static QString kept(QStringView text, Keep keep)
{
    QString result;
    std::copy_if(text.begin(), text.end(), std::back_inserter(result), keep);
    return result;
}

static bool isLetter(QChar c)
{
    return c.isLetter();
}

bool IsDigitChar(QChar c)
{
    return c >= u'0' && c <= u'9';
}
bool HasLetters(QStringView text)
{
    return std::any_of(text.begin(), text.end(), isLetter);
}
bool IsAllDigits(QStringView text)
{
    return std::all_of(text.begin(), text.end(), IsDigitChar);
}
QString DigitsOnly(QStringView text)
{
    return kept(text, IsDigitChar);
}
QString LettersOnly(QStringView text)
{
    return kept(text, isLetter);
}

QString LettersAndDigitsOnly(QStringView text)
{
    return kept(text, [](QChar c) { return isLetter(c) || IsDigitChar(c); });
}

QString FirstDigitRun(QStringView text)
{
    const auto first = std::find_if(text.begin(), text.end(), IsDigitChar);
    return QString(first, std::find_if_not(first, text.end(), IsDigitChar) - first);
}

QString StripSeparators(QStringView text)
{
    return kept(text, [](QChar c) { return c != u' ' && c != u'-' && c != u'.' && c != QChar::Nbsp; });
}

QString PadRight(const QString &text, int n)
{
    return text.leftJustified(n, u' ', true);
}
QString PadLeft(const QString &text, int n, QChar fill)
{
    return text.rightJustified(n, fill, true);
}
QString PadZeros(const QString &text, int n)
{
    return PadLeft(text, n, u'0');
}

QString CenterText(const QString &text, int n)
{
    const QString trimmed = text.trimmed();
    return PadRight(QString(std::max<qsizetype>(0, (n - trimmed.size()) / 2), u' ') + trimmed, n);
}

QString CenterWith(const QString &text, int n, QChar fill)
{
    return (QString(std::max<qsizetype>(0, (n - text.size()) / 2), fill) + text).leftJustified(n, fill);
}

QString ShortenMiddle(const QString &text, int n)
{
    return text.size() > n ? text.left(10) + "..." + text.right(n - 11) : text;
}

QString CapitalizeFirst(const QString &text)
{
    return text.left(1).toUpper() + text.mid(1).toLower();
}

QString CollapseSpaces(const QString &text)
{
    QString result;
    for (qsizetype at = 0; at < text.size(); ++at)
        if (text[at] != u' ' || (at + 1 < text.size() && text[at + 1] != u' '))
            result += text[at];
    return result;
}

QString SplitIntoChunks(const QString &text, int n, const QString &separator)
{
    QString result;
    for (qsizetype at = 0; at < text.size(); at += n)
        result += text.mid(at, n) + separator;
    return result;
}

QString TrimRightChar(QString text, QChar c)
{
    while (text.endsWith(c))
        text.chop(1);
    return text;
}

QString JoinNonEmpty(const QString &first, const QString &second, const QString &separator)
{
    return first.isEmpty() || second.isEmpty() ? first + second : first + separator + second;
}

bool PrefixMatches(QStringView text, QStringView prefix)
{
    return text.startsWith(prefix) || prefix.startsWith(text);
}

QString TakeQuoted(QString &source, QChar quote)
{
    const auto open = source.indexOf(quote);
    if (open < 0)
        return {};
    const auto close = source.indexOf(quote, open + 1);
    if (close < 0)
        return source.mid(open + 1);
    const QString result = source.mid(open + 1, close - open - 1);
    source.remove(0, close + 1);
    return result;
}

QString DequoteText(QString text)
{
    if (text.startsWith(u'"'))
        text.remove(0, 1);
    if (text.endsWith(u'"'))
        text.chop(1);
    return text;
}

QString BoolToTakNie(bool value)
{
    return value ? "Tak" : "Nie";
}
QString BoolToTrueFalse(bool value)
{
    return value ? "True" : "False";
}
bool TakNieToBool(const QString &text)
{
    return text == "Tak";
}

QString EncodeLineBreaks(QString text, const QString &marker)
{
    return text.replace("\r\n", marker).replace(u'\n', marker).replace(u'\r', marker);
}

QString DecodeLineBreaks(QString text, const QString &marker)
{
    return text.replace(marker, "\r\n");
}

QString DecodePipeLineBreaks(const QString &text)
{
    static const QRegularExpression lineBreak("\\|.{0,2}", QRegularExpression::DotMatchesEverythingOption);
    return QString(text).replace(lineBreak, "\r\n");
}

QString CsvField(const QString &line, int n)
{
    QString field;
    bool quoted = false;
    int number = 1;
    for (const QChar c : line) {
        if (c == u'|')
            quoted = !quoted;
        else if (c == u',' && !quoted)
            ++number;
        else if (number == n)
            field += c;
    }
    return DecodeLineBreaks(field);
}

QString XmlTagText(const QString &tag, const QString &text)
{
    const QString opening = '<' + tag + '>';
    const auto open = text.indexOf(opening);
    const auto close = text.indexOf("</" + tag + '>');
    const auto from = open + opening.size();
    return open < 0 || close < from ? QString() : text.mid(from, close - from);
}

QString ColorFromHash(const QString &text)
{
    const auto hash = text.indexOf(u'#');
    return hash < 0 ? QString() : text.mid(hash);
}
