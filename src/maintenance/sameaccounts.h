#pragma once

#include <QDateTime>
#include <QHash>
#include <QString>
#include <vector>

/// One of a firm's own bank accounts, as one database has it.
struct OwnAccount {
    int key = 0;
    QString name, number;
    int currency = 0; ///< 0: not known
    QDateTime made{}; ///< when it was entered
    bool isDefault = false;
};

/// Which of the accounts that a firm has here each of the arriving ones is, by their keys: one can have been renamed or
/// have got another number on either side. Those that the firm doesn't have yet are left out.
QHash<int, int> sameAccounts(std::vector<OwnAccount> arriving, std::vector<OwnAccount> present);
