#pragma once

#include <QDate>
#include <QWidget>

class QCheckBox;
class QComboBox;
class QLabel;
class QSpinBox;
class QzDateEdit;

/// The date and period of work, and the days up to which the firm's books are closed.
class TSetDateF : public QWidget {
    Q_OBJECT

public:
    TSetDateF();

    /// Shows the dialog; true when the user confirmed it. Then the program works with these dates. Throws while a row
    /// is being typed in a list window.
    bool Execute(QWidget *parent = nullptr);

private:
    QWidget *makePeriod();
    QWidget *makeDate();
    QWidget *makeClosing();
    void fill();
    void computePeriod();
    void fitToYear();
    void showDay();
    void store();

    QComboBox *OkresCombo;
    QSpinBox *YearSpinEdit;
    QzDateEdit *BeginDate;
    QzDateEdit *EndDate;
    QzDateEdit *m_date;
    QLabel *m_dayName;
    QCheckBox *m_systemDate;
    QzDateEdit *CloseDate;
    QzDateEdit *CloseDateP;
    QDate m_shownClose; ///< the closing dates when the dialog opened
    QDate m_shownCloseP;
    bool m_filling = false;
};
