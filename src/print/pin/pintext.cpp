#include "print/pin/pintext.h"

#include <algorithm>

int visibleLength(QStringView text)
{
    return int(std::count_if(text.begin(), text.end(), [](QChar c) { return !isPinMark(c); }));
}

bool isBlank(QStringView text)
{
    return std::all_of(text.begin(), text.end(), [](QChar c) { return c.isSpace() || isPinMark(c); });
}

int longestWord(QStringView text)
{
    int longest = 0;
    for (const QStringView word : text.split(u' '))
        longest = std::max(longest, visibleLength(word));
    return longest;
}

QStringList wrapped(const QString &line, int width)
{
    if (visibleLength(line) <= width)
        return {line};
    QStringList lines;
    QString current;
    int length = 0;
    const auto end = [&] {
        lines += current;
        current.clear();
        length = 0;
    };
    for (const QString &word : line.split(u' ')) {
        const int wordLength = visibleLength(word);
        if (length > 0 && length + 1 + wordLength > width)
            end();
        if (length > 0) {
            current += u' ';
            ++length;
        }
        for (const QChar c : word) {
            if (!isPinMark(c) && length++ >= width) {
                end();
                length = 1;
            }
            current += c;
        }
    }
    end();
    return lines;
}

void endBoldWithLines(QStringList &lines)
{
    bool bold = false;
    for (QString &line : lines) {
        if (bold)
            line.prepend(BoldOn);
        const qsizetype on = line.lastIndexOf(QChar(BoldOn)), off = line.lastIndexOf(QChar(BoldOff));
        bold = on > off;
        if (bold)
            line.append(BoldOff);
    }
}

QString aligned(const QString &text, int width, Qt::Alignment alignment)
{
    const int free = std::max(0, width - visibleLength(text));
    const int before = alignment & Qt::AlignRight ? free : alignment & Qt::AlignHCenter ? free / 2 : 0;
    return QString(before, u' ') + text + QString(free - before, u' ');
}
