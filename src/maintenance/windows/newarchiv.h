#pragma once

#include "maintenance/archiving.h"
#include "maintenance/windows/archivedialog.h"

class QCheckBox;
class QComboBox;

/// "Archiwizacja": writes one archive of the general data and the chosen firms. Others go on working meanwhile.
class TfrmNewArchiv : public ArchiveDialog {
    Q_OBJECT

public:
    explicit TfrmNewArchiv(QWidget *parent = nullptr);

    /// Gives the room of deleted rows back to the disk, for which nobody else may be at work.
    std::function<void(const QStringList &folders)> pack;
    /// Whether the books of the current firm agree with themselves; nothing while others are at work.
    std::function<std::optional<bool>()> isCoherent;

private:
    void arrange();
    void readSettings();
    void writeSettings() const;
    void enableButtons();
    QString chooseFile() override;
    void OKBtnClick() override;
    void checkPassword() const;
    bool checkCoherence() const; ///< false: it could not be checked
    QString checkedFile() const; ///< throws what is wrong with it, `AbortError` when the user doesn't want it
    bool wantsOnlyTheirFirm(const QList<ArchiveInfo::Part> &parts) const;

    QComboBox *ComboBoxVolSiz;
    QLineEdit *Retype;
    QCheckBox *CheckBox3; ///< keeps the password
    QCheckBox *chkPack;
    QCheckBox *chkCoherence;
    QCheckBox *chkAddDate;
    int m_firms = 0;
};
