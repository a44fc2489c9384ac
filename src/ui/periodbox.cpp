/*
 * Turns the choice of a month, year or other period into two dates and back. The combo index plus
 * 1 is the kind: index 0 is January, 12 the whole year, 13 from-to and 14 everything. Changes of
 * kind and year meet in `onKindChange`, which enables the fields and works out the dates;
 * `m_filling` keeps it from running again on its own changes.
 */
#include "ui/periodbox.h"

#include "core/session.h"
#include "ui/dateedit.h"
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QSpinBox>

PeriodBox::PeriodBox(const QString &title, QWidget *parent)
    : QGroupBox(title, parent), m_kind(new QComboBox), m_year(new QSpinBox), m_from(new QzDateEdit),
      m_to(new QzDateEdit)
{
    for (int month = 1; month <= 12; ++month)
        m_kind->addItem(MonthName(month));
    m_kind->addItems({"Cały rok", "Od - Do", "Wszystko"});
    m_kind->setMaxVisibleItems(15);
    m_year->setRange(0, 9999);
    // The minimum, 0, is shown as a blank: no year applies.
    m_year->setSpecialValueText(" ");
    m_from->setToolTip("Data początkowa");
    m_to->setToolTip("Data końcowa");

    auto *layout = new QGridLayout(this);
    const auto add = [&](const QString &text, QWidget *control, int row, int column) {
        auto *label = new QLabel(text);
        label->setBuddy(control);
        layout->addWidget(label, row, column);
        layout->addWidget(control, row, column + 1);
        return label;
    };
    add("&Miesiąc:", m_kind, 0, 0);
    m_yearParts = {add("&Rok:", m_year, 0, 2), m_year};
    m_dateParts = {add("&Od:", m_from, 1, 0), m_from, add("&Do:", m_to, 1, 2), m_to};

    connect(m_kind, &QComboBox::currentIndexChanged, this, &PeriodBox::onKindChange);
    connect(m_year, &QSpinBox::valueChanged, this, &PeriodBox::onKindChange);
    setPeriod({});
}

// The dates come last, because `onKindChange` computes its own for a month or year. The caller's
// dates therefore win and should match the kind.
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
    if (m_filling)
        return;
    m_filling = true;
    // An index of -1, from a kind outside the list, becomes everything.
    if (m_kind->currentIndex() < 0)
        m_kind->setCurrentIndex(Everything - 1);
    const int kind = m_kind->currentIndex() + 1;
    for (QWidget *part : m_dateParts)
        part->setEnabled(kind == FromTo);
    for (QWidget *part : m_yearParts)
        part->setEnabled(kind < FromTo);
    // A month or whole year needs a year, so 0 becomes that of the working date.
    if (kind >= FromTo)
        m_year->setValue(0);
    else if (m_year->value() == 0)
        m_year->setValue(WorkingDate().year());
    const int year = m_year->value();
    // From-to leaves the dates alone, so after a month they start as that month's. February 2024
    // gives 1 to 29 February, the whole year 1 January to 31 December.
    if (kind == Everything) {
        m_from->clear();
        m_to->clear();
    } else if (kind != FromTo) {
        const int first = kind == WholeYear ? 1 : kind;
        const int last = kind == WholeYear ? 12 : kind;
        m_from->setDate(QDate(year, first, 1));
        m_to->setDate(QDate(year, last, DaysInMonth(year, last)));
    }
    m_filling = false;
}
