/*
 * Fixes three rules of the window registry with plain widgets and a counting function: a right
 * decides whether a command runs, closing a window leads back once, and opening the window in use
 * closes it unless it is minimized. Every test opens a database first and fills a registry of its
 * own. The rights hook and the name of the active window live outside the registry, in program()
 * and session().
 */
#include "core/program.h"
#include "core/session.h"
#include "support/open_database.h"
#include "ui/windows/registry.h"
#include <QApplication>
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
    // The hook refers to rights on this test's stack, so it has to go before they do.
    program().hasRight = {};
}

TEST(WindowRegistry, LeadsBackOnceTheUserClosesAWindow)
{
    const OpenDatabase db;
    WindowRegistry registry;
    QWidget ledger, cash;
    registry.add({.name = "ledger", .window = [&] { return &ledger; }});
    registry.add({.name = "cash", .window = [&] { return &cash; }});
    int returns = 0;
    const auto visit = [&](const std::function<void()> &leave) {
        registry.open("ledger");
        registry.onceClosed("ledger", [&] { ++returns; });
        leave();
        // A way back that is queued must run before the count is read. The exchange then starts
        // the next visit at zero.
        QCoreApplication::processEvents();
        return std::exchange(returns, 0);
    };
    EXPECT_EQ(visit([&] { ledger.close(); }), 1);
    EXPECT_EQ(visit([&] { registry.open("cash"); }), 0) << "he went on to another one";
    EXPECT_EQ(visit([&] { registry.closeMainWindows(); }), 0);
    // No way back is registered this time, so one left over from the visits that ended without
    // closing would be counted here.
    registry.open("ledger");
    ledger.close();
    QCoreApplication::processEvents();
    EXPECT_EQ(returns, 0) << "each visit has its own way back";
}

TEST(WindowRegistry, BringsBackAMinimizedWindowInPlaceOfClosingIt)
{
    const OpenDatabase db;
    WindowRegistry registry;
    QWidget ledger;
    ledger.setObjectName("ledger");
    registry.add({.name = "ledger", .window = [&] { return &ledger; }});
    registry.open("ledger");
    session().activeWindow = "ledger";
    ledger.showMinimized();
    registry.open("ledger");
    EXPECT_TRUE(ledger.isVisible() && !ledger.isMinimized());
    registry.open("ledger");
    EXPECT_FALSE(ledger.isVisible()) << "the command of the window in use closes it";
}
