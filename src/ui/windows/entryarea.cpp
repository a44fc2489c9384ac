#include "ui/windows/entryarea.h"

#include <QApplication>
#include <QKeyEvent>

EntryArea::EntryArea(QWidget *entry)
{
    setWidget(entry);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    for (QWidget *part : {entry, viewport()})
        part->setAutoFillBackground(false); // that of the page
    limitWidth();
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, const QWidget *now) {
        if (now && widget()->isAncestorOf(now))
            ensureWidgetVisible(const_cast<QWidget *>(now), 8, 8);
    });
}

void EntryArea::keyPressEvent(QKeyEvent *event)
{
    event->ignore();
}

bool EntryArea::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == widget() && event->type() == QEvent::LayoutRequest) {
        limitWidth();
        updateGeometry(); // the entry wants another size
        if (const int before = std::exchange(m_height, widget()->sizeHint().height()); m_height > before)
            Q_EMIT grown();
    }
    return QScrollArea::eventFilter(watched, event);
}

void EntryArea::limitWidth()
{
    const int usual = logicalDpiX() * 9; // inches
    m_widest = std::max({m_widest, widget()->sizeHint().width(), usual});
    widget()->setMaximumWidth(m_widest);
}
