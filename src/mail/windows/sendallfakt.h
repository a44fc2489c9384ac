#pragma once

#include "mail/windows/outgoing.h"
#include <QWidget>

class QCheckBox;
class QLineEdit;
class QPlainTextEdit;
class RunDialog;

/// "Wysyłanie wydruku" of a series: each document goes to the address that it is written for, as a mail of its own.
/// Nobody gets the same document a second time unless the user says so, not even after a run that was broken off.
class TfrmSendAllFakt : public QWidget {
    Q_OBJECT

public:
    explicit TfrmSendAllFakt(const ShownPrintout &shown);
    void Execute(QWidget *parent);

private:
    /// A document on its way.
    struct Item {
        int document;
        QString title, recipients, key;
    };
    struct Run;

    std::vector<Item> items() const;
    std::vector<Item> wanted(std::vector<Item> all);
    void sendAll(RunDialog &dialog);
    void sendOne(Run &run, const Item &item);
    void log(const QString &line);
    void logAgain(const QString &line); ///< in place of the last one

    const ShownPrintout m_shown;
    const bool m_taxes; ///< notes on taxes, which can be the message themselves
    QComboBox *cmbFormat;
    QCheckBox *chkMailConfirm;
    QLineEdit *eDO, *eCC;
    QProgressBar *ProgressBarAll;
    QPlainTextEdit *memLog;
    MailStatus m_status;
};
