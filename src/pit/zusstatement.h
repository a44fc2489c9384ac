#pragma once

#include <QDate>
#include <QList>

/// Which contributions are listed, and how.
struct ZusStatementChoice {
    QDate from, to; ///< first days of months
    QList<int> owners; ///< "@I"
    QList<int> types; ///< ContributionType
    bool highlightedOnly = false; ///< said in the heading
    bool onlyUnpaid = false;
    bool totalOfEach = false; ///< after each owner
    bool byPaymentDate = false; ///< else by the month they are for
};

/// Shows what owners had to pay for their insurance, what they paid and what is left.
void printZusStatement(const ZusStatementChoice &choice);
