#pragma once

#include <QApplication>

/// The plain arrow while a dialog waits for the user, also in the middle of long work.
class ArrowMeanwhile {
public:
    ArrowMeanwhile() { QApplication::setOverrideCursor(Qt::ArrowCursor); }
    ~ArrowMeanwhile() { QApplication::restoreOverrideCursor(); }
    ArrowMeanwhile(const ArrowMeanwhile &) = delete;
    ArrowMeanwhile &operator=(const ArrowMeanwhile &) = delete;
};
