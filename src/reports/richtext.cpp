#include "reports/richtext.h"

#include "base/codepages.h"
#include <QHash>
#include <QRegularExpression>

QByteArray withoutFonts(const QByteArray &text)
{
    if (!text.startsWith("{\\rtf"))
        return text;
    static const QRegularExpression part(R"(([{}])|\\'([0-9A-Fa-f]{2})|\\([a-z]+)(-?\d*) ?|\\(.)|([^\\{}\r\n]+))");
    static const QHash<QString, QString> signs{{"par", "\n"},      {"line", "\n"},    {"tab", " "},    {"endash", "–"},
                                               {"emdash", "—"},    {"bullet", "•"},   {"lquote", "‘"}, {"rquote", "’"},
                                               {"ldblquote", "“"}, {"rdblquote", "”"}};
    static const QStringList hiding{"fonttbl", "colortbl", "stylesheet", "info", "pict", "object"};
    QString words;
    QList<bool> isHidden{false}; // in each group that is open
    qsizetype substitutes = 0; // for who knows no Unicode
    const auto add = [&](const QString &told) {
        const qsizetype left = std::min(substitutes, told.size());
        substitutes -= left;
        if (!isHidden.last())
            words += told.mid(left);
    };
    for (auto all = part.globalMatch(decodeWin1250(text)); all.hasNext();) {
        const QRegularExpressionMatch found = all.next();
        const QString group = found.captured(1), word = found.captured(3), sign = found.captured(5);
        if (group == "{")
            isHidden.append(isHidden.last());
        else if (group == "}" && isHidden.size() > 1)
            isHidden.removeLast();
        else if (hiding.contains(word) || sign == "*")
            isHidden.last() = true;
        else if (word == "u") {
            add(QChar(ushort(found.captured(4).toInt())));
            substitutes = 1;
        } else if (!word.isEmpty())
            add(signs.value(word));
        else if (!found.captured(2).isEmpty())
            add(decodeWin1250(QByteArray::fromHex(found.captured(2).toLatin1())));
        else if (!sign.isEmpty())
            add(sign == "~" ? " " : QString("\\{}").contains(sign) ? sign : QString());
        else
            add(found.captured(6));
    }
    return words.trimmed().toUtf8();
}
