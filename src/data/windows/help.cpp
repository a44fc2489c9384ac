#include "data/windows/help.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/session.h"
#include <QApplication>
#include <QDesktopServices>
#include <QDialog>
#include <QPointer>
#include <QScrollBar>
#include <QTextBrowser>
#include <QUrl>
#include <QVBoxLayout>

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
    page->setHtml(QString::fromUtf8(readFile(":/help/pomoc.html")));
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
    return findPath(session().binFile(QCoreApplication::applicationName() + ".pdf"));
}

bool hasPrintableManual()
{
    return pathExists(printableManual());
}

void OpenPrintableManual()
{
    const QString file = printableManual();
    if (!pathExists(file))
        throw Error("Brak pliku " + file);
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(file)))
        throw Error("Odczytanie pliku " + file + " zawierającego instrukcję obsługi do wydrukowania jest niemożliwe.");
}
