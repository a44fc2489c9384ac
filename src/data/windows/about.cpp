#include "data/windows/about.h"

#include "base/files.h"
#include "core/session.h"
#include "core/settings.h"
#include <QApplication>
#include <QBoxLayout>
#include <QDateTime>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QLabel>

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
    auto *top = new QHBoxLayout;
    top->addWidget(picture);
    top->addWidget(name, 1);

    auto *updates = new QGroupBox("Aktualizacje");
    auto *lines = new QVBoxLayout(updates);
    lines->addWidget(new QLabel("program: " + version + " " + dateOf(program, "HH:mm:ss")));
    lines->addWidget(new QLabel("instrukcja obsługi: "
                                + dateOf(session().binFile(QCoreApplication::applicationName() + ".pdf"), "HH:mm")));

    auto *layout = new QVBoxLayout(this);
    layout->addLayout(top);
    layout->addWidget(updates);
    const auto addLink = [&](const QString &target, const QString &text) {
        auto *link = new QLabel("<a href='" + target.toHtmlEscaped() + "'>" + text.toHtmlEscaped() + "</a>");
        link->setOpenExternalLinks(true);
        layout->addWidget(link);
    };
    if (const QString site = ProgIniReadString(u"Serwis", u"Strona"); !site.isEmpty())
        addLink(site, site);
    if (const QString email = ProgIniReadString(u"Serwis", u"Email"); !email.isEmpty())
        addLink("mailto:" + email, email);
    auto *buttons = new QDialogButtonBox;
    buttons->addButton("OK", QDialogButtonBox::AcceptRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    layout->addWidget(buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
}
