/*
 * Checks on a freshly started program that the dictionaries supplied with it answer: countries,
 * tax offices, localities, banks, interest rates and currencies. Each part sets a key or an
 * account number in a record and reads the fields that follow from it. The records are cancelled,
 * so nothing is stored and the window can close at the end.
 */
#include "app/program.h"
#include "contractors/kdm.h"
#include "currencies/currencies.h"
#include "data/dm.h"
#include "firms/localities.h"
#include "payments/dtmplatnosc.h"
#include "payments/interest.h"
#include "support/day.h"

/// What a new user finds without having typed one dictionary.
struct DictionariesInTheProgram : Program {
    DictionariesInTheProgram() { start(); }
    ~DictionariesInTheProgram() override { EXPECT_TRUE(window->close()); }
};

TEST_F(DictionariesInTheProgram, ServeFromTheFirstStart)
{
    QzTable &owner = DM().OwnerT;
    owner.append();
    owner["Z @IKraj"].setValue(database().value(R"(SELECT "@I" FROM bin."KRAJ" WHERE "Nazwa"='Niemcy')"));
    owner["@IUrządSkarbowy"].setValue(database().value(R"(SELECT "@I" FROM bin."URZSKARB" WHERE "Kod"='0202')"));
    EXPECT_EQ(owner["ZKrajKod"].asString(), "DE");
    EXPECT_EQ(owner["USNazwa1"].asString(), "Urząd Skarbowy w Bolesławcu");
    owner.cancel();

    QzTable &firm = DM().FirmT;
    firm.edit();
    const AddressGroup seat(firm, "");
    EXPECT_EQ(seat.locality(), 0); // which fills them
    // Locate finds the town just because the call of locality above has filled the table; the
    // order must stay.
    ASSERT_TRUE(DM().tblMSC.Locate("NMSC", {"Szklarska Poręba"}));
    seat.setLocality(DM().tblMSC["@I"].asInteger());
    EXPECT_EQ(firm["Województwo"].displayText() + ' ' + firm["Gmina"].asString(), "dolnośląskie Szklarska Poręba");
    firm.cancel();

    QzTable &contractor = dataModule<TKDM>().KontrT;
    contractor.EnsureOpen();
    contractor.append();
    contractor["BankKonto"] = "83 1010 1023 0000 2613 9510 0000";
    EXPECT_FALSE(contractor["BankNazwa"].asString().isEmpty());
    contractor.cancel();

    const InterestRules rules = dataModule<TdtmPlatnosc>().interestRulesOf(InterestKind::Statutory);
    // 1000 × 11.25 % × 30 / 365 is 9.246, rounded to 9.25.
    EXPECT_EQ(CalcLateInterest(rules, 1000, day("31.12.2023"), day("30.1.2024")), 9.25_zl); // 30 days of 11.25 %
    EXPECT_GT(dataModule<TdtmWaluty>().FindByCode("EUR"), 0);
    EXPECT_EQ(user.take(), "");
}
