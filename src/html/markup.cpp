#include "html/markup.h"
#include "base/codepages.h"
#include "base/errors.h"
#include <QSet>
#include <algorithm>

namespace {

constexpr QStringView lengthAttributes[] = {u"width",  u"height", u"cellpadding", u"cellspacing",
                                            u"border", u"hspace", u"vspace"};

/// Whether the number at `at` is the bare value of an attribute that holds a length: width=120, height= "19".
bool isAttributeLength(QStringView markup, qsizetype at)
{
    while (at > 0 && (markup[at - 1].isSpace() || markup[at - 1] == u'"' || markup[at - 1] == u'\''))
        --at;
    if (at == 0 || markup[--at] != u'=')
        return false;
    while (at > 0 && markup[at - 1].isSpace())
        --at;
    const qsizetype end = at;
    while (at > 0 && markup[at - 1].isLetter())
        --at;
    const QStringView name = markup.mid(at, end - at);
    return std::any_of(std::begin(lengthAttributes), std::end(lengthAttributes),
                       [name](QStringView a) { return name.compare(a, Qt::CaseInsensitive) == 0; });
}

/// Appends a tag or a style sheet with its lengths scaled.
void appendScaled(QString &out, QStringView markup, int unit)
{
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    for (qsizetype i = 0; i < markup.size();) {
        if (!isDigit(markup[i]) || (i > 0 && !QStringView(u" :=\"'-\t\r\n").contains(markup[i - 1]))) {
            out += markup[i++];
            continue;
        }
        const qsizetype start = i;
        while (i < markup.size() && (isDigit(markup[i]) || markup[i] == u'.'))
            ++i;
        const QStringView rest = markup.mid(i);
        QString number = markup.mid(start, i - start).toString();
        constexpr int longest = 10'000; // of any measure
        if (number.toDouble() > longest && (rest.isEmpty() || rest[0].isLetter() || isAttributeLength(markup, start)))
            number = QString::number(longest);
        double factor = 1;
        if (rest.startsWith(u"px", Qt::CaseInsensitive))
            factor = unit;
        else if (rest.startsWith(u"pt", Qt::CaseInsensitive))
            factor = unit * 96.0 / 72;
        else if (!rest.startsWith(u'%') && isAttributeLength(markup, start))
            factor = unit;
        if (factor == 1) {
            out += number;
            continue;
        }
        out += QString::number(qRound(number.toDouble() * factor));
        if (rest.startsWith(u"pt", Qt::CaseInsensitive)) {
            out += u"px";
            i += 2;
        }
    }
}

/// A tag's name in small letters, "/table" for an end.
QString nameOf(QStringView tag)
{
    qsizetype end = 1;
    while (end < tag.size() && (tag[end].isLetterOrNumber() || (end == 1 && tag[end] == u'/')))
        ++end;
    return tag.mid(1, end - 1).toString().toLower();
}

} // namespace

void refusePage()
{
    throw Error("Nie można pokazać strony wydruku: jest zbyt długa albo zawiera zbyt wiele elementów zagnieżdżonych "
                "jeden w drugim. Sprawdź jej makietę.");
}

/// Where the tag that begins at `at` ends. Throws when it has too many attributes: the parser compares each with all
/// before.
static qsizetype endOfTag(QStringView text, qsizetype at)
{
    constexpr int mostAttributes = 1000;
    int attributes = 0;
    bool isValue = false;
    QChar quote;
    for (; at < text.size() && (text[at] != u'>' || !quote.isNull()); ++at) {
        const QChar c = text[at];
        if (!quote.isNull()) {
            if (c == quote)
                quote = {};
        } else if (isValue && (c == u'"' || c == u'\'')) {
            quote = c;
        } else if (c == u'=') {
            isValue = true;
        } else if (c.isSpace() || (c == u'/' && !isValue)) {
            isValue = false;
            if (++attributes > mostAttributes)
                refusePage();
        }
    }
    return at;
}

void checkNesting(const QString &html)
{
    constexpr qsizetype deepest = 500;
    // These end by themselves, or hold nothing.
    static const QSet<QString> others{"br", "img", "hr", "meta", "link", "input", "col",   "p",     "li",
                                      "td", "th",  "tr", "html", "body", "head",  "tbody", "thead", "tfoot"};
    static const QSet<QString> ofTable{"td", "th", "tr", "tbody", "thead", "tfoot"};
    QStringList open;
    const QStringView text = html;
    qsizetype end = 0; // of the tag before
    for (qsizetype tag = text.indexOf(u'<'); tag >= 0; tag = text.indexOf(u'<', tag + 1)) {
        if (text.mid(tag).startsWith(u"<!--")) {
            tag = text.indexOf(u"-->", tag);
            if (tag < 0)
                return;
            continue;
        }
        const QString name = nameOf(text.mid(tag, 20));
        if (!name.isEmpty() && tag >= end)
            end = endOfTag(text, tag);
        const bool drawing = open.contains("svg") || open.contains("math"); // there nothing ends by itself
        if (!drawing && ofTable.contains(name)) { // ends what stood in the cell before
            open.resize(open.lastIndexOf("table") + 1);
        } else if (name.startsWith(u'/')) {
            if (const qsizetype begin = open.lastIndexOf(name.mid(1)); begin >= 0)
                open.resize(begin);
        } else if (!name.isEmpty() && (drawing || !others.contains(name))) {
            open += name;
            if (open.size() > deepest)
                refusePage();
        }
    }
}

QString decodePage(const QByteArray &file)
{
    const QByteArray head = file.left(2048).toLower();
    const qsizetype at = head.indexOf("charset=");
    const QByteArray charset = at < 0 ? QByteArray() : head.mid(at + 8, 12);
    if (charset.startsWith("utf-8") || charset.startsWith("\"utf-8") || file.startsWith("\xef\xbb\xbf"))
        return QString::fromUtf8(file);
    return decodeWin1250(file);
}

QByteArray scaledMarkup(const QString &html, int unit)
{
    QString out;
    out.reserve(html.size() + html.size() / 8);
    const QStringView text = html;
    for (qsizetype i = 0; i < text.size();) {
        const qsizetype tag = text.indexOf(u'<', i);
        out += text.mid(i, tag < 0 ? -1 : tag - i);
        if (tag < 0)
            break;
        const QStringView rest = text.mid(tag);
        const auto upTo = [&](QStringView end) {
            const qsizetype at = rest.indexOf(end, 0, Qt::CaseInsensitive);
            return at < 0 ? rest.size() : at + end.size();
        };
        if (rest.size() < 2 || !(rest[1].isLetter() || rest[1] == u'/' || rest[1] == u'!')) {
            out += u'<'; // no tag
            i = tag + 1;
        } else if (rest.startsWith(u"<!--")) {
            i = tag + upTo(u"-->");
            out += text.mid(tag, i - tag);
        } else {
            i = tag + upTo(rest.startsWith(u"<style", Qt::CaseInsensitive) ? u"</style" : u">");
            appendScaled(out, text.mid(tag, i - tag), unit);
        }
    }
    return out.toUtf8();
}

QStringList breakableParts(const QString &word)
{
    constexpr qsizetype longest = 30, shortestPart = 4, longestPart = 16;
    const bool hasLetters = std::any_of(word.begin(), word.end(), [](QChar c) { return c.isLetterOrNumber(); });
    if (word.size() <= longest || !hasLetters || word.contains(QChar::Nbsp))
        return {word};
    QStringList parts(1);
    for (const QChar c : word) {
        QString &part = parts.last();
        part += c;
        const bool mark = !c.isLetterOrNumber() && part.size() >= shortestPart;
        if ((mark || part.size() >= longestPart) && !c.isHighSurrogate())
            parts += QString();
    }
    if (parts.last().isEmpty())
        parts.removeLast();
    return parts;
}
