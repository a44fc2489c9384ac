#include "import/windows/bufferdialog.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/text.h"
#include "core/messages.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QScopeGuard>
#include <QTime>

BufferDialog::BufferDialog(const QString &title, const QString &text, const QString &breakQuestion, QWidget *parent)
    : QDialog(parent), edtKatalog(new QLineEdit), m_options(new QVBoxLayout),
      btnStart(commandButton("&Start", [this] { btnStartClick(); })), m_breakQuestion(breakQuestion),
      btnPrzerwij(commandButton("&Przerwij", [this] { askToBreak(); })),
      btnKoniec(commandButton("&Koniec", [this] { close(); })), lblFirma(new QLabel), lblPlik(new QLabel),
      lblCzas(new QLabel), lblLine(new QLabel), prgPlik(new QProgressBar), prgPostep(new QProgressBar)
{
    setWindowTitle(title);
    addHelpKey(*this, "212");
    auto *heading = new QLabel(text);
    heading->setAlignment(Qt::AlignCenter);
    heading->setStyleSheet("font-weight: bold");
    edtKatalog->setObjectName("edtKatalog");
    edtKatalog->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    QLabel *caption = labelFor("P&lik buforowy", edtKatalog);
    QPushButton *browse = commandButton("...", [this] {
        if (const QString chosen = chooseFile(); !chosen.isEmpty())
            edtKatalog->setText(chosen);
    });
    browse->setToolTip("Wybierz plik");
    browse->setMaximumWidth(fontMetrics().averageCharWidth() * 6);
    auto *file = new QHBoxLayout;
    file->addWidget(edtKatalog, 1);
    file->addWidget(browse);

    auto *buttons = new QHBoxLayout;
    for (QPushButton *button : {btnStart, btnPrzerwij, btnKoniec})
        buttons->addWidget(button);
    auto *state = new QHBoxLayout;
    state->addWidget(lblCzas, 1);
    state->addWidget(lblLine);
    lblLine->setAlignment(Qt::AlignRight);
    for (QLabel *label : {lblFirma, lblPlik, lblCzas, lblLine})
        label->setTextFormat(Qt::PlainText);
    for (QProgressBar *bar : {prgPlik, prgPostep})
        bar->setTextVisible(false);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(heading);
    layout->addWidget(caption);
    layout->addLayout(file);
    layout->addLayout(m_options);
    layout->addLayout(buttons);
    layout->addWidget(lblFirma);
    layout->addWidget(lblPlik);
    layout->addWidget(prgPlik);
    layout->addWidget(prgPostep);
    layout->addLayout(state);
    setRunning(false);
}

QString BufferDialog::typedFile() const
{
    return withSlashes(DequoteText(edtKatalog->text().trimmed()));
}

void BufferDialog::setRunning(bool running)
{
    m_running = running;
    btnStart->setEnabled(!running);
    btnKoniec->setEnabled(!running);
    btnPrzerwij->setEnabled(running);
    for (QProgressBar *bar : {prgPlik, prgPostep})
        bar->setValue(0);
    for (QLabel *label : {lblFirma, lblPlik, lblCzas})
        label->clear();
}

void BufferDialog::run(int records, const std::function<void()> &work)
{
    m_broken = false;
    m_done = 0;
    setRunning(true);
    btnPrzerwij->setFocus();
    prgPostep->setRange(0, std::max(1, records));
    m_started.start();
    m_shown.start();
    QApplication::setOverrideCursor(Qt::BusyCursor);
    const auto ended = qScopeGuard([this] {
        QApplication::restoreOverrideCursor();
        setRunning(false);
    });
    work();
}

void BufferDialog::showFirm(const QString &name)
{
    lblFirma->setText("Firma: " + name);
}

void BufferDialog::beginStep(const QString &caption, int records)
{
    lblPlik->setText(caption);
    prgPlik->setRange(0, std::max(1, records));
    m_doneOfStep = 0;
    showLine(0);
}

void BufferDialog::showLine(int line)
{
    constexpr int often = 30; // milliseconds
    if (line > 0) {
        ++m_done;
        ++m_doneOfStep;
    }
    if (line == 0 || m_shown.hasExpired(often)) {
        if (line > 0)
            lblLine->setText("Linia " + QString::number(line));
        prgPlik->setValue(m_doneOfStep);
        prgPostep->setValue(m_done);
        if (m_done > 3) {
            const qint64 left = (prgPostep->maximum() - m_done) * m_started.elapsed() / (m_done + 1);
            lblCzas->setText("Pozostało czasu: "
                             + QTime(0, 0).addMSecs(int(std::clamp<qint64>(left, 0, 86'399'000))).toString("HH:mm:ss"));
        }
        QApplication::processEvents();
        m_shown.restart();
    }
    if (m_broken)
        throw AbortError();
}

void BufferDialog::askToBreak()
{
    m_broken = m_running && userAgrees(m_breakQuestion);
}

void BufferDialog::reject()
{
    if (!m_running)
        QDialog::reject();
}
