#pragma once

#include "ui/dialogs/paneldialog.h"

/// A dialog whose first button starts long work, which "&Przerwij" stops. Until it has stopped, the dialog stays open
/// and only that button can be pressed.
class RunDialog : public PanelDialog {
    Q_OBJECT

public:
    RunDialog(const QString &caption, QWidget &panel, const QString &start, const QString &close, QWidget *parent);

    /// The work; `onOk` of other dialogs. It throws to keep the dialog open.
    std::function<void()> run;
    std::function<bool()> mayStop; ///< asked before it stops; empty: at once
    bool goesOn(); ///< lets windows live; false when the work has to stop
    void wasLast() { m_over = true; } ///< from now on it can only be closed

    void done(int result) override;

private:
    QPushButton *m_break;
    QWidget &m_panel;
    bool m_running = false;
    bool m_stopped = false;
    bool m_over = false;
};
