#include "app/splash.h"

#include "core/settings.h"
#include "core/startupstatus.h"
#include "data/windows/background.h"
#include "database/databasefolder.h"
#include <QContextMenuEvent>
#include <QMenu>
#include <QPainter>
#include <QScreen>

TSplashF::TSplashF() : QWidget(nullptr, Qt::SplashScreen | Qt::FramelessWindowHint)
{
    setObjectName("SplashF");
    setFixedSize(411, 308);
    move(screen()->geometry().center() - rect().center());
    setStartupStatusLine([this](const QString &text) {
        m_status = text;
        repaint();
    });
}

TSplashF::~TSplashF()
{
    setStartupStatusLine(nullptr);
}

void TSplashF::becomeBackground()
{
    setStartupStatusLine(nullptr);
    m_background = true;
    hide();
    setWindowFlags(Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnBottomHint | Qt::WindowDoesNotAcceptFocus);
    setFixedSize(screen()->availableSize());
    move(screen()->availableGeometry().topLeft());
}

void TSplashF::ApplyBackgroundSettings()
{
    m_picture = backgroundPicture(IniReadString(u"PMainF", u"Pulpit", 1, {}));
    const int contrast = IniReadInteger(u"PMainF", u"Kontrast", 1, 64);
    setWindowOpacity(contrast >= 1 && contrast <= 63 ? (contrast * 4 - 1) / 255.0 : 1);
    update();
}

void TSplashF::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    QLinearGradient paper(0, 0, 0, height());
    paper.setColorAt(0, "#f7f9fb");
    paper.setColorAt(1, "#d5dfe8");
    painter.fillRect(rect(), paper);
    if (m_background) {
        if (!m_picture.isNull())
            painter.drawPixmap(rect(), m_picture);
        return;
    }
    const QRect inside = rect().adjusted(28, 24, -28, -18);
    painter.fillRect(0, 0, 8, height(), QColor("#2f6f8f"));
    painter.setPen(QColor("#1f4e66"));
    QFont name = font();
    name.setPixelSize(46);
    name.setBold(true);
    painter.setFont(name);
    painter.drawText(inside, Qt::AlignVCenter | Qt::AlignLeft, ProgramName);
    name.setPixelSize(13);
    name.setBold(false);
    painter.setFont(name);
    painter.drawText(inside, Qt::AlignTop | Qt::AlignRight, "Wersja: " + ProgramVersion);
    painter.drawText(inside.translated(0, 38), Qt::AlignVCenter | Qt::AlignLeft,
                     "Księgowość małych firm i biur rachunkowych");
    painter.setPen(QColor("#48606e"));
    painter.drawText(inside, Qt::AlignBottom | Qt::AlignRight,
                     painter.fontMetrics().elidedText(m_status, Qt::ElideRight, inside.width()));
}

void TSplashF::contextMenuEvent(QContextMenuEvent *event)
{
    if (!m_background)
        return;
    QMenu menu;
    menu.addAction("Zamknij wszystkie okna", this, &TSplashF::closeWindowsAsked);
    menu.addAction("Zamknij program", this, &TSplashF::quitAsked);
    menu.addSeparator();
    QAction *shown = menu.addAction("Tło", this, &TSplashF::hideAsked);
    shown->setCheckable(true);
    shown->setChecked(true);
    menu.addAction("Ustawienia tła", this, &TSplashF::settingsAsked);
    menu.exec(event->globalPos());
}
