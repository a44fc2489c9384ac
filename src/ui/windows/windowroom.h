#pragma once

#include <QMargins>
#include <QRect>

class QScreen;
class QWidget;

// Where windows may stand: whole on their screen, and beside the main one, which stays in sight.

/// The screen above or below the main window, for a window that is `height` high with its frame. All of the screen
/// where that is too little.
QRect roomFor(int height, const QScreen &screen);
/// The window moved into the room, and cut where it is larger.
QRect standingIn(const QRect &room, QRect window);
/// What the desktop draws around a window; until it has done so, what it draws around the program's others.
QMargins frameOf(const QWidget &window);
/// Also where it was minimized: otherwise it would stay so.
void showOnTop(QWidget &window);
