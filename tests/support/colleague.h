#pragma once

#include "core/datamodule.h"
#include "support/agreeing_user.h"
#include "support/open_database.h"
#include "support/process.h"
#include <gtest/gtest.h>

/// Two users at the books that are open now; both open them anew. Ours works here. His colleague, user 2, works in
/// another process: he begins when he is waited for, goes on after a `pause` when he is waited for again, and stays at
/// what he is typing until our user is done.
inline void workBeside(const std::function<void(const std::function<void()> &pause)> &colleague,
                       const std::function<void(const std::function<void()> &wait)> &own)
{
    DataModules::closeAllTables();
    const QString folder = database().root(), firm = database().firmFolder();
    closeDatabase();
    const auto openBooks = [&] {
        openDatabase(folder);
        openFirm(firm);
    };
    OtherProcess other([&](const OtherProcess::Line &line) {
        const auto pause = [&line] {
            line.tell();
            line.await();
        };
        line.await();
        OpenDatabase::setUser(2);
        const AgreeingUser agrees;
        openBooks();
        colleague(pause);
        pause();
    });
    openBooks();
    own([&other] {
        other.tell();
        other.await();
    });
    other.tell();
    EXPECT_TRUE(other.finished());
}
