#include "ui/dialogs/progressdialogs.h"

#include "core/messages.h"
#include "core/session.h"
#include <QApplication>
#include <QDialog>
#include <QGridLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTime>
#include <QWindow>
#include <algorithm>

static QString timeText(int seconds)
{
    return QTime(0, 0).addSecs(seconds).toString(seconds < 3600 ? "m:ss" : "H:mm:ss");
}

/// The dialog of one level.
class TProgress : public QDialog {
public:
    TProgress(const QString &caption, const QString &message, bool mayBreak, QWidget *parent)
        : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint), Msg(new QLabel(message)),
          lblTime(new QLabel), lblProc(new QLabel("0%")), lblTotal(new QLabel), ProgressBar(new QProgressBar),
          BreakBtn(new QPushButton("&Przerwij"))
    {
        setWindowTitle(caption);
        Msg->setTextFormat(Qt::PlainText);
        Msg->setMinimumWidth(1); // a long message is cut, the dialog keeps its size
        ProgressBar->setTextVisible(false);
        ProgressBar->setRange(0, 100);
        ProgressBar->setValue(0);
        BreakBtn->setEnabled(mayBreak);
        BreakBtn->setDefault(true);
        connect(BreakBtn, &QPushButton::clicked, this, [this] { reject(); });

        auto *layout = new QGridLayout(this);
        layout->addWidget(Msg, 0, 0, 1, 3);
        layout->addWidget(lblTime, 1, 0);
        layout->addWidget(lblTotal, 1, 1, Qt::AlignCenter);
        layout->addWidget(lblProc, 1, 2, Qt::AlignRight);
        layout->addWidget(ProgressBar, 2, 0, 1, 3);
        layout->addWidget(BreakBtn, 3, 0, 1, 3, Qt::AlignCenter);
        setFixedSize(std::max(335, layout->sizeHint().width()), layout->sizeHint().height());
    }

    /// Enter, Esc and the button ask. The dialog stays until the work has really stopped: its windows are not free
    /// before.
    void reject() override
    {
        if (!BreakBtn->isEnabled() || m_asking)
            return;
        m_asking = true;
        broken = confirmBreak();
        m_asking = false;
        BreakBtn->setEnabled(!broken);
    }

    void setPosition(int percent, int remaining, int elapsed)
    {
        ProgressBar->setValue(std::min(percent, 100));
        lblProc->setText(QString::number(ProgressBar->value()) + '%');
        if (remaining >= 0)
            lblTime->setText("Pozostało czasu: " + timeText(remaining));
        if (session().diagnostics)
            lblTotal->setText(timeText(elapsed));
    }

    QLabel *const Msg;
    QLabel *const lblTime;
    QLabel *const lblProc;
    QLabel *const lblTotal; ///< the time gone by, in diagnostics mode
    QProgressBar *const ProgressBar;
    QPushButton *const BreakBtn;
    bool broken = false;

private:
    bool m_asking = false;
};

/// Keeps a dialog above a window without belonging to it: the work may close its windows.
static void keepAbove(QWidget &dialog, const QWidget *window)
{
    dialog.winId(); // makes the handle
    if (window)
        dialog.windowHandle()->setTransientParent(window->window()->windowHandle());
}

ProgressDialogs::ProgressDialogs()
{
    setProgressView(this);
}

ProgressDialogs::~ProgressDialogs()
{
    setProgressView(nullptr);
}

void ProgressDialogs::begin(int level, bool dialog, const QString &caption, const QString &message, bool mayBreak)
{
    QApplication::setOverrideCursor(dialog ? Qt::BusyCursor : Qt::WaitCursor);
    if (!dialog)
        return;
    Level &begun = m_levels[size_t(level - 1)];
    begun = {caption, message, mayBreak, {}, nullptr};
    begun.time.start();
    breathe();
}

void ProgressDialogs::show(Level &level)
{
    TProgress *outer = &level == &m_levels[1] ? m_levels[0].dialog.get() : nullptr;
    // A child of the modal dialog is not blocked by it, so both break buttons work.
    level.dialog = std::make_unique<TProgress>(level.caption, level.message, level.mayBreak, outer);
    level.dialog->setWindowModality(outer ? Qt::NonModal : Qt::ApplicationModal);
    if (outer)
        level.dialog->move(outer->frameGeometry().bottomLeft() + QPoint(0, 8));
    else
        keepAbove(*level.dialog, QApplication::activeWindow());
    level.dialog->show();
    m_lastBreath.invalidate();
}

void ProgressDialogs::message(int level, const QString &text)
{
    Level &told = m_levels[size_t(level - 1)];
    told.message = text;
    if (told.dialog)
        told.dialog->Msg->setText(text);
}

void ProgressDialogs::position(int level, int percent, int remaining, int elapsed)
{
    if (const auto &dialog = m_levels[size_t(level - 1)].dialog)
        dialog->setPosition(percent, remaining, elapsed);
}

void ProgressDialogs::breathe()
{
    constexpr int often = 30; // milliseconds: quick for the eye, free for a hundred thousand steps
    for (Level &level : m_levels)
        if (level.time.isValid() && !level.dialog && level.time.elapsed() >= appearAfter)
            show(level);
    const auto isShown = [](const Level &level) { return level.dialog != nullptr; };
    if (std::ranges::none_of(m_levels, isShown) || (m_lastBreath.isValid() && m_lastBreath.elapsed() < often))
        return;
    QCoreApplication::processEvents();
    m_lastBreath.start();
}

bool ProgressDialogs::breakRequested(int level) const
{
    const auto &dialog = m_levels[size_t(level - 1)].dialog;
    return dialog && dialog->broken;
}

void ProgressDialogs::end(int level)
{
    m_levels[size_t(level - 1)] = {};
    QApplication::restoreOverrideCursor();
}
