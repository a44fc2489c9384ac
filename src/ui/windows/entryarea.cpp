#include "ui/windows/entryarea.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QScrollBar>

EntryArea::EntryArea(QWidget *entry)
{
    setWidget(entry);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    for (QWidget *part : {entry, viewport()})
        part->setAutoFillBackground(false); // that of the page
    limitWidth();
    connect(verticalScrollBar(), &QScrollBar::rangeChanged, this, [this] {
        if (!fillsScreen())
            return;
        updateGeometry();
        Q_EMIT grown();
    });
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, const QWidget *now) {
        if (now && widget()->isAncestorOf(now))
            ensureWidgetVisible(const_cast<QWidget *>(now), 8, 8);
    });
}

bool EntryArea::fillsScreen() const
{
    return verticalScrollBar()->maximum() > 0
        && window()->frameGeometry().height() >= screen()->availableGeometry().height();
}

QSize EntryArea::sizeHint() const
{
    return widget()->sizeHint() + QSize(fillsScreen() ? verticalScrollBar()->sizeHint().width() : 0, 0);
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
