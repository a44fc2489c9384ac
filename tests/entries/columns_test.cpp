/*
 * Checks the names, short names and codes of ledger columns, which change with the year, and the
 * parameter list made from column numbers.
 */
#include "core/session.h"
#include "entries/columns.h"
#include <gtest/gtest.h>

TEST(LedgerColumns, AreCalledAsInTheBooksOfTheYear)
{
    EXPECT_EQ(LedgerColumnName(13, {2006, 12, 31}), "14 - pozost.wydatki");
    EXPECT_EQ(LedgerColumnName(13, {2007, 1, 1}), "13 - pozost.wydatki");
    EXPECT_EQ(LedgerColumnName(11, {2007, 1, 1}), "?");
    EXPECT_EQ(LedgerColumnName(24), "");

    const auto narrow = [](QString (*name)(int), QDate begin) {
        // The functions passed in take no date and read the period from the session, so it must be
        // set before they are called.
        session().setDates({.periodBegin = begin});
        QStringList names;
        for (int column : {2, 6, 11, 17, 22, 23})
            names += name(column);
        // An empty name shows as two spaces in a row, as for column 11 in 2014.
        return names.join(u' ');
    };
    EXPECT_EQ(narrow(LedgerColumnShortName, {2006, 1, 1}), "U85 7 12 16 U55 Uw");
    EXPECT_EQ(narrow(LedgerColumnShortName, {2014, 1, 1}), "U85 7  15 U55 Uw");
    EXPECT_EQ(narrow(ledgerColumnCode, {2006, 1, 1}), "U 7 12 16 U55 Uw");
    EXPECT_EQ(narrow(ledgerColumnCode, {2014, 1, 1}), "U 7 ? 15 U55 Uw");
    session().clear();
}

TEST(LedgerColumns, AreParametersOfAQuery)
{
    // Parameters come out in ascending order, not as given.
    EXPECT_EQ(LedgerColumnParamList({10, 9}), ":K9,:K10");
    EXPECT_EQ(LedgerColumnParamList({}), "");
}
