#pragma once

#include "edecl/filing.h"
#include <QDialog>
#include <QTimer>

class CertificateBox;
class QLabel;
class QPlainTextEdit;
class QPushButton;

/// Shows the e-declaration of the current row: the user signs it, sends it and asks for its receipt, now or on a later
/// day. A refused one may be thrown away, so that another can be written. On return the row shows how far it came.
///
///     QByteArray document;
///     if (!isSealed(table, EdekTyp::Vat7))
///         document = … ask for options, write it …
///     signAndSend(table, EdekTyp::Vat7, document);
///
/// Only a document that is given here can be signed: what waits in the row may be somebody else's.
void signAndSend(QzTable &declarations, EdekTyp type, const QByteArray &document = {}, bool correction = false);

/// The window for that. Its buttons are the steps; Enter takes the next one.
class TfrmPodpis : public QDialog {
    Q_OBJECT

public:
    TfrmPodpis(Filing &filing, EdekTyp type, QWidget *parent = nullptr);

    void done(int result) override; ///< asks about a refused document
    /// While the window is open, it asks for the receipt by itself after so many seconds, the last number again and
    /// again.
    QList<int> AskAfter{5, 15, 60, 600};

private:
    void sign();
    void send();
    void askForReceipt();
    void discard();
    void run(const std::function<void()> &step);
    void showState();
    void waitForReceipt();

    Filing &m_filing;
    QTimer m_nextQuestion;
    int m_questions = 0;
    bool m_busy = false;
    CertificateBox *m_certificates;
    QLabel *m_state, *m_signer, *m_number, *m_answer;
    QPlainTextEdit *m_contents;
    QPushButton *m_sign, *m_send, *m_ask, *m_print, *m_discard, *m_close;
};
