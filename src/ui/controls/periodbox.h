#pragma once

#include "base/dates.h"
#include <QGroupBox>
#include <functional>

class QComboBox;
class QSpinBox;
class QzDateEdit;

/// A period as users choose it: a month or a whole year, two dates, or everything.
struct ChosenPeriod {
    int kind = Everything; ///< 1 to 12 a month, else a PeriodKind
    int year = 0;
    QDate from; ///< null: open
    QDate to;
};

/// Chooses a period: "Styczeń" to "Grudzień", "Cały rok", "Od - Do", "Wszystko". The dates follow the month and year.
/// "Od - Do" takes two dates of any year; or it belongs to a year, whose first and last day it proposes.
class PeriodBox : public QGroupBox {
    Q_OBJECT

public:
    enum Dates { AnyDates, DatesOfYear };
    explicit PeriodBox(const QString &title, QWidget *parent = nullptr, Dates dates = AnyDates);

    void setPeriod(const ChosenPeriod &period);
    ChosenPeriod period() const; ///< throws when a typed date is none
    std::function<void()> onChange; ///< the user chose another period

private:
    void onKindChange();
    void tellChange();

    Dates m_dates;
    QComboBox *m_kind;
    QSpinBox *m_year;
    QzDateEdit *m_from;
    QzDateEdit *m_to;
    QList<QWidget *> m_yearParts, m_dateParts;
    bool m_filling = false;
};
