#include "mail/windows/rundialog.h"

#include "ui/controls/guarded.h"
#include <QApplication>
#include <QPushButton>

RunDialog::RunDialog(const QString &caption, QWidget &panel, const QString &start, const QString &close,
                     QWidget *parent)
    : PanelDialog(caption, panel, parent), m_break(addButton("&Przerwij")), m_panel(panel)
{
    okButton->setText(start);
    cancelButton->setText(close);
    m_break->setEnabled(false);
    connect(m_break, &QPushButton::clicked, this, [this] {
        guarded([this] {
            if (mayStop && !mayStop())
                return;
            m_stopped = true;
            m_break->setEnabled(false);
        });
    });
    onOk = [this] {
        const auto turn = [this](bool running) {
            m_running = running;
            m_panel.setEnabled(!running);
            okButton->setEnabled(!running && !m_over);
            cancelButton->setEnabled(!running);
            m_break->setEnabled(running);
            (running ? m_break : cancelButton)->setFocus();
        };
        struct Run {
            const decltype(turn) &set;
            ~Run() { set(false); }
        } const running{turn};
        m_stopped = false;
        turn(true);
        run();
    };
}

bool RunDialog::goesOn()
{
    QApplication::processEvents();
    return !m_stopped;
}

void RunDialog::done(int result)
{
    if (!m_running)
        PanelDialog::done(result);
}
