#pragma once

#include <QRect>
#include <QScreen>
#include <QWidget>

/// Where what drops down from a control opens: below it, above it where the screen ends there, and always whole.
inline QRect dropPlace(const QWidget &control, const QSize &size, Qt::Edge from = Qt::LeftEdge)
{
    const QRect screen = control.screen()->availableGeometry();
    const QRect above(control.mapToGlobal(QPoint()), control.size());
    QRect place(above.bottomLeft() + QPoint(0, 1), size);
    if (from == Qt::RightEdge)
        place.moveRight(above.right());
    if (place.bottom() > screen.bottom())
        place.moveBottom(above.top() - 1);
    place.moveRight(std::min(place.right(), screen.right()));
    place.moveTopLeft({std::max(place.left(), screen.left()), std::max(place.top(), screen.top())});
    return place;
}
