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
