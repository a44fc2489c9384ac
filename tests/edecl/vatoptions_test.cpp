/*
 * Stores a correction reason and a previous income, reads them back, and checks that the income
 * stays out of the program's settings file.
 */
#include "core/secrets.h"
#include "edecl/vatoptions.h"
#include "support/infolder.h"

using VatOptions = InFolder;

TEST_F(VatOptions, KeepTheIncomeOutOfTheSharedSettings)
{
    qputenv("XDG_CONFIG_HOME", folder.path().toUtf8());
    Firm firm;
    firm.number = 5;
    session().setFirm(firm);
    EXPECT_EQ(storedVatOptions("VAT7", 2011).reason, "Tu wpisz uzasadnienie...");

    Declaration declaration;
    declaration.options.reason = "Pomyłka\nw dacie";
    storeCorrectionReason("VAT7", declaration);
    storeAuthorization({false, "", true, 98765.4_zl, {}}, 2011);
    // A zero income must not wipe the one stored before: 98765.4 is still expected for 2011, while
    // 2012 has none.
    storeAuthorization({false, "", true, 0_zl, {}}, 2011);
    const DeclarationOptions stored = storedVatOptions("VAT7", 2011);
    // A bare line feed comes back as a carriage return and line feed.
    EXPECT_EQ(stored.reason, "Pomyłka\r\nw dacie");
    EXPECT_TRUE(stored.authorizationData);
    EXPECT_EQ(stored.previousIncome, 98765.4_zl);
    EXPECT_EQ(storedVatOptions("VAT7", 2012).previousIncome, 0_zl);
    EXPECT_FALSE(programIni().read().contents().contains("98765"));
    qunsetenv("XDG_CONFIG_HOME");
}
