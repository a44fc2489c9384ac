#pragma once

#include <QDialog>
#include <QTimer>

class QLabel;
class QProgressBar;

/// How much memory the computer has left and the program takes, anew each second while it shows.
class TfrmMemory : public QDialog {
    Q_OBJECT

public:
    explicit TfrmMemory(QWidget *parent);

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void RefreshFigures();

    QList<QLabel *> m_values;
    QProgressBar *m_free;
    QTimer m_timer;
};
