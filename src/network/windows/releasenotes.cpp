/*
 * Builds the dialog that compares two program versions above a page of notes given as UTF-8 HTML.
 * The page is shown by a browser that answers each request for a resource with empty data, and
 * clicks on links come back to the dialog, which decides whether to pass them to the desktop.
 */
#include "network/windows/releasenotes.h"

#include "ui/controls/guarded.h"
#include <QDesktopServices>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QTextBrowser>

namespace {

class Page : public QTextBrowser {
protected:
    QVariant loadResource(int, const QUrl &) override { return QByteArray(); } // files of this computer, perhaps
};

} // namespace

ReleaseNotes::ReleaseNotes(const QString &present, const QString &newest, bool isNewer, const QByteArray &page)
{
    setObjectName("ReleaseNotes");
    setWindowTitle("Aktualizacja programu");
    auto *form = new QFormLayout;
    auto *offered = new QLabel(newest);
    // A QLabel otherwise guesses the format, and a version text that looks like HTML would be
    // rendered as such.
    offered->setTextFormat(Qt::PlainText);
    QFont font = this->font();
    font.setBold(isNewer);
    offered->setFont(font);
    form->addRow("Używany:", new QLabel(present));
    form->addRow("Najnowszy:", offered);
    auto *notes = new Page;
    // The browser must not follow links itself; anchorClicked is still emitted, and the handler
    // below chooses by scheme.
    notes->setOpenLinks(false);
    notes->setHtml(QString::fromUtf8(page));
    connect(notes, &QTextBrowser::anchorClicked, this, [](const QUrl &link) {
        if (link.scheme() == "http" || link.scheme() == "https")
            QDesktopServices::openUrl(link);
    });
    auto *hint = new QLabel(isNewer ? "Nową wersję instaluje się tak jak inne pakiety systemu."
                                    : "Używasz najnowszej wersji programu.");
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(hint, 1);
    buttons->addWidget(commandButton("&Zamknij", [this] { accept(); }));
    auto *layout = new QVBoxLayout(this);
    layout->addLayout(form);
    layout->addWidget(notes, 1);
    layout->addLayout(buttons);
    resize(fontMetrics().averageCharWidth() * 100, fontMetrics().lineSpacing() * 26);
}
