#include "maintenance/sameaccounts.h"

#include <gtest/gtest.h>

TEST(SameAccounts, AreFoundHoweverTheyWereChanged)
{
    const QDateTime first(QDate(2020, 1, 2), QTime(8, 0)), later(QDate(2021, 1, 2), QTime(8, 0));
    constexpr int zloty = 1, euro = 2;
    const struct {
        const char *what;
        std::vector<OwnAccount> arriving, present;
        QHash<int, int> same;
    } cases[]{
        {"a number, however it is written",
         {{5, "Bank", "12 34"}},
         {{7, "Główny", "99"}, {8, "Inny", "1234"}},
         {{5, 8}}},
        {"renamed, with a new number",
         {{5, "Nowy", "12", zloty, first}},
         {{7, "Główny", "99", zloty, first}, {8, "Nowy", "77", zloty, later}},
         {{5, 7}}},
        {"each is one, though none has a number",
         {{5, "Główny", ""}, {6, "VAT", ""}},
         {{1, "VAT", ""}, {2, "Główny", ""}},
         {{5, 2}, {6, 1}}},
        {"twins keep their keys", {{5, "A", "12"}, {6, "A", "12"}}, {{6, "A", "12"}, {5, "A", "12"}}, {{5, 5}, {6, 6}}},
        {"the first account got its number and name",
         {{5, "mBank", "12", zloty, later, true}},
         {{7, "Główny", "", zloty, first, true}},
         {{5, 7}}},
        {"another currency", {{5, "Główny", "12", euro}}, {{7, "Główny", "", zloty}}, {}},
        {"another bank", {{5, "mBank", "12", zloty, later, true}}, {{7, "Główny", "99", zloty, first, true}}, {}},
    };
    for (const auto &[what, arriving, present, same] : cases)
        EXPECT_EQ(sameAccounts(arriving, present), same) << what;
}
