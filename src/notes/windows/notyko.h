#pragma once

#include "notes/correctionnotes.h"
#include "ui/windows/tlprform.h"

class DBCheckBox;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QzDBEdit;
class SpinEdit;

/// "Noty korygujące". Its properties are those of the firm: how notes are numbered, and the layout they are printed in.
class TNotyKoF : public TLPRForm {
public:
    explicit TNotyKoF(QWidget *parent = nullptr);

    void StLocBtnClick() override;

protected:
    void followRow() override;
    void CopyRecord() override;
    void PrintMenuPopup() override;
    void BeforeCallStatus() override;
    void AfterCallStatus() override;
    void AfterDefaultParameters() override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void makeSettings();
    QWidget *makeNumber();
    NoteSettings typedSettings() const;

    void showNumberField(bool layout);
    void followAutoLayout();
    void printNote();

    CorrectionNotes &m_notes;

    // The number of a note, or the layout that it is written in
    QLabel *m_numberLabel;
    QzDBEdit *m_number;
    DBCheckBox *m_autoLayout;

    // Properties
    QLineEdit *m_pattern;
    SpinEdit *m_year, *m_month, *m_first;
    QCheckBox *m_allowGaps, *m_chronological;
    QComboBox *m_layout;
    bool m_inProperties = false; ///< what they say is to be kept
    bool m_restored = false; ///< the user took the defaults: the window closes
};
