#include "data/windows/help.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/sharedfiles.h"
#include <QApplication>
#include <QDesktopServices>
#include <QDialog>
#include <QDir>
#include <QPointer>
#include <QRegularExpression>
#include <QScrollBar>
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
    layout->addWidget(page);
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
