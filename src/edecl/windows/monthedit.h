#pragma once

#include "base/yearmonth.h"
#include <QWidget>

class QSpinBox;

/// A month and its year. It starts with the month before the working date's, which is the one to declare.
class DeclarationMonthEdit : public QWidget {
    Q_OBJECT

public:
    explicit DeclarationMonthEdit(QWidget *parent = nullptr);

    TRokMiesiac month() const;

private:
    QSpinBox *m_month, *m_year;
};
