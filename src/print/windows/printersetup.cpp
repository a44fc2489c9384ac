/*
 * Offers the system's printers and PDF, and lets the user choose one with its paper and sides.
 * PrinterSetup fills its lists through showPrinter, once for the settings it was given and again
 * whenever another printer is picked, because papers and duplex modes depend on the printer.
 * settings() builds the result from the current entries of the three lists.
 */
#include "print/windows/printersetup.h"
#include "ui/dialogs/okcancel.h"
#include <QComboBox>
#include <QFormLayout>
#include <QPageSize>
#include <QPrinterInfo>

QStringList printerNames()
{
    QStringList names = QPrinterInfo::availablePrinterNames();
    names.removeAll(pdfPrinter); // a system's printer of that name would only write files, too
    return names + QStringList(pdfPrinter);
}

PrinterSettings::PrinterSettings(const QString &printer)
    : name(printer), duplex(QPrinterInfo::printerInfo(printer).defaultDuplexMode())
{
}

const char *PrinterSettings::sides() const
{
    // These are the standard IPP keywords for "sides". Automatic duplex is taken as long edge, and
    // what is left as one-sided.
    return duplex == QPrinter::DuplexLongSide ? "two-sided-long-edge"
        : duplex == QPrinter::DuplexShortSide ? "two-sided-short-edge"
        : duplex == QPrinter::DuplexAuto      ? "two-sided-long-edge"
                                              : "one-sided";
}

PrinterSetup::PrinterSetup(const PrinterSettings &before, QWidget *parent) : QDialog(parent)
{
    setWindowTitle("Ustawienia drukarki");
    auto *rows = new QFormLayout(this);
    rows->addRow("&Drukarka", m_printers = new QComboBox);
    rows->addRow("&Papier", m_papers = new QComboBox);
    rows->addRow("D&ruk", m_sides = new QComboBox);
    m_papers->setMinimumWidth(fontMetrics().averageCharWidth() * 36);
    m_printers->addItems(printerNames());
    m_printers->setCurrentText(before.name);
    showPrinter(before);

    rows->addRow(new OkCancel(*this));
    // Connected after the lists are first filled, so that choosing the initial printer doesn't
    // replace the given settings. Later the paper is carried over to the new printer, while the
    // sides start from that printer's own default.
    connect(m_printers, &QComboBox::currentTextChanged, this, [this](const QString &name) {
        PrinterSettings chosen(name);
        chosen.paper = m_papers->currentData().toSizeF();
        showPrinter(chosen);
    });
}

void PrinterSetup::showPrinter(const PrinterSettings &settings)
{
    const QPrinterInfo printer = QPrinterInfo::printerInfo(settings.name);
    QList<QPageSize> sizes = printer.supportedPageSizes();
    // A printer that reports no sizes gets a fixed choice, so the list of papers is never empty.
    if (sizes.isEmpty())
        for (const auto id : {QPageSize::A4, QPageSize::A3, QPageSize::A5, QPageSize::B5, QPageSize::Letter,
                              QPageSize::DLE, QPageSize::C5E})
            sizes += QPageSize(id);
    m_papers->clear();
    for (const QPageSize &size : sizes) {
        const QSizeF mm = size.size(QPageSize::Millimeter);
        m_papers->addItem(QString("%1 (%2 × %3 mm)").arg(size.name()).arg(qRound(mm.width())).arg(qRound(mm.height())),
                          mm);
        // Sizes match when both differences round to 0 mm: 215.9 × 279.4 is found for a stored 216
        // × 279. If none matches, the first entry stays current.
        if (QSizeF(mm - settings.paper).toSize().isNull())
            m_papers->setCurrentIndex(m_papers->count() - 1);
    }

    m_sides->clear();
    const QList<QPrinter::DuplexMode> able = printer.supportedDuplexModes();
    // One-sided is offered even if the printer doesn't report it, so there is at least one entry.
    for (const auto &[mode, text] : {std::pair{QPrinter::DuplexNone, "jednostronny"},
                                     {QPrinter::DuplexLongSide, "dwustronny"},
                                     {QPrinter::DuplexShortSide, "dwustronny, odwracany wzdłuż krótkiego boku"}})
        if (mode == QPrinter::DuplexNone || able.contains(mode))
            m_sides->addItem(text, mode);
    // findData gives -1 for a mode that has no entry, such as DuplexAuto, and the list then falls
    // back to one-sided.
    m_sides->setCurrentIndex(std::max(0, m_sides->findData(settings.duplex)));
    m_sides->setEnabled(m_sides->count() > 1);
}

PrinterSettings PrinterSetup::settings() const
{
    PrinterSettings chosen(m_printers->currentText());
    chosen.paper = m_papers->currentData().toSizeF();
    chosen.duplex = QPrinter::DuplexMode(m_sides->currentData().toInt());
    return chosen;
}
