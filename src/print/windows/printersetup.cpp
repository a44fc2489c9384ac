#include "print/windows/printersetup.h"
#include "print/windows/stronyf.h"
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QPageSize>
#include <QPrinterInfo>
#include <QPushButton>

PrinterSetup::PrinterSetup(const QString &printer, QSizeF paper, QWidget *parent) : QDialog(parent)
{
    setWindowTitle("Ustawienia drukarki");
    auto *rows = new QFormLayout(this);
    rows->addRow("&Drukarka", m_printers = new QComboBox);
    rows->addRow("&Papier", m_papers = new QComboBox);
    m_papers->setMinimumWidth(fontMetrics().averageCharWidth() * 36);
    m_printers->addItems(printerNames());
    m_printers->setCurrentText(printer);
    showPapers(paper);

    auto *buttons = new QDialogButtonBox;
    buttons->addButton("&OK", QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton("&Anuluj", QDialogButtonBox::RejectRole);
    rows->addRow(buttons);
    connect(m_printers, &QComboBox::currentTextChanged, this, [this] { showPapers(this->paper()); });
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void PrinterSetup::showPapers(QSizeF chosen)
{
    QList<QPageSize> sizes = QPrinterInfo::printerInfo(printer()).supportedPageSizes();
    if (sizes.isEmpty())
        for (const auto id : {QPageSize::A4, QPageSize::A3, QPageSize::A5, QPageSize::B5, QPageSize::Letter,
                              QPageSize::DLE, QPageSize::C5E})
            sizes += QPageSize(id);
    m_papers->clear();
    for (const QPageSize &size : sizes) {
        const QSizeF mm = size.size(QPageSize::Millimeter);
        m_papers->addItem(QString("%1 (%2 × %3 mm)").arg(size.name()).arg(qRound(mm.width())).arg(qRound(mm.height())),
                          mm);
        if (QSizeF(mm - chosen).toSize().isNull())
            m_papers->setCurrentIndex(m_papers->count() - 1);
    }
}

QString PrinterSetup::printer() const
{
    return m_printers->currentText();
}

QSizeF PrinterSetup::paper() const
{
    return m_papers->currentData().toSizeF();
}
