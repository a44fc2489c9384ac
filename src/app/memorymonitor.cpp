#include "app/memorymonitor.h"

#include "base/files.h"
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLocale>
#include <QProgressBar>
#include <QPushButton>
#include <malloc.h>

/// A figure of the kernel's list in kB: "MemTotal:       16318480 kB".
static qint64 figure(const QByteArray &list, const char *name)
{
    const auto at = list.indexOf(name);
    return at < 0 ? 0 : list.mid(at + qsizetype(qstrlen(name)) + 1, 24).trimmed().split(' ').first().toLongLong();
}

TfrmMemory::TfrmMemory(QWidget *parent) : QDialog(parent), m_free(new QProgressBar)
{
    setObjectName("frmMemory");
    setWindowTitle("Monitor pamięci");
    auto *layout = new QFormLayout(this);
    layout->setHorizontalSpacing(fontMetrics().averageCharWidth() * 4);
    for (const char *caption :
         {"Całkowita pamięć fizyczna (kB)", "Wolna pamięć fizyczna (kB)", "Całkowita pamięć stronicowana (kB)",
          "Wolna pamięć stronicowana (kB)", "Całkowita pamięć wirtualna (kB)", "Wolna pamięć wirtualna (kB)",
          "Pamięc przydzielona dla programu (kB)", "Całkowita pamięć zajęta przez program (kB)", "Wolna pamięć (%)"}) {
        auto *value = new QLabel;
        value->setAlignment(Qt::AlignRight);
        layout->addRow(caption, value);
        m_values.append(value);
    }
    m_free->setTextVisible(false);
    layout->addRow(m_free);
    auto *buttons = new QDialogButtonBox;
    buttons->addButton("&Zamknij", QDialogButtonBox::AcceptRole)->setDefault(true);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    layout->addRow(buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    connect(&m_timer, &QTimer::timeout, this, &TfrmMemory::RefreshFigures);
}

void TfrmMemory::showEvent(QShowEvent *event)
{
    RefreshFigures();
    m_timer.start(1000);
    QDialog::showEvent(event);
}

void TfrmMemory::hideEvent(QHideEvent *event)
{
    m_timer.stop();
    QDialog::hideEvent(event);
}

void TfrmMemory::RefreshFigures()
{
    const QByteArray list = readFile("/proc/meminfo");
    const qint64 memory = figure(list, "MemTotal");
    const qint64 free = figure(list, "MemAvailable");
    const qint64 swap = figure(list, "SwapTotal");
    const qint64 freeSwap = figure(list, "SwapFree");
    const auto heap = ::mallinfo2();
    const qint64 given = qint64(heap.arena + heap.hblkhd) / 1024;
    const qint64 used = qint64(heap.uordblks + heap.hblkhd) / 1024;
    const qint64 percent = memory > 0 ? 100 * free / memory : 0;

    int row = 0;
    for (const qint64 value : {memory, free, swap, freeSwap, memory + swap, free + freeSwap, given, used, percent})
        m_values[row++]->setText(QLocale().toString(value));
    m_free->setValue(int(percent));
}
