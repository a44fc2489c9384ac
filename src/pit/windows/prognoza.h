#pragma once

#include <QDialog>

class CalcEdit;
class QCheckBox;
class QComboBox;
class QSpinBox;

/// Prints what owners will pay in a coming year by the scale and at 19 %, or sets a fixed monthly advance for the
/// current one, which follows from the income of an earlier year.
class TfrmPrognoza : public QDialog {
public:
    explicit TfrmPrognoza(QWidget *parent = nullptr);

    static constexpr int AdvanceSet = Accepted + 1; ///< of `exec`

private:
    void print();
    void set();

    QSpinBox *m_base, *m_year;
    CalcEdit *m_growth;
    QComboBox *m_method;
    QCheckBox *m_highlighted;
};
