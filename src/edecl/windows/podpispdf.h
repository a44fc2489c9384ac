#pragma once

#include <QDialog>

class CertificateBox;
class SignatureCard;

/// "e-Podpis": the user chooses a certificate and types his PIN once, then all PDF files of one run are signed. The PIN
/// is kept for as long as this lives.
///
///     TfrmPodpisPDF signature(this);
///     if (signature.exec() != QDialog::Accepted)
///         return;
///     for (const QString &file : files)
///         signature.SignPdf(file);
class TfrmPodpisPDF : public QDialog {
    Q_OBJECT

public:
    explicit TfrmPodpisPDF(QWidget *parent = nullptr);

    /// Signs a file in its place, whole or not at all. Throws what is wrong, in words for the user.
    void SignPdf(const QString &file);

    void accept() override; ///< stays open when the card refuses

private:
    CertificateBox *m_certificates;
    SignatureCard *m_card = nullptr;
};
