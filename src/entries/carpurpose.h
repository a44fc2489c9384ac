#pragma once

#include <QDate>
#include <QHash>

/// What the other purchases of entries with cars are for: 1 taxed sales, 2 mixed ones ("Cel" of KSIEGPOZ), by the "@I"
/// of the entry. Of entries with VAT settled between the two days. Registers and declarations need it where the whole
/// net amount of a car is declared; they can't be made from an entry that has both purposes, which is an error.
QHash<int, int> purposesBesideCars(QDate from, QDate to);
