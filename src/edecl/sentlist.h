#pragma once

#include "edecl/serialvat7.h"

/// Which e-declarations the list of an office has, and in which order.
struct SentListChoice {
    enum Order { ByFirm, BySending, ByPeriod };
    enum Receipts { Missing, There, Any };

    QDate from, to; ///< of sending
    Order order = BySending;
    Receipts receipts = Missing;
    bool onlyHighlighted = false; ///< firms
    bool onlyVat7 = false;
};

/// One line of it.
struct SentDeclaration {
    QString who; ///< the firm, or the owner for his income tax
    int type = 0;
    int year = 0;
    std::optional<int> month;
    QDateTime sent, arrived;
    QString refId;
};

/// What these firms and their owners sent.
std::vector<SentDeclaration> sentDeclarations(const OfficeFirms &firms, const SentListChoice &choice);
void printSentDeclarations(const OfficeFirms &firms, const SentListChoice &choice);
