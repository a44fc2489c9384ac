#include "edecl/windows/podpispdf.h"

#include "base/errors.h"
#include "edecl/pdfsignature.h"
#include "edecl/windows/certificatebox.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

TfrmPodpisPDF::TfrmPodpisPDF(QWidget *parent)
    : QDialog(parent),
      m_certificates(new CertificateBox(
          {.pin = "Podaj P&IN", .noCertificate = "Nieokreślony certyfikat", .noPin = "Nieokreślony PIN"}))
{
    setWindowTitle("e-Podpis");
    addHelpKey(*this, "313");
    auto *buttons = new QDialogButtonBox;
    QPushButton *sign = buttons->addButton("&Podpisz", QDialogButtonBox::AcceptRole);
    sign->setDefault(true);
    buttons->addButton("&Anuluj", QDialogButtonBox::RejectRole);
    auto *page = new QVBoxLayout(this);
    page->addWidget(m_certificates);
    page->addStretch();
    page->addWidget(buttons);

    connect(m_certificates, &CertificateBox::chosen, sign,
            [this, sign] { sign->setEnabled(m_certificates->hasChoice()); });
    connect(buttons, &QDialogButtonBox::accepted, this, &TfrmPodpisPDF::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    m_certificates->ReadCards();
    m_certificates->setFocus();
}

void TfrmPodpisPDF::accept()
{
    guarded([this] {
        m_card = &m_certificates->Login();
        QDialog::accept();
    });
}

QByteArray TfrmPodpisPDF::SignPdf(const QByteArray &document) const
{
    if (!m_card)
        throw Error("Nieokreślony certyfikat do podpisu!");
    return signedPdf(document, *m_card);
}
