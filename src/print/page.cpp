#include "print/page.h"
#include "base/errors.h"
#include <QSaveFile>

Page::Page(Printout &printout, const QString &prefix, int document, int page)
    : m_printout(printout), m_document(document), m_file(printout.pageFile(prefix, document, page))
{
}

void Page::head(const Html &title)
{
    line("<HTML>");
    line("<HEAD>");
    line("  <META HTTP-EQUIV=\"content-type\" CONTENT=\"text/html; charset=windows-1250\">");
    line(Html("  <TITLE>") + title + "</TITLE>");
}

void Page::body()
{
    line("</HEAD>");
    line("<BODY>");
}

void Page::line(const Html &text)
{
    m_text += text.text();
    m_text += QStringLiteral("\r\n");
}

Html Page::tag(const Cell &cell) const
{
    QString tag = "<TD";
    const auto quoted = [&tag](const char *name, const QString &value) {
        if (!value.isEmpty())
            tag += u' ' + QString(name) + "=\"" + value + u'"';
    };
    // Spans, sizes and alignment stay unquoted: printing on dot-matrix printers reads them so.
    const auto plain = [&tag](const char *name, const QString &value) {
        if (!value.isEmpty())
            tag += u' ' + QString(name) + u'=' + value;
    };
    quoted("class", cell.css);
    quoted("id", cell.id);
    plain("colspan", cell.colspan > 1 ? QString::number(cell.colspan) : QString());
    plain("rowspan", cell.rowspan > 1 ? QString::number(cell.rowspan) : QString());
    plain("width", cell.width);
    plain("height", cell.height);
    plain("align", cell.align);
    plain("valign", cell.valign);
    quoted("style", cell.style);
    return Html::markup(tag + colours().attribute(cell.bg).text() + u'>');
}

void Page::cell(const Cell &cell, const Html &content)
{
    line(Html("    ") + tag(cell) + content + "</TD>");
}

QString Page::save()
{
    line("</BODY>");
    line("</HTML>");
    QSaveFile file(m_file);
    if (!file.open(QIODevice::WriteOnly) || file.write(pageBytes(m_text)) < 0 || !file.commit())
        throw Error(ErrorKind::FileError, file.errorString());
    QStringList &files = m_printout.document(m_document).pageFiles;
    if (!files.contains(m_file))
        files += m_file;
    return m_file;
}

Html div(const char *css, const Html &text)
{
    return Html::markup("<DIV class=\"" + QString(css) + "\">") + text + "</DIV>";
}

QByteArray pageBytes(const QString &html)
{
    // The upper half of Windows-1250; U+FFFD where it has no character.
    static const QString upper = QStringLiteral(
        "\u20ac\ufffd\u201a\ufffd\u201e\u2026\u2020\u2021\ufffd\u2030\u0160\u2039\u015a\u0164\u017d\u0179"
        "\ufffd\u2018\u2019\u201c\u201d\u2022\u2013\u2014\ufffd\u2122\u0161\u203a\u015b\u0165\u017e\u017a"
        "\u00a0\u02c7\u02d8\u0141\u00a4\u0104\u00a6\u00a7\u00a8\u00a9\u015e\u00ab\u00ac\u00ad\u00ae\u017b"
        "\u00b0\u00b1\u02db\u0142\u00b4\u00b5\u00b6\u00b7\u00b8\u0105\u015f\u00bb\u013d\u02dd\u013e\u017c"
        "\u0154\u00c1\u00c2\u0102\u00c4\u0139\u0106\u00c7\u010c\u00c9\u0118\u00cb\u011a\u00cd\u00ce\u010e"
        "\u0110\u0143\u0147\u00d3\u00d4\u0150\u00d6\u00d7\u0158\u016e\u00da\u0170\u00dc\u00dd\u0162\u00df"
        "\u0155\u00e1\u00e2\u0103\u00e4\u013a\u0107\u00e7\u010d\u00e9\u0119\u00eb\u011b\u00ed\u00ee\u010f"
        "\u0111\u0144\u0148\u00f3\u00f4\u0151\u00f6\u00f7\u0159\u016f\u00fa\u0171\u00fc\u00fd\u0163\u02d9");
    QByteArray bytes;
    bytes.reserve(html.size());
    for (const uint c : html.toUcs4()) {
        if (c < 0x80)
            bytes += char(c);
        else if (const qsizetype place = c > 0xffff || c == 0xfffd ? -1 : upper.indexOf(QChar(c)); place >= 0)
            bytes += char(0x80 + place);
        else
            bytes += "&#" + QByteArray::number(c) + ";";
    }
    return bytes;
}
