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
    struct Texts { // each window has its own
        QString pin = "P&IN użytkownika";
        QString noCertificate = "Wprowadź certyfikat";
        QString noPin = "Wprowadź PIN";
    };
    explicit CertificateBox(QWidget *parent = nullptr) : CertificateBox(Texts(), parent) { }
    explicit CertificateBox(Texts texts, QWidget *parent = nullptr);

    /// Lists what is on the cards now, with the certificate chosen that signed last. What keeps it from that stands in
    /// the box.
    void readCards();
    bool hasChoice() const;
    /// Logs in to the chosen card, and forgets the typed PIN. Throws when one of them is missing or the card refuses.
    SignatureCard &login();
    void logout();

Q_SIGNALS:
    void chosen();

private:
    void showCertificate();

    const Texts m_texts;
    std::unique_ptr<SignatureCard> m_card;
    QComboBox *m_list;
    QLabel *m_problem;
    QLineEdit *m_subject, *m_issuer, *m_from, *m_to, *m_pin;
};
