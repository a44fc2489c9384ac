#include "data/windows/help.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/sharedfiles.h"
#include "ui/windows/windowroom.h"
#include <QApplication>
#include <QDesktopServices>
#include <QDialog>
#include <QDir>
#include <QLineEdit>
#include <QPointer>
#include <QRegularExpression>
#include <QScrollBar>
#include <QShortcut>
#include <QTextBrowser>
#include <QTextFrame>
#include <QUrl>
#include <QVBoxLayout>

namespace {

/// What the help tells about one subject, wherever it stands in the modules' pages.
struct Chapter {
    QString name;
    QString text;
    QStringList headings; ///< each leads to its paragraph
};

/// A page names the chapter of what follows: `<h2>Kasa i przelewy</h2>`.
QList<Chapter> helpChapters()
{
    static const QRegularExpression heading(R"~(<h3><a name="([^"]+)">.*?</a>([^<]+)</h3>)~");
    QStringList pages = QDir(":/help").entryList();
    pages.move(pages.indexOf("data.html"), 0); // the general one
    QList<Chapter> chapters;
    for (const QString &page : pages)
        for (const QString &part : QString::fromUtf8(readFile(":/help/" + page)).split("<h2>", Qt::SkipEmptyParts)) {
            const QString name = part.section("</h2>", 0, 0), text = part.section("</h2>", 1);
            auto chapter = std::ranges::find(chapters, name, &Chapter::name);
            if (chapter == chapters.end())
                chapter = chapters.insert(chapters.end(), {name});
            chapter->text += text;
            for (const QRegularExpressionMatch &found : heading.globalMatch(text))
                chapter->headings << "<a href=\"#" + found.captured(1) + "\">" + found.captured(2) + "</a>";
        }
    return chapters;
}

/// The chapters in three columns of about the same height, and their texts below.
QString helpPage()
{
    const QList<Chapter> chapters = helpChapters();
    const auto linesOf = [](const Chapter &chapter) { return int(chapter.headings.size()) + 2; };
    int all = 0, before = 0, column = -1;
    for (const Chapter &chapter : chapters)
        all += linesOf(chapter);
    QString contents, text;
    for (const Chapter &chapter : chapters) {
        const int middle = before + linesOf(chapter) / 2;
        before += linesOf(chapter);
        if (std::exchange(column, middle * 3 / all) != column)
            contents += "<td width=\"33%\">";
        contents += "<p><b>" + chapter.name + "</b><br>" + chapter.headings.join("<br>") + "</p>";
        text += "<h2>" + chapter.name + "</h2>" + chapter.text;
    }
    return "<table width=\"100%\"><tr>" + contents + "</tr></table>" + text;
}

} // namespace

/// Goes on from what was found last, and after the end from the beginning. It stands in the middle, to be read on.
static void findIn(QTextBrowser &page, const QString &text)
{
    if (!page.find(text)) {
        page.moveCursor(QTextCursor::Start);
        if (!page.find(text))
            return;
    }
    QScrollBar *down = page.verticalScrollBar();
    down->setValue(down->value() + page.cursorRect().center().y() - page.viewport()->height() / 2);
}

static QLineEdit *makeSearch(QTextBrowser &page)
{
    QPalette found = page.palette(); // strongly marked while the keyboard is in the search
    for (const auto role : {QPalette::Highlight, QPalette::HighlightedText})
        found.setBrush(QPalette::Inactive, role, found.brush(QPalette::Active, role));
    page.setPalette(found);
    auto *search = new QLineEdit;
    search->setPlaceholderText("Szukaj (Ctrl+F), dalej Enter");
    search->setClearButtonEnabled(true);
    QObject::connect(search, &QLineEdit::textEdited, &page, [&page](const QString &text) {
        QTextCursor begin = page.textCursor();
        begin.setPosition(begin.selectionStart()); // a longer word may stand there, too
        page.setTextCursor(begin);
        findIn(page, text);
    });
    QObject::connect(search, &QLineEdit::returnPressed, &page, [&page, search] { findIn(page, search->text()); });
    return search;
}

QWidget *helpWindow()
{
    Q_INIT_RESOURCE(help);
    static QPointer<QDialog> window;
    QWidget *owner = QApplication::activeModalWidget(); // which keeps the user from windows that are not its own
    if (window && (!owner || window->parentWidget() == owner))
        return window;
    delete window;
    window = new QDialog(owner);
    window->setObjectName("Help");
    window->setWindowTitle("Pomoc");
    auto *page = new QTextBrowser;
    page->document()->setDefaultStyleSheet("pre { white-space: pre-wrap; }");
    page->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff); // tables are a pixel wider than their room
    page->setHtml(helpPage());
    auto *layout = new QVBoxLayout(window);
    layout->setContentsMargins(4, 4, 4, 4);
    auto *search = makeSearch(*page);
    layout->addWidget(search);
    layout->addWidget(page);
    page->setFocus();
    QObject::connect(new QShortcut(QKeySequence::Find, window), &QShortcut::activated, search, [search] {
        search->setFocus();
        search->selectAll();
    });
    window->resize(page->fontMetrics().averageCharWidth() * 110, page->fontMetrics().lineSpacing() * 34);
    return window;
}

void showHelp(const QString &topic)
{
    QWidget *window = helpWindow();
    window->show();
    showOnTop(*window);
    auto *page = window->findChild<QTextBrowser *>();
    QTextFrameFormat whole = page->document()->rootFrame()->frameFormat();
    whole.setBottomMargin(page->viewport()->height()); // so that the last paragraphs can stand at the top, too
    page->document()->rootFrame()->setFrameFormat(whole);
    page->verticalScrollBar()->setValue(0); // for a topic without a section of its own
    page->scrollToAnchor(topic);
}

static QString printableManual()
{
    return QCoreApplication::applicationName() + ".pdf";
}

bool hasPrintableManual()
{
    return hasSharedFile(printableManual());
}

void openPrintableManual()
{
    const QString file = sharedFileOnDisk(printableManual());
    if (file.isEmpty())
        throw Error("Brak pliku " + printableManual());
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(file)))
        throw Error("Odczytanie pliku " + file + " zawierającego instrukcję obsługi do wydrukowania jest niemożliwe.");
}
