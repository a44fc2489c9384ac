#include "base/accountparts.h"
#include <gtest/gtest.h>

static QString joined(const AccountParts &parts)
{
    return parts.checkDigits + '|' + parts.bank + '|' + parts.rest;
}

TEST(AccountParts, EveryLayoutIsSplit)
{
    const struct {
        const char *account, *recipient, *payer;
    } cases[]{
        {"83 1010 1023 0000 2613 9510 0000", "83|10101023|0000 2613 9510 0000", "83||10101023 0000 2613 9510 0000"},
        {"1010 1023 0000 2613 9510 0000", "|10101023|0000 2613 9510 0000", "||10101023 0000 2613 9510 0000"},
        {"83101010230000261395100000", "83|10101023|0000261395100000", "83||101010230000261395100000"},
        {"83-10101023-26-139", "83|10101023|26-139", "83||10101023-26-139"},
        {"10101023-26-139-51", "|10101023|26-139-51", "||10101023-26-139-51"},
        {"84101010230000261395100000", "|84101010|30000261395100000", "||84101010230000261395100000"},
        {"0000 2613 9510 0000", "||0000 2613 9510 0000", "||0000 2613 9510 0000"},
    };
    for (const auto &[account, recipient, payer] : cases) {
        EXPECT_EQ(joined(SplitRecipientAccount(account)), recipient);
        EXPECT_EQ(joined(SplitPayerAccount(account)), payer);
    }
}

TEST(AccountParts, ArePutTogetherWithTheirCheckDigits)
{
    const QString printed = "83 1010 1023 0000 2613 9510 0000";
    const AccountParts mistyped{"38", "10101023", "0000 2613 9510 0000"};
    EXPECT_EQ(FormatAccountForPrint(SplitPayerAccount("83101010230000261395100000")), printed);
    EXPECT_EQ(FormatAccountForPrint(mistyped), "");
    EXPECT_EQ(CheckRecipientAccountLayout(mistyped), WholeAccount(AccountLayout::SixGroups, printed, printed.mid(3)));
    EXPECT_EQ(CheckPayerAccountLayout({{}, {}, "10101023-0000-2613-9510-0000"}).withCheckDigits,
              "83 1010 1023-0000-2613-9510-0000");

    const QString check = NrbCheckDigits("101010232613951", AccountText::WithoutCheckDigits);
    EXPECT_EQ(CheckRecipientAccountLayout({{}, "10101023", "26-139-51"}),
              WholeAccount(AccountLayout::BankAndAccount, check + "-10101023-26-139-51", "10101023-26-139-51"));
    EXPECT_EQ(CheckPayerAccountLayout({{}, {}, "10101023 26-139-51"}).withCheckDigits, check + " 10101023 26-139-51");
    EXPECT_EQ(CheckPayerAccountLayout({{}, {}, "101010230000261395100000"}), WholeAccount());

    EXPECT_EQ(FormatAccountNumber("83-10101023-0000261395100000"), printed);
    EXPECT_EQ(FormatAccountNumber("10101023-26-139-51"), "10101023-26-139-51");
}
