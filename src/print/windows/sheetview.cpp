/*
 * Paints sheets in a scrolling column, at a zoom that is either chosen or fitted to the window. A
 * stored m_zoom of 0 means fitted, and zoom() then works out the real value from the viewport on
 * each call. whole() and the painting build on zoom(), and setBars() must run after anything that
 * changes the size of the whole. The content comes from the function given to setSheets, called
 * for each sheet that needs redrawing.
 */
#include "print/windows/sheetview.h"
#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>
#include <algorithm>
#include <cmath>

namespace {

constexpr int gap = 14; // around each sheet
constexpr double step = 1.2, smallest = 0.25, largest = 5;
constexpr double widestAtFirst = 1.5;

} // namespace

SheetView::SheetView(QWidget *parent) : QAbstractScrollArea(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // else it comes and goes while the width is found
    setFrameShape(QFrame::NoFrame);
}

void SheetView::setSheets(int count, QSizeF paper, std::function<void(QPainter &, int)> paint)
{
    // m_zoom is left alone, so a chosen zoom also holds for the next sheets. With a count of 0 the
    // paint function is never called and may be empty.
    m_count = count;
    m_paper = paper;
    m_paint = std::move(paint);
    setBars();
    verticalScrollBar()->setValue(0);
    viewport()->update();
    Q_EMIT zoomChanged();
}

double SheetView::zoom() const
{
    // An empty paper leaves here too, which avoids dividing by its width.
    if (m_zoom > 0 || m_paper.isEmpty())
        return std::max(m_zoom, smallest);
    // For paper 794 wide, a viewport of 1000 gives 972 / 794, about 1.22; one of 1600 would give
    // 1.98 and is held at 1.5.
    return std::clamp((viewport()->width() - 2 * gap) / m_paper.width(), smallest, widestAtFirst);
}

void SheetView::setZoom(double zoom)
{
    // The middle of the view as a share of the whole height, taken before the zoom changes. The
    // bars need their new range before the position is set from it, or the old range would cut it
    // off.
    const double middle = (verticalScrollBar()->value() + viewport()->height() / 2.0) / std::max(whole().height(), 1.0);
    m_zoom = zoom > 0 ? std::clamp(zoom, smallest, largest) : 0;
    setBars();
    verticalScrollBar()->setValue(int(middle * whole().height() - viewport()->height() / 2.0));
    viewport()->update();
    Q_EMIT zoomChanged();
}

QSizeF SheetView::whole() const
{
    return {m_paper.width() * zoom() + 2 * gap, m_count * (m_paper.height() * zoom() + gap) + gap};
}

void SheetView::setBars()
{
    const QSizeF size = whole();
    verticalScrollBar()->setRange(0, std::max(0, int(size.height()) - viewport()->height()));
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setSingleStep(40);
    horizontalScrollBar()->setRange(0, std::max(0, int(size.width()) - viewport()->width()));
    horizontalScrollBar()->setPageStep(viewport()->width());
    horizontalScrollBar()->setSingleStep(40);
}

void SheetView::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    const QColor table = palette().color(QPalette::Window).darker(112), edge = table.darker(125);
    painter.fillRect(event->rect(), table);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    const QSizeF sheet = m_paper * zoom();
    // Centred when there is room, otherwise a gap from the left edge and moved by the scroll bar.
    const int left = std::max(gap, int(viewport()->width() - sheet.width()) / 2) - horizontalScrollBar()->value();
    for (int i = 0; i < m_count; ++i) {
        const int top = int(gap + i * (sheet.height() + gap)) - verticalScrollBar()->value();
        const QRect place(QPoint(left, top), sheet.toSize());
        if (!place.intersects(event->rect()))
            continue;
        painter.fillRect(place.adjusted(-1, -1, 1, 2), edge); // a thin line around the paper, a little heavier below
        painter.fillRect(place, Qt::white);
        painter.save();
        painter.setClipRect(place);
        painter.translate(place.topLeft());
        // Lets the paint function work in 1/96 inch at any zoom; restore() undoes this and the
        // clipping before the next sheet.
        painter.scale(zoom(), zoom());
        m_paint(painter, i);
        painter.restore();
    }
}

void SheetView::resizeEvent(QResizeEvent *)
{
    setBars();
    // A fitted zoom follows the width of the window, so it may have changed though m_zoom hasn't.
    Q_EMIT zoomChanged();
}

void SheetView::wheelEvent(QWheelEvent *event)
{
    // A usual wheel notch is 120, which zooms by 1.2; a finer turn of 60 gives the square root of
    // that, about 1.095.
    if (event->modifiers() & Qt::ControlModifier)
        setZoom(zoom() * std::pow(step, event->angleDelta().y() / 120.0));
    else
        QAbstractScrollArea::wheelEvent(event);
}

void SheetView::keyPressEvent(QKeyEvent *event)
{
    if (event->modifiers() & Qt::ControlModifier) {
        switch (event->key()) {
        case Qt::Key_Plus:
        // On many keyboards + shares a key with =, so this works without Shift.
        case Qt::Key_Equal:
            return setZoom(zoom() * step);
        case Qt::Key_Minus:
            return setZoom(zoom() / step);
        case Qt::Key_0:
            return setZoom(0);
        default:
            break;
        }
    }
    // Keys with Ctrl that weren't handled above come here as well, so Ctrl+Home acts like Home.
    switch (event->key()) {
    case Qt::Key_Home:
        return verticalScrollBar()->setValue(0);
    case Qt::Key_End:
        return verticalScrollBar()->setValue(verticalScrollBar()->maximum());
    case Qt::Key_Space:
        return verticalScrollBar()->triggerAction(QScrollBar::SliderPageStepAdd);
    default:
        QAbstractScrollArea::keyPressEvent(event);
    }
}
