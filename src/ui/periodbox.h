#pragma once

#include "base/dates.h"
#include <QGroupBox>

class QComboBox;
class QLabel;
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
class PeriodBox : public QGroupBox {
    Q_OBJECT

public:
    explicit PeriodBox(const QString &title, QWidget *parent = nullptr);

    void setPeriod(const ChosenPeriod &period);
    ChosenPeriod period() const; ///< throws when a typed date is none

private:
    void onKindChange();

    QComboBox *m_kind;
    QSpinBox *m_year;
    QzDateEdit *m_from;
    QzDateEdit *m_to;
    QList<QWidget *> m_yearParts, m_dateParts;
    bool m_filling = false;
};
