#pragma once

#include "core/qztable.h"

/// Who may add and change users, and how a password is kept: what follows from changes of a table of users.
class UserRules {
public:
    explicit UserRules(QzTable &users);

private:
    void bindFields();
    void protectFields();
    void newUser();
    void checkDelete();

    QzTable &UserT;
    int m_deletedUser = 0;
};

/// The smallest number from 1 on that no row of a general table has: users are numbered so.
int FirstFreeKey(const QzTable &table);
