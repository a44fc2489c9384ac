#pragma once

#include <QDate>
#include <QDialog>

class MonthEdit;
class QCheckBox;
class RadioBox;

/// Makes what owners have to pay for their insurance in some months.
class TfrmNaliczZUS : public QDialog {
public:
    explicit TfrmNaliczZUS(QWidget *parent = nullptr);

protected:
    bool eventFilter(QObject *control, QEvent *event) override;

private:
    void propose();
    void run();
    bool checkMonths();
    void runForCurrent();
    void runForOwners();

    MonthEdit *m_from, *m_to;
    RadioBox *m_owners;
    QCheckBox *m_overwrite;
    QDate m_lastParameters; ///< the last day for which the calculation parameters are known
};
