#pragma once

#include <QString>

class QPagedPaintDevice;
class QPixmap;
class QWidget;

/// Prints a picture of the window on the default printer, once the user agreed. `what` says in the question what is
/// printed: "okno KSIĘGA", "aktualne okno".
void printWindow(QWidget &window, const QString &what);

/// Puts the picture at the top of a page, as large as on the screen, or smaller where the page is.
void printPicture(const QPixmap &picture, QPagedPaintDevice &page);
