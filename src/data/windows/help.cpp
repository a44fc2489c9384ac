#include "data/windows/help.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/sharedfiles.h"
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
#include <QUrl>
#include <QVBoxLayout>

/// The pages of all modules, the general one first, below a list of their headings.
static QString helpPage()
{
    static const QRegularExpression heading(R"~(<h3><a name="([^"]+)">.*?</a>([^<]+)</h3>)~");
    QString text;
    for (const QString &module : QStringList{"data.html"} + QDir(":/help").entryList())
        if (module != "data.html" || text.isEmpty())
            text += QString::fromUtf8(readFile(":/help/" + module));
    QStringList contents;
    for (const QRegularExpressionMatch &found : heading.globalMatch(text))
        contents << "<a href=\"#" + found.captured(1) + "\">" + found.captured(2) + "</a>";
    return "<h2>Pomoc</h2><p>" + contents.join(" · ") + "</p>" + text;
}

/// Goes on from what was found last, and after the end from the beginning.
static void findIn(QTextBrowser &page, const QString &text)
{
    if (!page.find(text)) {
        page.moveCursor(QTextCursor::Start);
        page.find(text);
    }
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

QWidget *HelpWindow()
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
    window->resize(page->fontMetrics().averageCharWidth() * 90, page->fontMetrics().lineSpacing() * 34);
    return window;
}

void ShowHelp(const QString &topic)
{
    QWidget *window = HelpWindow();
    window->show();
    window->raise();
    window->activateWindow();
    auto *page = window->findChild<QTextBrowser *>();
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

void OpenPrintableManual()
{
    const QString file = sharedFileOnDisk(printableManual());
    if (file.isEmpty())
        throw Error("Brak pliku " + printableManual());
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(file)))
        throw Error("Odczytanie pliku " + file + " zawierającego instrukcję obsługi do wydrukowania jest niemożliwe.");
}
