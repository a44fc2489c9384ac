#pragma once

#include "print/printout.h"
#include <QDialog>

class QCheckBox;
class QComboBox;
class QFontComboBox;
class QLabel;
class QRadioButton;
class QSpinBox;

/// "Właściwości": how the pages of the shown kind of printout are set.
class TPageSeeF : public QDialog {
    Q_OBJECT

public:
    explicit TPageSeeF(const Printout &printout, QWidget *parent = nullptr);

    PageSettings settings() const; ///< as chosen; take them when the dialog was accepted

    void accept() override; ///< warns of what can't be read and of colours that come later

private:
    void showSettings(const PageSettings &settings);
    void showGreys(const PageColours &colours, bool none);
    void showOrientation();

    int m_kind;
    PageSettings m_before;
    PageColours m_shown; ///< to which the switch without greys goes back
    PageSettings m_defaults;

    QSpinBox *MargL;
    QSpinBox *MargP;
    QSpinBox *MargG;
    QSpinBox *MargD;
    QRadioButton *m_portrait;
    QRadioButton *m_landscape;
    QLabel *m_paper;
    QFontComboBox *CzcionkaComboBox;
    QSpinBox *RozmiarCzcionkiEdit;
    QComboBox *m_fills[3]; ///< light, middle and dark cells
    QComboBox *m_lines;
    QCheckBox *m_noGreys;
};
