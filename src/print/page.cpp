#include "print/page.h"
#include "base/codepages.h"
#include "base/errors.h"
#include "base/systemreason.h"
#include <QFile>
#include <algorithm>

Page::Page(Printout &printout, const QString &prefix, int document, int page)
    : m_printout(printout), m_document(document), m_page{printout.pageFile(prefix, document, page), {}, {}}
{
}

void Page::head(const Html &title)
{
    m_page.title = plainText(title.text());
    if (m_page.title.startsWith("VAT-ZD") || m_page.title.startsWith("AKC-WW"))
        m_page.landscape = m_page.title.endsWith(u'2');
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

void writePageFile(const QString &path, const QString &html)
{
    QFile file(path);
    const QByteArray bytes = pageBytes(html);
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush())
        throw Error(ErrorKind::FileError, "Nie można zapisać strony wydruku: " + systemReason(file.errorString()));
}

QString Page::save()
{
    line("</BODY>");
    line("</HTML>");
    writePageFile(m_page.file, m_text);
    std::vector<PrintoutPage> &pages = m_printout.document(m_document).pages;
    const auto same = std::find_if(pages.begin(), pages.end(), [this](auto &page) { return page.file == m_page.file; });
    if (same == pages.end())
        pages.push_back(m_page);
    else
        *same = m_page;
    return m_page.file;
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
    for (const uint c : html.toUcs4()) {
        const QString character = QString::fromUcs4(reinterpret_cast<const char32_t *>(&c), 1);
        if (c < 0x80 || decodeWin1250(encodeWin1250(character)) == character)
            plain += character;
        else
            plain += QString("&#%1;").arg(c);
    }
    return encodeWin1250(plain);
}
