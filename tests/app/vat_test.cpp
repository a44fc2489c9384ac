#include "app/program.h"
#include "vat/windows/vat7.h"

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
