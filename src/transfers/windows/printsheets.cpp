#include "transfers/windows/printsheets.h"

#include "core/messages.h"
#include "core/session.h"
#include "print/paper/queue.h"
#include "print/windows/askpdff.h"
#include "print/windows/browsef.h"
#include "print/windows/printersetup.h"
#include "print/windows/sheetview.h"
#include "ui/controls/guarded.h"
#include <QBoxLayout>
#include <QLabel>
#include <QPrinterInfo>
#include <QPushButton>
#include <QTemporaryDir>

void printSheets(const TransferSheets &sheets, const QString &title, QWidget *parent)
{
    if (!sheets.leftOut.isEmpty())
        WarningMsg("Te przelewy nie zostaną teraz wydrukowane:\r\n\r\n" + sheets.leftOut.join("\r\n"));
    if (!sheets.sheets.isEmpty())
        SheetsPreview(sheets, title, parent).exec();
}

SheetsPreview::SheetsPreview(const TransferSheets &sheets, const QString &title, QWidget *parent)
    : QDialog(parent), m_sheets(sheets)
{
    setObjectName("SheetsPreview");
    setWindowTitle(title);
    auto *view = new SheetView;
    constexpr double millimetre = 96 / 25.4;
    view->setSheets(int(sheets.sheets.size()), sheets.paper * millimetre,
                    [this](QPainter &painter, int sheet) { m_sheets.paint(painter, sheet, millimetre); });
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(view, 1);
    auto *buttons = new QHBoxLayout;
    layout->addLayout(buttons);
    buttons->addWidget(new QLabel(QString("Papier: %1 × %2 mm").arg(sheets.paper.width()).arg(sheets.paper.height())));
    buttons->addStretch();
    auto *printing = commandButton("&Drukuj", [this] { print(); });
    buttons->addWidget(printing);
    buttons->addWidget(commandButton("Zapisz &PDF", [this] { savePdf(); }));
    buttons->addWidget(commandButton("&Zamknij", [this] { reject(); }));
    resize(760, 640);
    printing->setFocus();
}

void SheetsPreview::savePdf()
{
    if (const QString file = askPdfFile(savingFolder() + '/' + windowTitle() + ".pdf", this); !file.isEmpty())
        m_sheets.writePdf(file, windowTitle());
}

/// The paper is that of the form: a printer that scales it would miss the boxes.
void SheetsPreview::print()
{
    PrinterSetup setup(PrinterSettings(QPrinterInfo::defaultPrinterName()), this);
    if (setup.exec() != QDialog::Accepted)
        return;
    const PrinterSettings printer = setup.settings();
    if (printer.name == pdfPrinter)
        return savePdf();
    const QTemporaryDir folder;
    const QString file = folder.filePath("przelewy.pdf");
    m_sheets.writePdf(file, windowTitle());
    const QSizeF upright(std::min(m_sheets.paper.width(), m_sheets.paper.height()),
                         std::max(m_sheets.paper.width(), m_sheets.paper.height()));
    sendToQueue(file, {printer.name, windowTitle(), upright});
    accept();
}
