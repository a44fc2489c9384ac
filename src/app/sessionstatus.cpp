#include "app/sessionstatus.h"

#include "core/session.h"
#include <QEvent>
#include <QLabel>

SessionStatus::SessionStatus() : m_user(addPanel()), m_firm(addPanel(1)), m_period(addPanel()), m_date(addPanel())
{
    for (QLabel *panel : {m_period, m_date}) {
        panel->setToolTip("Bieżąca data i okres (F12)");
        panel->installEventFilter(this);
    }
}

QLabel *SessionStatus::addPanel(int stretch)
{
    auto *panel = new QLabel;
    panel->setContentsMargins(6, 0, 6, 0);
    addWidget(panel, stretch);
    return panel;
}

void SessionStatus::UpdateStatusBar()
{
    m_user->setText(session().user().name);
    m_firm->setText(session().firm().name);
    m_period->setText(periodText(session().dates()));
    m_date->setText(dateToDMY(session().dates().date));
}

bool SessionStatus::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress && datesClicked)
        datesClicked();
    return QStatusBar::eventFilter(watched, event);
}

QString periodText(const WorkDates &dates)
{
    if (dates.onlyCurrentDay)
        return "Bieżący dzień";
    switch (dates.periodKind) {
    case WholeYear:
        return "Cały rok " + QString::number(dates.year);
    case FromTo:
        return "Od-Do";
    default:
        return MonthName(dates.periodKind).isEmpty() ? "Wszystko"
                                                     : MonthName(dates.periodKind) + ' ' + QString::number(dates.year);
    }
}
