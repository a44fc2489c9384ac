#pragma once

#include <QDialog>

class CertificateBox;
class SignatureCard;

/// "e-Podpis": the user chooses a certificate and types his PIN once, then all PDF documents of one run are signed. The
/// PIN is kept for as long as this lives.
///
///     TfrmPodpisPDF signature(this);
///     if (signature.exec() != QDialog::Accepted)
///         return;
///     for (QByteArray &document : documents)
///         document = signature.SignPdf(document);
class TfrmPodpisPDF : public QDialog {
    Q_OBJECT

public:
    explicit TfrmPodpisPDF(QWidget *parent = nullptr);

    /// Throws what is wrong, in words for the user. Files get their place only when they are signed: what lies where
    /// others may write can be exchanged.
    QByteArray SignPdf(const QByteArray &document) const;

    void accept() override; ///< stays open when the card refuses

private:
    CertificateBox *m_certificates;
    SignatureCard *m_card = nullptr;
};
