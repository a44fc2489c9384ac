#pragma once

#include "base/codepages.h"
#include "base/files.h"
#include "print/printout.h"
#include <QRegularExpression>

/// What the page files of a list say, each from its body on: a line for each row, with "|" behind every cell.
inline QStringList printedPages(const Printout &printout)
{
    QStringList pages;
    for (const PrintoutPage &page : printout.documents().front().pages) {
        QString html = decodeWin1250(readFile(page.written())).section("<BODY>", 1);
        html.remove(QRegularExpression("\r\n *")).replace("</TD>", "|");
        QStringList lines;
        for (const QString &line : html.split(QRegularExpression("</TR>|</DIV>|<BR>")))
            lines.append(plainText(line).replace(u'\u00a0', u' ').replace("| |", "||").trimmed());
        lines.removeAll(QString());
        pages.append(lines.join(u'\n'));
    }
    return pages;
}
