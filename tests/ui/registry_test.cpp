#include "core/program.h"
#include "support/open_database.h"
#include "ui/windows/registry.h"
#include <gtest/gtest.h>

TEST(WindowRegistry, OpensOnlyWhatTheUserMay)
{
    const OpenDatabase db;
    int runs = 0;
    QStringList rights;
    program().hasRight = [&](const QString &right) { return rights.contains(right); };
    WindowRegistry registry;
    registry.add({.name = "actKsiega", .right = "GO_KS", .run = [&] { ++runs; }});
    EXPECT_FALSE(registry.open("actKsiega"));
    rights = {"GO_KS"};
    EXPECT_TRUE(registry.open("actKsiega"));
    EXPECT_EQ(runs, 1);
    program().hasRight = {};
}
