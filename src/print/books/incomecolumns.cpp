/*
 * Defines the amount columns of the ledger and the revenue register as lists of indexes into
 * BookSums, with their headings and line classes. Pages and sums go through the same lists, and
 * IncomeColumn::of adds up the amounts of one column. Columns that share a group have to stand
 * side by side to come under one heading.
 */
#include "print/books/incomecolumns.h"

Currency IncomeColumn::of(const BookSums &all) const
{
    Currency amount;
    // An index outside BookSums throws, because its operator uses `at`.
    for (const int index : sums)
        amount += all[index];
    return amount;
}

bool hasAdvertisingColumn(int year)
{
    return year < 2007;
}

QList<IncomeColumn> ledgerColumns(int year)
{
    const bool advertising = hasAdvertisingColumn(year);
    const Html revenue = "Przychód", costs = "Wydatki (koszty)";
    QList<IncomeColumn> columns = {
        {{0}, "stylLT", "wartość sprzedaży towarów i usług", revenue},
        {{1}, "stylLT", "pozostałe przychody", revenue},
        {{0, 1}, "stylLTR", "razem przychód<BR>(7+8)", revenue},
        {{2}, "stylT", "Zakup towarów handlowych i materiałów wg cen zakupu"},
        {{3}, "stylLT", "Koszty uboczne zakupu"},
    };
    if (advertising)
        columns << IncomeColumn{{4}, "stylLT", "koszty reprezent. i reklamy objęte limit.", costs};
    // The numbers in the headings count from 7: with advertising as column 12 the costs are 12 to
    // 14 and their total is 15; without it they are 12 and 13, and the total is 14.
    columns << IncomeColumn{{5}, "stylLT", "wynagr. w gotówce i w naturze", costs}
            << IncomeColumn{{6}, "stylLT", "pozostałe wydatki", costs}
            << (advertising ? IncomeColumn{{4, 5, 6}, "stylLTR", "razem wydatki<BR>(12+13+14)", costs}
                            : IncomeColumn{{5, 6}, "stylLTR", "razem wydatki<BR>(12+13)", costs})
            << IncomeColumn{{7}, "stylTR", {}};
    return columns;
}

Currency ledgerIncome(const BookSums &sums)
{
    // Index 4 is left out, just as ledgerColumns has no column for it from 2007 on.
    return sums.of({0, 1}) - sums.of({2, 3, 5, 6});
}

QList<IncomeColumn> revenueRegisterColumns()
{
    const Html taxed = "Kwota przychodu opodatkowana wg stawki";
    return {{{0}, "stylLT", "20 %", taxed},
            {{1}, "stylLT", "17 %", taxed},
            {{2}, "stylLT", "8,5 %", taxed},
            {{3}, "stylLT", "5,5 %", taxed},
            {{4}, "stylLTR", "3 %", taxed},
            {{0, 1, 2, 3, 4}, "stylT", "Ogółem przychody"},
            {{5}, "stylLTR", "10,0 %", "Przychód<BR>wg stawki"}};
}
