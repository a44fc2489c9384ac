#pragma once

#include "core/session.h"
#include "core/settings.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>

/// A database folder with the settings of user 3, without tables.
class InFolder : public testing::Test {
protected:
    InFolder()
    {
        session().databaseFolder = folder.path();
        User user;
        user.number = 3;
        user.name = "Łucja";
        session().setUser(user);
        userIni(1).open(session().binFile("user3.ini"));
    }
    ~InFolder() override
    {
        userIni(1).close();
        session().clear();
    }
    QTemporaryDir folder;
};
