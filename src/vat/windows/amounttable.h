#pragma once

#include <QList>

class DataSource;
class FieldControls;
class QWidget;

/// A line of a VAT declaration: what it declares, its net amount and its VAT. Amounts that follow from others can't be
/// typed.
struct AmountLine {
    const char *text;
    const char *net = nullptr;
    const char *vat = nullptr;
    enum Kind { Typed, Reckoned } kind = Typed;
};

/// The lines as a table with a heading over each column of amounts.
QWidget *amountTable(DataSource &source, FieldControls &fields, const QList<AmountLine> &lines,
                     const char *netTitle = "Netto", const char *vatTitle = "Podatek");
