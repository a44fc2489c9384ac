#pragma once

#include <QString>

// The dictionaries that are there from the first start: parameters, interest, banks, tax offices, places … The program
// brings a list for each, in data/lists/; a newer list is a newer file and its day in prefilled.cpp. It adds the rows
// that the database lacks: what users typed, changed or deleted stays as it is.
//
// An office may put lists of its own into the folder PREFILES of its database: PreBANK.csv, PreKRAJ.csv … They hold
// when they are new there, also for rows that exist. The first line of a file names columns of its table, each further
// one is a row; ";" stands between the values, dates are 2024-12-31. UTF-8 or Windows-1250. A file with a fault is told
// and changes nothing.

/// All but the long ones. Quick when there is nothing new.
void fillDictionaries();

/// A long one when it is needed: "MSC", which brings communes, districts and voivodeships along, or "KOD". True when
/// that changed its table; throws what is wrong with an office's file.
bool fillLongDictionary(const QString &name);

/// The section of program.ini that tells which lists this database has taken. It belongs to no other one.
extern const QString TakenLists;
