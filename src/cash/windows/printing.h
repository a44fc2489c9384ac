#pragma once

#include <QString>

class QWidget;

/// Prints the item on which the module's table stands; asks for the copies. `layout` "" is that of its cash desk.
void printCashDocument(const QString &layout, QWidget *parent);

// For other windows, without a question. They throw "Brak dokumentu o tym identyfikatorze (…)".
void PrintKpKwById(int item);
void PrintKpKwByPaymentId(int payment); ///< for firms without cash reports: the payment itself is the document
void PrintKpKw(int id); ///< an item, or a payment where the firm keeps no cash reports
