#include "ui/controls/controlnote.h"

#include <QEvent>
#include <QToolTip>

ControlNote::ControlNote(QWidget &control, const QString &text)
    : QLabel(text, control.parentWidget()), m_control(control)
{
    setObjectName("ControlNote");
    setTextFormat(Qt::PlainText);
    setPalette(QToolTip::palette());
    setForegroundRole(QPalette::ToolTipText);
    setBackgroundRole(QPalette::ToolTipBase);
    setAutoFillBackground(true);
    setFrameShape(QFrame::Box);
    setMargin(3);
    control.installEventFilter(this);
    place();
    show();
}

/// At the right, where that is free, else above: the next field, into which the user is typing, stays in sight.
void ControlNote::place()
{
    adjustSize();
    const QWidget &page = *parentWidget();
    const QRect control = m_control.geometry();
    QRect at(control.right() + 6, control.center().y() - height() / 2, width(), height());
    bool isFree = at.right() <= page.width();
    for (const QWidget *other : page.findChildren<QWidget *>(Qt::FindDirectChildrenOnly))
        isFree = isFree && (other == this || !other->isVisible() || !other->geometry().intersects(at));
    if (!isFree)
        at.moveTo(std::max(std::min(control.left(), page.width() - width()), 0),
                  std::max(control.top() - height() - 1, 0));
    move(at.topLeft());
    raise();
}

bool ControlNote::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Hide)
        hide();
    else if (event->type() == QEvent::Move || event->type() == QEvent::Resize)
        place();
    return false;
}
