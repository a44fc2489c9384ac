#include "ui/windows/windowroom.h"

#include "core/program.h"
#include <QApplication>
#include <QScreen>
#include <QStyle>
#include <QWindow>

QRect roomFor(int height, const QScreen &screen)
{
    const QRect whole = screen.availableGeometry();
    const QRect taken = program().mainWindow ? program().mainWindow() & whole : QRect();
    if (taken.isEmpty())
        return whole;
    const QRect below(QPoint(whole.left(), taken.bottom() + 1), whole.bottomRight());
    const QRect above(whole.topLeft(), QPoint(whole.right(), taken.top() - 1));
    const QRect &larger = below.height() >= above.height() ? below : above;
    return larger.height() >= height ? larger : whole;
}

QRect standingIn(const QRect &room, QRect window)
{
    window.setSize(window.size().boundedTo(room.size()));
    window.moveLeft(std::clamp(window.left(), room.left(), room.right() + 1 - window.width()));
    window.moveTop(std::clamp(window.top(), room.top(), room.bottom() + 1 - window.height()));
    return window;
}

static bool isDrawn(const QWidget &window)
{
    return window.windowHandle() && window.windowHandle()->isExposed();
}

QMargins frameOf(const QWidget &window)
{
    if (isDrawn(window))
        return window.windowHandle()->frameMargins();
    constexpr int edge = 6; // those that can be resized have a wider one
    for (const QWidget *other : QApplication::topLevelWidgets())
        if (isDrawn(*other) && other->windowHandle()->frameMargins().top() > 0)
            return other->windowHandle()->frameMargins() | QMargins(0, 0, 0, edge);
    return {edge, window.style()->pixelMetric(QStyle::PM_TitleBarHeight), edge, edge};
}

void showOnTop(QWidget &window)
{
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.raise();
    window.activateWindow();
}
