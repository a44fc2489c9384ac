#include "edecl/windows/register.h"

#include "edecl/history.h"
#include "edecl/windows/podpispdf.h"
#include "print/paper/signing.h"

void registerDeclarationWindows(WindowRegistry &) // the others' windows lead to its own
{
    keepDataModule<TdtmEdek>();
    askForPdfSigner() = [](QWidget *window) -> PdfSigner {
        const auto signature = std::make_shared<TfrmPodpisPDF>(window);
        if (signature->exec() != QDialog::Accepted)
            return {};
        signature->setParent(nullptr); // it lives as long as somebody signs
        return [signature](const QByteArray &document) { return signature->SignPdf(document); };
    };
}
