#include "app/program.h"
#include "edecl/windows/edekhist.h"
#include "vat/windows/vat7.h"
#include <QAction>

TEST_F(Program, TheMenuOpensTheVatDeclarationsOfTheYear)
{
    start();
    EXPECT_TRUE(offered("&Okna").contains("Deklaracja VAT-7"));
    int months = 0;
    inDialog<TfrmVAT7>([&](TfrmVAT7 &declarations) {
        months = declarations.Table->recordCount();
        picture(declarations, "app-vat7");
        declarations.close();
    });
    EXPECT_TRUE(WindowRegistry::instance().open("actVat7"));
    EXPECT_EQ(months, WorkingDate().month());
    EXPECT_EQ(user.take(), "");
    EXPECT_TRUE(window->close());
}

TEST_F(Program, TheHistoryOfEDeclarationsPrintsTheirConfirmations)
{
    start();
    QzTable sent("EDEKHIST");
    sent.open();
    sent.append();
    sent["Rok"] = 2014;
    sent["UPO_IMAGE"] = QByteArray("<UPO><NumerReferencyjny>abc</NumerReferencyjny></UPO>");
    sent.post();
    bool isShown = false;
    inDialog<TfrmEdekHist>([&](TfrmEdekHist &history) {
        for (QAction *action : history.findChildren<QAction *>())
            if (action->toolTip().startsWith("Drukuj potwierdzenie"))
                action->trigger();
        if ((isShown = preview())) {
            picture(*preview(), "app-upo");
            preview()->close();
        }
        history.close();
    });
    TfrmEdekHist::showVatHistory(2014);
    EXPECT_TRUE(isShown);
    EXPECT_EQ(user.take(), "");
}
