#pragma once

#include "html/htmlpage.h"
#include <QFile>
#include <QRegularExpression>
#include <QStringDecoder>
#include <vector>

/// A written page as text.
inline QString pageText(const QString &file)
{
    QFile page(file);
    if (!page.open(QIODevice::ReadOnly))
        return {};
    // Windows-1250 is not among Qt's own: only the letters that tests look for are decoded.
    QString text = QString::fromLatin1(page.readAll());
    for (const auto &[byte, letter] : {std::pair{0xb3, u'ł'},
                                       {0xb9, u'ą'},
                                       {0xea, u'ę'},
                                       {0xe6, u'ć'},
                                       {0x9c, u'ś'},
                                       {0xf1, u'ń'},
                                       {0xaf, u'Ż'},
                                       {0xbf, u'ż'},
                                       {0x9f, u'ź'},
                                       {0xa3, u'Ł'},
                                       {0x8c, u'Ś'}})
        text.replace(QChar(byte), QChar(letter));
    return text;
}

/// On A4 with margins of 10 mm, without being shrunk.
inline bool fitsOneSheet(const QString &file)
{
    HtmlPage page = HtmlPage::load(file);
    page.layOut(QSizeF(190, 277) / 25.4 * 96);
    return page.sheetCount() == 1 && page.scale() == 1;
}

/// The numbers of the boxes that a page labels, in the order in which they stand. Numbers of rows are right-aligned.
inline std::vector<int> boxNumbers(const QString &page)
{
    static const QRegularExpression label("class=\"Naglowek\">(\\d+)\\.");
    std::vector<int> numbers;
    for (const QString &line : page.split('\n'))
        if (!line.contains("align=right"))
            for (auto it = label.globalMatch(line); it.hasNext();)
                numbers.push_back(it.next().captured(1).toInt());
    return numbers;
}
