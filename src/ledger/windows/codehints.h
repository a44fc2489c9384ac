#pragma once

#include <QString>

class DataGrid;

// The lists behind an entry have short codes and titles. What they stand for shows beside the cell that is being typed,
// and where the mouse rests on a title.

QString meaningOf(const QString &column, int code); ///< "Cel", 1: "sprzedaż opodatkowana: odliczany jest cały VAT"
void explainTitles(DataGrid &grid);
