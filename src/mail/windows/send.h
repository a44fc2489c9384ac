#pragma once

#include "mail/windows/outgoing.h"
#include <QWidget>

class QCheckBox;
class QLineEdit;
class QPlainTextEdit;
class RunDialog;

/// "Wysyłanie wydruku": sends the printout shown to the addresses that the user names. A series goes there whole.
class TfrmSend : public QWidget {
    Q_OBJECT

public:
    TfrmSend(const ShownPrintout &shown, const QString &recipient);
    void Execute(QWidget *parent);

private:
    void send(RunDialog &dialog);
    MailMessage compose(const MailServer &server, RunDialog &dialog);

    const ShownPrintout m_shown;
    QLineEdit *Email, *eCC, *Temat;
    QPlainTextEdit *Opis;
    QComboBox *cmbFormat;
    QCheckBox *chkMailConfirm;
    MailStatus m_status;
};
