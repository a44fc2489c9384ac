#include "data/taxpayer.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/uncounted.h"

TEST(OwnersTaxOffice, IsNamedAsTheFirmWantsIt)
{
    const OpenDatabase db;
    ScriptedMessages user;
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa") VALUES(1,'A'))");
    database().exec(R"(INSERT INTO bin."URZSKARB"("@I","Kod","Nazwa") VALUES(3,'0202','Bolesławiec'))");
    Row owner{{"Urząd Skarbowy", "Bolesławiec"}, {"@IUrządSkarbowy", 3}, {"USNazwa1", "Urząd Skarbowy"},
              {"USNazwa2", "w Bolesławcu"},      {"Województwo", 0},     {"Z Województwo", 4}};
    EXPECT_EQ(OwnerTaxOfficeName(owner), "Bolesławiec");
    EXPECT_EQ(OwnerTaxOfficeCode(owner), "0202");
    EXPECT_EQ(OwnerVoivodeshipName(owner), "łódzkie");
    database().exec(R"(UPDATE bin."FIRM" SET "@USFullName"=1)");
    EXPECT_EQ(OwnerTaxOfficeName(owner), "Urząd Skarbowy w Bolesławcu");
    EXPECT_EQ(user.take(), "");

    EXPECT_EQ(OwnerTaxOfficeName({}), "");
    EXPECT_EQ(user.take(), "W Nieokreślony urząd skarbowy");
    EXPECT_EQ(OwnerTaxOfficeCode({}) + OwnerVoivodeshipName({}), "");
}

TEST(FirmTaxpayer, HasTheNumberOfItsOwner)
{
    const OpenDatabase db;
    ScriptedMessages user;
    database().exec(R"(INSERT INTO bin."URZSKARB"("@I","Kod","Nazwa") VALUES(3,'0202','Bolesławiec'))");
    storeUncounted(R"(INSERT INTO bin."FIRM"("@I","Nazwa","NIP","@IUrzad") VALUES(1,'LIS','526-104-40-16',3))");
    database().exec(R"(INSERT INTO bin."OWNERS"("@I","Imię","Nazwisko","NIP") VALUES(1,'Anna','Lis','PL5261044631'))");
    storeUncounted(R"(INSERT INTO bin."PRZYCH"("@I","@IFirma","@IOwner") VALUES(1,1,1))");
    const auto told = [&](int kind, const char *ofOwner) {
        database().exec(R"(UPDATE bin."FIRM" SET "RodzajPodatnika"=?1)", {kind});
        database().exec(R"(UPDATE bin."OWNERS" SET "NIP"=?1)", {ofOwner});
        FirmTaxpayer(1);
        return user.take();
    };
    constexpr int person = 0, partnership = 1;
    EXPECT_TRUE(told(person, "5261044631")
                    .startsWith("W W danych firmy LIS jest NIP 526-104-40-16, a w danych "
                                "właściciela (Anna Lis) 5261044631."));
    EXPECT_EQ(told(person, "PL5261044016"), "");
    EXPECT_EQ(told(person, nullptr), "");
    EXPECT_EQ(told(partnership, "5261044631"), "");
}
