#include "ui/controls/controlnote.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QEvent>
#include <QPointer>
#include <QStackedWidget>
#include <QToolTip>

/// What moves with the control, and has room around it: the page behind a tab, the area that scrolls, or the window.
static QWidget *pageOf(const QWidget &control)
{
    QWidget *page = control.parentWidget();
    while (!page->isWindow() && !qobject_cast<QStackedWidget *>(page->parentWidget())
           && !qobject_cast<QAbstractScrollArea *>(page->parentWidget()->parentWidget()))
        page = page->parentWidget();
    return page;
}

ControlNote::ControlNote(QWidget &control, const QString &text) : QLabel(text, pageOf(control)), m_control(control)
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
    connect(qApp, &QApplication::focusChanged, this, [this, there = QPointer(&control)] {
        if (there && isVisible())
            place();
    });
    place();
    show();
}

/// At the right, where that is free. Else above, below, or below the field into which the user is typing: never over
/// it.
void ControlNote::place()
{
    const QWidget &page = *parentWidget();
    setWordWrap(false);
    adjustSize();
    if (width() > page.width()) {
        setWordWrap(true);
        resize(page.width(), heightForWidth(page.width()));
    }
    const auto placeOf = [&](const QWidget &part) { return QRect(part.mapTo(&page, QPoint()), part.size()); };
    const QRect control = placeOf(m_control);
    QRect at(control.right() + 6, control.center().y() - height() / 2, width(), height());
    bool isFree = at.right() <= page.width();
    for (const QWidget *other : page.findChildren<QWidget *>())
        isFree = isFree
            && (other == this || !other->isVisible() || other->isAncestorOf(&m_control)
                || !placeOf(*other).intersects(at));
    if (!isFree) {
        const QWidget *focused = page.focusWidget();
        const QRect typed = focused && !focused->isAncestorOf(&m_control) ? placeOf(*focused) : control;
        at.moveLeft(std::max(std::min(control.left(), page.width() - width()), 0));
        for (const int top : {control.top() - height() - 1, control.bottom() + 1, typed.bottom() + 1}) {
            at.moveTop(top);
            if (top >= 0 && !at.intersects(typed))
                break;
        }
    }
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
