#include "edecl/windows/podpispdf.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/settings.h"
#include "edecl/windows/register.h"
#include "print/paper/signing.h"
#include "support/scripted_messages.h"
#include "support/signature_card.h"
#include "support/windows.h"
#include "ui/windows/registry.h"
#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>

TEST(PodpisPDF, SignsAllDocumentsOfARunWithOnePin)
{
    const TestCard card;
    ScriptedMessages user;
    computerIni().open(card.folder() + "/komputer.ini");
    inDialog<TfrmPodpisPDF>([&](TfrmPodpisPDF &window) {
        picture(window, "podpis-pdf-bez-sterownika");
        press(Qt::Key_Escape);
    });
    EXPECT_EQ(TfrmPodpisPDF().exec(), QDialog::Rejected) << "no library is set";

    computerIni().write(u"eDeklaracja", u"PodpisDLL", TestCard::library);
    inDialog<TfrmPodpisPDF>([&](TfrmPodpisPDF &window) {
        press(Qt::Key_Return);
        EXPECT_EQ(user.take(), "E Nieokreślony PIN");
        type("1111");
        press(Qt::Key_Return);
        EXPECT_TRUE(user.take().startsWith("E Nieprawidłowy PIN"));
        picture(window, "podpis-pdf");
        type("1234");
        press(Qt::Key_Return);
    });
    registerDeclarationWindows(WindowRegistry::instance());
    auto window = std::make_unique<QWidget>();
    const PdfSigner sign = askForPdfSigner()(window.get());
    ASSERT_TRUE(sign);
    window.reset();
    for (const char *name : {"a.pdf", "b.pdf"}) {
        QBuffer document;
        document.open(QIODevice::WriteOnly);
        {
            QPdfWriter writer(&document);
            QPainter(&writer).drawText(500, 500, "Zestawienie");
        }
        replaceFile(card.folder() + '/' + name, sign(document.data()));
        EXPECT_TRUE(runShell(card.folder(), QString("pdfsig -nocert %1 | grep 'Signature is Valid'").arg(name)));
    }
    EXPECT_THROW(sign("nie PDF"), Error);
    computerIni().close();
}
