#pragma once

#include <QScrollArea>

/// Shows an entry as large as it wants to be, and scrolls it where the screen is too small: to the control that gets
/// the focus, by Tab or by Enter. On a wide screen it keeps its fields near their labels.
class EntryArea : public QScrollArea {
    Q_OBJECT

public:
    explicit EntryArea(QWidget *entry);
    QSize sizeHint() const override; ///< with room for the bar where it scrolls up and down
    QSize minimumSizeHint() const override { return widget()->minimumSizeHint().boundedTo({200, 40}); }

Q_SIGNALS:
    void grown(); ///< the entry shows more than before

protected:
    void keyPressEvent(QKeyEvent *event) override; ///< PgDn is the window's
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void limitWidth();
    bool fillsScreen() const; ///< and more of the entry is out of sight
    int m_widest = 0; ///< it wanted to be: the window has that width
    int m_height = 0; ///< that it wants
};
