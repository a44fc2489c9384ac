#pragma once

#include <QApplication>
#include <QKeyEvent>

// What a user does with a window. Each step ends when the window is painted.

inline void show(QWidget &window)
{
    window.show();
    window.activateWindow();
    QApplication::processEvents();
}

inline void press(QWidget &control, Qt::Key key)
{
    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
    QApplication::sendEvent(&control, &event);
    QApplication::processEvents();
}
