/*
 * Checks how the taxpayer's name, numbers and address are put together from the rows of the firm
 * and its owner. RodzajPodatnika decides: with 1 the firm is the taxpayer, with 0 the owner is.
 * The two rows are changed step by step, so later checks depend on the earlier settings.
 */
#include "base/errors.h"
#include "tax/taxpayer.h"
#include <gtest/gtest.h>

TEST(Taxpayer, IsTheFirmOrItsOwner)
{
    Row firm{{"Nazwa", "Jaźń"}, {"NIP", "725-100-01-23"}, {"RodzajPodatnika", 1}, {"Województwo", 4},
             {"KrajKod", "PL"}, {"Nr domu_7", "5a"},      {"Miejscowosc", "Łódź"}};
    Row owner{{"Imię", "Łucja"},     {"NIP", "725-111"}, {"Nazwisko", "Łoś"},  {"Data urodzenia", QDate(1970, 5, 31)},
              {"Z Województwo", 15}, {"Województwo", 1}, {"Z Nr Domu_7", "7"}, {"Z Miejscowość", "Żabia Wola"}};
    const Taxpayer company = taxpayerOf(firm, {});
    EXPECT_EQ(company.displayName(), "Jaźń");
    EXPECT_EQ(company.voivodeship + ' ' + company.town + ' ' + company.houseNo, "łódzkie Łódź 5a");

    // The heading may hold an address under the name. It is dropped when the official name is the
    // whole first line, but the first case keeps its second line, so that match alone doesn't
    // decide. An empty official name leaves the heading as it is.
    for (const auto &[heading, official, name] :
         {std::tuple("Jaźń\r\nsp. z o.o.", "Jaźń", "Jaźń\r\nsp. z o.o."),
          {"Jaźń sp. z o.o.\r\nul. Długa 9, Łódź", "Jaźń sp. z o.o.", "Jaźń sp. z o.o."},
          {"Jaźń sp. z o.o.\r\nul. Długa 9, Łódź", "Jaźń", "Jaźń sp. z o.o.\r\nul. Długa 9, Łódź"},
          {"Jaźń sp. z o.o.", "", "Jaźń sp. z o.o."}}) {
        firm.set("NazwaPelna", heading);
        firm.set("NazwaPelnaPIT", official);
        EXPECT_EQ(taxpayerOf(firm, {}).fullName, name);
    }
    firm.set("RodzajPodatnika", 0);
    // A person needs an owner's row; without it there is an error, not an empty taxpayer.
    EXPECT_THROW(taxpayerOf(firm, {}), Error);
    const Taxpayer person = taxpayerOf(firm, owner);
    EXPECT_EQ(person.displayName(), "Łucja Łoś");
    // The owner's number is the taxpayer's, and the firm's is kept beside it.
    EXPECT_EQ(person.nip + '/' + person.firmNip, "725-111/725-100-01-23");
    EXPECT_EQ(person.born, QDate(1970, 5, 31));
    EXPECT_EQ(person.voivodeship + ' ' + person.town + ' ' + person.houseNo, "zachodnio-pomorskie Żabia Wola 7");

    // While both addresses are filled, the one with the prefix Z wins. Clearing the other shows
    // that the choice in @KOps falls back to the filled one; with both empty the voivodeship is an
    // empty text.
    owner.set("Województwo", QVariant());
    owner.set("@KOps", 2); // letters go to the registered address, which isn't filled
    EXPECT_EQ(taxpayerOf(firm, owner).voivodeship, "zachodnio-pomorskie");
    owner.set("Z Województwo", QVariant());
    EXPECT_EQ(taxpayerOf(firm, owner).voivodeship, "");
}
