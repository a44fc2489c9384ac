/*
 * Builds a printed HTML page line by line and writes it out as Windows-1250 bytes. A caller goes
 * through head, its own style sheet, body and the content in this order; end closes the page, and
 * save passes the whole text to writePageFile, which encodes it with pageBytes. The printout
 * learns of a page only after its file is written, so a failed write leaves the list of pages as
 * it was.
 */
#include "print/page.h"
#include "base/codepages.h"
#include "base/errors.h"
#include "base/systemreason.h"
#include <QFile>
#include <algorithm>

Page::Page(Printout &printout, const QString &prefix, int document, int page)
    : PageText(printout.settings.colours), m_printout(printout), m_document(document),
      m_file(printout.pageFile(prefix, document, page))
{
}

void PageText::head(const Html &title)
{
    // Kept as plain text because save() tests how the title begins and which character ends it.
    m_title = plainText(title.text());
    line("<HTML>");
    line("<HEAD>");
    line("  <META HTTP-EQUIV=\"content-type\" CONTENT=\"text/html; charset=windows-1250\">");
    line(Html("  <TITLE>") + title + "</TITLE>");
}

void PageText::body()
{
    line("</HEAD>");
    line("<BODY>");
}

void PageText::line(const Html &text)
{
    m_text += text.text();
    m_text += QStringLiteral("\r\n");
}

// Empty values are left out, and so are spans of 1. Values go in as they are, so css, id and style
// must hold no quotation marks.
Html PageText::tag(const Cell &cell) const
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

void PageText::cell(const Cell &cell, const Html &content)
{
    line(Html("    ") + tag(cell) + content + "</TD>");
}

void writePageFile(const QString &path, const QString &html)
{
    QFile file(path);
    const QByteArray bytes = pageBytes(html);
    // QFile buffers what it is given, so a full disk may show only in flush().
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush()) {
        // Taken before remove(), which works on the same file object and can replace its error.
        const QString reason = systemReason(file.errorString());
        file.remove(); // half a page would pass for a whole one
        throw Error(ErrorKind::FileError, "Nie można zapisać strony wydruku: " + reason);
    }
}

QString PageText::end()
{
    line("</BODY>");
    line("</HTML>");
    return m_text;
}

QString Page::save()
{
    // end() appends the closing lines to the text itself, so a page is saved once.
    writePageFile(m_file, end());
    PrintoutPage written{m_file, title(), {}};
    // For these titles a last character of 2 sets landscape and another one upright. With other
    // titles it stays unset, and the printout's settings decide.
    if (title().startsWith("VAT-ZD") || title().startsWith("AKC-WW"))
        written.landscape = title().endsWith(u'2');
    std::vector<PrintoutPage> &pages = m_printout.document(m_document).pages;
    // A file saved again replaces its entry, so it keeps its place and isn't printed twice.
    const auto same = std::find_if(pages.begin(), pages.end(), [this](auto &page) { return page.file == m_file; });
    if (same == pages.end())
        pages.push_back(written);
    else
        *same = written;
    return m_file;
}

Html div(const char *css, const Html &text)
{
    return Html::markup("<DIV class=\"" + QString(css) + "\">") + text + "</DIV>";
}

QByteArray pageBytes(const QString &html)
{
    QByteArray bytes = encodeWin1250(html);
    if (decodeWin1250(bytes) == html)
        return bytes;
    QString plain;
    // Whole code points, not UTF-16 halves: U+1F600 becomes one reference with the number 128512.
    for (const uint c : html.toUcs4()) {
        const QString character = QString::fromUcs4(reinterpret_cast<const char32_t *>(&c), 1);
        if (c < 0x80 || decodeWin1250(encodeWin1250(character)) == character)
            plain += character;
        else
            plain += QString("&#%1;").arg(c);
    }
    return encodeWin1250(plain);
}
