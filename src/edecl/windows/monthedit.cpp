/*
 * Joins two spin boxes into one field that takes a date and gives back the first day of its month.
 */
#include "edecl/windows/monthedit.h"

#include "core/session.h"
#include "ui/controls/guarded.h"
#include <QHBoxLayout>
#include <QSpinBox>

MonthEdit::MonthEdit(QDate date, const QString &monthLabel, const QString &yearLabel)
    : m_month(new QSpinBox), m_year(new QSpinBox)
{
    m_month->setRange(1, 12);
    m_year->setRange(2000, 2050);
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins({});
    for (const auto &[text, edit] : {std::pair(monthLabel, m_month), {yearLabel, m_year}}) {
        row->addWidget(labelFor(text, edit));
        row->addWidget(edit);
    }
    row->addStretch();
    setFocusProxy(m_month);
    setFocusPolicy(Qt::StrongFocus);
    // Without a valid date the boxes stay at their lowest values, January 2000.
    if (date.isValid())
        setDate(date);
}

QDate MonthEdit::date() const
{
    return QDate(m_year->value(), m_month->value(), 1);
}

void MonthEdit::setDate(QDate date)
{
    // The day is dropped, and a year outside 2000 to 2050 is moved to the nearer end.
    m_month->setValue(date.month());
    m_year->setValue(date.year());
}

MonthEdit *declarationMonthEdit()
{
    return new MonthEdit(WorkingDate().addMonths(-1), "&Miesiąc", "&Rok");
}
