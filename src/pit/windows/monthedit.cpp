#include "pit/windows/monthedit.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QSpinBox>

MonthEdit::MonthEdit(QDate date, QWidget *parent) : QWidget(parent), m_month(new QSpinBox), m_year(new QSpinBox)
{
    m_month->setRange(1, 12);
    m_year->setRange(2000, 2050);
    auto *line = new QHBoxLayout(this);
    line->setContentsMargins({});
    line->addWidget(new QLabel("miesiąc"));
    line->addWidget(m_month);
    line->addWidget(new QLabel("rok"));
    line->addWidget(m_year);
    setFocusProxy(m_month);
    setFocusPolicy(Qt::StrongFocus);
    if (date.isValid())
        setDate(date);
}

QDate MonthEdit::date() const
{
    return QDate(m_year->value(), m_month->value(), 1);
}

void MonthEdit::setDate(QDate date)
{
    m_month->setValue(date.month());
    m_year->setValue(date.year());
}
