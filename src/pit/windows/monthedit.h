#pragma once

#include <QDate>
#include <QWidget>

class QSpinBox;

/// A month and its year, each typed as a number.
class MonthEdit : public QWidget {
public:
    explicit MonthEdit(QDate date = {}, QWidget *parent = nullptr);

    QDate date() const; ///< its first day
    void setDate(QDate date);

private:
    QSpinBox *m_month, *m_year;
};
