#pragma once

#include <QStatusBar>
#include <functional>

class QLabel;
struct WorkDates;

/// Who works, on which firm, in which period and on which day.
class SessionStatus : public QStatusBar {
    Q_OBJECT

public:
    SessionStatus();
    void UpdateStatusBar();

    std::function<void()> datesClicked;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QLabel *addPanel(int stretch = 0);

    QLabel *m_user;
    QLabel *m_firm;
    QLabel *m_period;
    QLabel *m_date;
};

/// The working period in words: "Marzec 2026".
QString periodText(const WorkDates &dates);
