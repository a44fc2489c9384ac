/*
 * Checks which period has to be closed or opened before another one may be. An empty answer means
 * that nothing stands in the way.
 */
#include "tax/closingorder.h"
#include <gtest/gtest.h>
#include <vector>

TEST(ClosingOrder, FollowsTheYear)
{
    // Two months, then quarters; the rows stand as their window sorts them.
    const auto first = [](std::vector<bool> closed, int month) {
        // `closed` goes by time, for months 0, 2, 5 and 8, but the rows don't, so the code can't
        // rely on their order.
        const std::vector<DeclarationState> year{
            {5, true, closed[2]}, {0, false, closed[0]}, {8, true, closed[3]}, {2, false, closed[1]}};
        return whatComesFirst(year, month).toStdString();
    };
    EXPECT_EQ(first({false, false, false, false}, 0), "");
    EXPECT_EQ(first({false, false, false, false}, 2), "Najpierw zamknij poprzedni miesiąc.");
    EXPECT_EQ(first({true, true, false, false}, 5), "") << "what is behind it is open";
    // The neighbour in the way names the message: before quarter 5 comes month 2, before quarter 8
    // another quarter.
    EXPECT_EQ(first({true, false, false, false}, 5), "Najpierw zamknij poprzedni miesiąc.");
    EXPECT_EQ(first({true, true, false, false}, 8), "Najpierw zamknij poprzedni kwartał.");
    EXPECT_EQ(first({true, true, true, false}, 5), "") << "opened again";
    // A closed period can be opened only when the one after it is open; 8 has none after it.
    EXPECT_EQ(first({true, true, true, false}, 2), "Najpierw otwórz następny kwartał.");
    EXPECT_EQ(first({true, true, true, true}, 8), "");
}
