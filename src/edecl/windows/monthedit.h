#pragma once

#include "base/yearmonth.h"
#include <QWidget>

class QSpinBox;

/// A month and its year, each typed as a number.
class MonthEdit : public QWidget {
public:
    explicit MonthEdit(QDate date = {}, const QString &monthLabel = "miesiąc", const QString &yearLabel = "rok");

    QDate date() const; ///< its first day
    TRokMiesiac month() const { return TRokMiesiac::of(date()); }
    void setDate(QDate date);

private:
    QSpinBox *m_month, *m_year;
};

/// It starts with the month before the working date's, which is the one to declare.
MonthEdit *declarationMonthEdit();
