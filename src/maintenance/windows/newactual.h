#pragma once

#include "maintenance/restoring.h"
#include <QDialog>

class ArchiveParts;
class QLabel;
class QLineEdit;
class QPlainTextEdit;
class QPushButton;

/// "Odtwarzanie": shows what an archive tells of itself, and puts the chosen parts back.
class TfrmNewActual : public QDialog {
    Q_OBJECT

public:
    explicit TfrmNewActual(QWidget *parent = nullptr);

    /// Closes windows and tables, and runs it. The dialog closes after it, however it ended.
    std::function<void(const Restoring &chosen)> restore;

private:
    void arrange();
    void browse();
    void readArchive();
    void showInfo();
    void enableButtons();
    void OKBtnClick();
    QList<Restoring::Choice> choices() const;
    bool acceptsVersion() const;

    ChosenArchive m_archive;
    QString m_shown; ///< the name whose archive is on display
    QLineEdit *FilenameEdit;
    QLabel *lblUser;
    QLabel *lblDate;
    QLabel *lblTime;
    QLabel *lblVersion;
    QPlainTextEdit *Opis;
    QLabel *m_passwordLabel;
    QLineEdit *Password;
    ArchiveParts *m_parts;
    QPushButton *OKBtn;
    QPushButton *CancelBtn;
};
