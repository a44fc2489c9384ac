#pragma once

#include "maintenance/archiving.h"
#include <QDialog>

class ArchiveParts;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QPlainTextEdit;
class QPushButton;

/// "Archiwizacja": writes one archive of the general data and the chosen firms. Others go on working meanwhile.
class TfrmNewArchiv : public QDialog {
    Q_OBJECT

public:
    explicit TfrmNewArchiv(QWidget *parent = nullptr);

    /// Gives the room of deleted rows back to the disk, for which nobody else may be at work.
    std::function<void(const QStringList &folders)> pack;

private:
    void arrange();
    void readSettings();
    void writeSettings() const;
    void enableButtons();
    void browse();
    void OKBtnClick();
    QString checkedFile() const; ///< throws what is wrong with it, `AbortError` when the user doesn't want it
    bool wantsOnlyTheirFirm(const QList<ArchiveInfo::Part> &parts) const;

    QLineEdit *FilenameEdit;
    QComboBox *ComboBoxVolSiz;
    QPlainTextEdit *Opis;
    QLineEdit *Password;
    QLineEdit *Retype;
    QCheckBox *CheckBox3; ///< keeps the password
    ArchiveParts *m_parts;
    QCheckBox *chkPack;
    QCheckBox *chkAddDate;
    QPushButton *OKBtn;
    QPushButton *CancelBtn;
    int m_firms = 0;
};
