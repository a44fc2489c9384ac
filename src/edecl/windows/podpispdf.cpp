/*
 * Logs in to a signature card once and then signs one PDF document after another with it.
 */
#include "edecl/windows/podpispdf.h"

#include "base/errors.h"
#include "edecl/pdfsignature.h"
#include "edecl/windows/certificatebox.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include "ui/dialogs/okcancel.h"
#include <QVBoxLayout>

TfrmPodpisPDF::TfrmPodpisPDF(QWidget *parent)
    : QDialog(parent),
      m_certificates(new CertificateBox(
          {.pin = "Podaj P&IN", .noCertificate = "Nieokreślony certyfikat", .noPin = "Nieokreślony PIN"}))
{
    setWindowTitle("e-Podpis");
    addHelpKey(*this, "313");
    auto *buttons = new OkCancel(*this, {}, "&Podpisz");
    auto *page = new QVBoxLayout(this);
    page->addWidget(m_certificates);
    page->addStretch();
    page->addWidget(buttons);

    // Connected before the cards are read, so a choice made during that reading already reaches
    // the button.
    connect(m_certificates, &CertificateBox::chosen, buttons,
            [this, buttons] { buttons->ok->setEnabled(m_certificates->hasChoice()); });
    m_certificates->readCards();
    m_certificates->setFocus();
}

void TfrmPodpisPDF::accept()
{
    guarded([this] {
        // login() comes first, so its exception leaves the dialog open and m_card unchanged. The
        // card is only borrowed from the certificate box.
        m_card = &m_certificates->login();
        QDialog::accept();
    });
}

QByteArray TfrmPodpisPDF::SignPdf(const QByteArray &document) const
{
    // The pointer is null until a login has succeeded.
    if (!m_card)
        throw Error("Nieokreślony certyfikat do podpisu!");
    return signedPdf(document, *m_card);
}
