#include "print/printout.h"
#include "base/errors.h"
#include "base/systemreason.h"
#include "core/datamodule.h"
#include "core/session.h"
#include "core/settings.h"
#include "print/page.h"
#include <QDir>
#include <QFile>
#include <algorithm>
#include <utility>

namespace {

PrintoutViewer *currentViewer = nullptr;

} // namespace

QString PrintoutDocument::entry() const
{
    const QString mark = QString("[%1]").arg(number, 4, 10, QChar(u'0'));
    return title.isEmpty() ? mark : mark + u' ' + title;
}

const QString &PrintoutPage::written() const
{
    if (text && !QFile::exists(file))
        writePageFile(file, text());
    return file;
}

QMarginsF SheetFrame::margins(const PageSettings &settings) const
{
    constexpr double millimetre = 96 / 25.4;
    constexpr double paperEdge = 4 * millimetre; // printers can't print nearer
    QMarginsF margins =
        QMarginsF(settings.leftMargin, settings.topMargin, settings.rightMargin, settings.bottomMargin) * millimetre;
    if (header)
        margins.setTop(std::max(margins.top(), paperEdge + headerHeight + gap));
    if (footer)
        margins.setBottom(std::max(margins.bottom(), paperEdge + footerHeight + gap));
    return margins;
}

Printout::Printout(int kind, PageSettings proposed)
    : kind(kind), defaults(std::move(proposed)),
      noPictures(ProgIniReadBool(u"Wydruki HTML", u"NieUzywajObrazkow", false)),
      m_folder(std::make_unique<QTemporaryDir>(session().tempFolder.isEmpty() ? QDir::tempPath() + "/druk-XXXXXX"
                                                                              : session().tempFolder + "/druk-XXXXXX"))
{
    DataModules::finishPutOff();
    if (!m_folder->isValid())
        throw Error(ErrorKind::FileError, systemReason(m_folder->errorString()));
    defaults.colours.palette = HtmlPalette();
    CheckOrientation(kind, defaults.landscape);
    CheckFontSize(kind, defaults.fontSize);
    settings = LoadPrintSettings(kind, defaults);
    CheckOrientation(kind, settings.landscape);
    CheckFontSize(kind, settings.fontSize);
}

int Printout::addDocument(const QString &title)
{
    const auto last = std::find_if(m_documents.rbegin(), m_documents.rend(), [](auto &d) { return d.listed; });
    PrintoutDocument &added = document(last == m_documents.rend() ? 1 : last->number + 1);
    added.title = title;
    added.listed = true;
    return added.number;
}

PrintoutDocument &Printout::document(int number)
{
    const auto at = std::lower_bound(m_documents.begin(), m_documents.end(), number,
                                     [](const PrintoutDocument &d, int n) { return d.number < n; });
    if (at != m_documents.end() && at->number == number)
        return *at;
    PrintoutDocument document;
    document.number = number;
    return *m_documents.insert(at, std::move(document));
}

bool Printout::hasPageList() const
{
    return std::any_of(m_documents.begin(), m_documents.end(), [](const PrintoutDocument &d) { return d.listed; });
}

bool Printout::isSeries() const
{
    return hasPageList()
        && (!recipients.isEmpty()
            || std::ranges::none_of(m_documents, [](const PrintoutDocument &one) { return one.name.isEmpty(); }));
}

QString Printout::documentName(int place) const
{
    const QString whole = fileName.isEmpty() ? name() : fileName;
    if (place < 0)
        return whole;
    const PrintoutDocument &document = m_documents[size_t(place)];
    const QString page = document.pages.empty() ? QString() : document.pages.front().title.simplified();
    return !document.name.isEmpty() ? document.name : page.isEmpty() ? whole : page;
}

QString Printout::pageFile(const QString &prefix, int document, int page) const
{
    return QString("%1/%2%3%4.htm").arg(workFolder(), prefix).arg(document, 4, 10, QChar(u'0')).arg(page);
}

QString Printout::firstFile() const
{
    for (const PrintoutDocument &d : m_documents)
        if (!d.pages.empty())
            return d.pages.front().written();
    return {};
}

void Printout::addLater(const QString &prefix, int document, int page, const QString &title,
                        std::function<QString()> text)
{
    this->document(document).pages.push_back({pageFile(prefix, document, page), title, {}, std::move(text)});
}

PrintoutViewer *setPrintoutViewer(PrintoutViewer *viewer)
{
    return std::exchange(currentViewer, viewer);
}

void ShowPrintout(Printout printout)
{
    if (currentViewer)
        currentViewer->show(std::move(printout));
}

void PrintAtOnce(Printout printout)
{
    if (currentViewer)
        currentViewer->print(std::move(printout));
}
