#include "ui/controls/periodbox.h"

#include "core/session.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/guarded.h"
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QSpinBox>

PeriodBox::PeriodBox(const QString &title, QWidget *parent, Dates dates)
    : QGroupBox(title, parent), m_dates(dates), m_kind(new QComboBox), m_year(new QSpinBox), m_from(new QzDateEdit),
      m_to(new QzDateEdit)
{
    for (int month = 1; month <= 12; ++month)
        m_kind->addItem(MonthName(month));
    m_kind->addItems({"Cały rok", "Od - Do", "Wszystko"});
    m_kind->setMaxVisibleItems(15);
    m_year->setRange(0, 9999);
    m_year->setSpecialValueText(" ");
    m_from->setToolTip("Data początkowa");
    m_to->setToolTip("Data końcowa");

    auto *layout = new QGridLayout(this);
    const auto add = [&](const QString &text, QWidget *control, int row, int column) {
        QLabel *label = labelFor(text, control);
        layout->addWidget(label, row, column);
        layout->addWidget(control, row, column + 1);
        return label;
    };
    add("&Miesiąc:", m_kind, 0, 0);
    m_yearParts = {add("&Rok:", m_year, 0, 2), m_year};
    m_dateParts = {add("&Od:", m_from, 1, 0), m_from, add("&Do:", m_to, 1, 2), m_to};

    const auto changed = [this] {
        if (m_filling)
            return;
        onKindChange();
        tellChange();
    };
    connect(m_kind, &QComboBox::currentIndexChanged, this, changed);
    connect(m_year, &QSpinBox::valueChanged, this, changed);
    m_from->onChange = m_to->onChange = [this] { tellChange(); };
    setPeriod({});
}

void PeriodBox::tellChange()
{
    if (onChange)
        guarded(onChange);
}

void PeriodBox::setPeriod(const ChosenPeriod &period)
{
    m_filling = true;
    m_kind->setCurrentIndex(period.kind - 1);
    m_year->setValue(period.year);
    m_filling = false;
    onKindChange();
    m_from->setDate(period.from);
    m_to->setDate(period.to);
}

ChosenPeriod PeriodBox::period() const
{
    return {m_kind->currentIndex() + 1, m_year->value(), m_from->date(), m_to->date()};
}

void PeriodBox::onKindChange()
{
    m_filling = true;
    if (m_kind->currentIndex() < 0)
        m_kind->setCurrentIndex(Everything - 1);
    const int kind = m_kind->currentIndex() + 1;
    const bool hasYear = kind < FromTo || (kind == FromTo && m_dates == DatesOfYear);
    for (QWidget *part : m_dateParts)
        part->setEnabled(kind == FromTo);
    for (QWidget *part : m_yearParts)
        part->setEnabled(hasYear);
    if (!hasYear)
        m_year->setValue(0);
    else if (m_year->value() == 0)
        m_year->setValue(WorkingDate().year());
    const int year = m_year->value();
    if (kind == Everything) {
        m_from->clear();
        m_to->clear();
    } else if (hasYear) {
        const int first = kind < WholeYear ? kind : 1;
        const int last = kind < WholeYear ? kind : 12;
        m_from->setDate(QDate(year, first, 1));
        m_to->setDate(QDate(year, last, DaysInMonth(year, last)));
    }
    m_filling = false;
}
