#include "data/windows/about.h"

#include "base/files.h"
#include "core/administratorsini.h"
#include "core/sharedfiles.h"
#include "network/windows/onlineservice.h"
#include "ui/controls/guarded.h"
#include <QApplication>
#include <QBoxLayout>
#include <QDesktopServices>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QLabel>
#include <QUrl>

/// "z dnia 10-05-2024 godz. 08:00", or "?" for a file that isn't there.
static QString dateOf(const QString &file, const QString &timeFormat)
{
    const QFileInfo info(findPath(file));
    return info.exists() ? info.lastModified().toString("'z dnia' dd-MM-yyyy 'godz.' " + timeFormat) : QString("?");
}

TAboutF::TAboutF(QWidget *parent) : QDialog(parent)
{
    setObjectName("AboutF");
    setWindowTitle("O PROGRAMIE ...");
    const QString program = QCoreApplication::applicationFilePath();
    const QString version = QCoreApplication::applicationVersion();

    auto *picture = new QLabel;
    picture->setPixmap(QApplication::windowIcon().pixmap(64, 64));
    auto *name = new QLabel("<b style='font-size:x-large'>" + QCoreApplication::applicationName() + "</b><br>Wersja nr "
                            + version + " z dnia " + QFileInfo(program).lastModified().toString("dd-MM-yyyy"));
    name->setTextFormat(Qt::RichText);
    auto *top = new QHBoxLayout;
    top->addWidget(picture);
    top->addWidget(name, 1);

    auto *updates = new QGroupBox("Aktualizacje");
    auto *lines = new QVBoxLayout(updates);
    lines->addWidget(new QLabel("program: " + version + " " + dateOf(program, "HH:mm:ss")));
    lines->addWidget(new QLabel("instrukcja obsługi: "
                                + dateOf(sharedFileOnDisk(QCoreApplication::applicationName() + ".pdf"), "HH:mm")));

    auto *layout = new QVBoxLayout(this);
    layout->addLayout(top);
    layout->addWidget(updates);
    const auto addLink = [&](const QString &text, const std::function<void()> &open) {
        auto *link = new QLabel("<a href='#'>" + text.toHtmlEscaped() + "</a>");
        link->setTextFormat(Qt::RichText);
        connect(link, &QLabel::linkActivated, this, [open] { guarded(open); });
        layout->addWidget(link);
    };
    if (hasWebPage("Strona"))
        addLink(administratorsIniReadString(u"Serwis", u"Strona"), [] { openWebPage("Strona"); });
    if (const QString email = administratorsIniReadString(u"Serwis", u"Email"); !email.isEmpty())
        addLink(email, [email] {
            QUrl letter; // its path is the address, whatever stands there: no text and no file to send
            letter.setScheme("mailto");
            letter.setPath(email);
            QDesktopServices::openUrl(letter);
        });
    auto *buttons = new QDialogButtonBox;
    buttons->addButton("OK", QDialogButtonBox::AcceptRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    layout->addWidget(buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
}
