#pragma once

#include "edecl/card.h"
#include <QGroupBox>

class QComboBox;
class QLabel;
class QLineEdit;

/// Lets the user choose a certificate on a signature card and type its PIN.
class CertificateBox : public QGroupBox {
    Q_OBJECT

public:
    explicit CertificateBox(QWidget *parent = nullptr);

    /// Lists what is on the cards now. What keeps it from that stands in the box.
    void ReadCards();
    /// Logs in to the chosen card, and forgets the typed PIN. Throws when one of them is missing or the card refuses.
    SignatureCard &Login();
    void Logout();

private:
    void showCertificate();

    std::unique_ptr<SignatureCard> m_card;
    QComboBox *m_list;
    QLabel *m_problem;
    QLineEdit *m_subject, *m_issuer, *m_from, *m_to, *m_pin;
};
