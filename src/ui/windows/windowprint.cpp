#include "ui/windows/windowprint.h"

#include "base/errors.h"
#include "core/messages.h"
#include <QPainter>
#include <QPixmap>
#include <QPrinter>
#include <QPrinterInfo>
#include <QWidget>

void printWindow(QWidget &window, const QString &what)
{
    if (!userAgrees("Zostanie wydrukowane " + what + " na domyślnej drukarce. Kontynuować?"))
        return;
    const QPrinterInfo byDefault = QPrinterInfo::defaultPrinter();
    if (byDefault.isNull())
        throw Error("Błąd drukowania");
    QPrinter printer(byDefault, QPrinter::HighResolution);
    printer.setDocName(window.windowTitle());
    printPicture(window.grab(), printer);
}

void printPicture(const QPixmap &picture, QPagedPaintDevice &page)
{
    QPainter painter;
    if (!painter.begin(&page))
        throw Error("Błąd drukowania");
    const QSizeF paper(page.width(), page.height());
    const QSizeF onScreen = picture.deviceIndependentSize() * page.logicalDpiX() / 96.0;
    const bool fits = onScreen.width() <= paper.width() && onScreen.height() <= paper.height();
    const QSizeF size = fits ? onScreen : onScreen.scaled(paper, Qt::KeepAspectRatio);
    painter.drawPixmap(QRectF(QPointF(), size), picture, picture.rect());
}
