#include "edecl/windows/podpispdf.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/settings.h"
#include "support/scripted_messages.h"
#include "support/signature_card.h"
#include "support/windows.h"
#include <QPainter>
#include <QPdfWriter>

TEST(PodpisPDF, SignsAllFilesOfARunWithOnePin)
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
    TfrmPodpisPDF signature;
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
    ASSERT_EQ(signature.exec(), QDialog::Accepted);
    for (const char *name : {"a.pdf", "b.pdf"}) {
        const QString file = card.folder() + '/' + name;
        {
            QPdfWriter writer(file);
            QPainter(&writer).drawText(500, 500, "Zestawienie");
        }
        signature.SignPdf(file);
        EXPECT_TRUE(runShell(card.folder(), QString("pdfsig -nocert %1 | grep 'Signature is Valid'").arg(name)));
    }
    replaceFile(card.folder() + "/c.pdf", "nie PDF");
    EXPECT_THROW(signature.SignPdf(card.folder() + "/c.pdf"), Error);
    EXPECT_EQ(readFile(card.folder() + "/c.pdf"), "nie PDF");
    computerIni().close();
}
