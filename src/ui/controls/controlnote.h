#pragma once

#include <QLabel>

/// A remark about what stands in a control, beside it, while the user goes on typing. A click takes it away, and it
/// goes when the control hides.
class ControlNote : public QLabel {
public:
    ControlNote(QWidget &control, const QString &text);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void mousePressEvent(QMouseEvent *) override { hide(); }

private:
    void place();

    QWidget &m_control;
};
