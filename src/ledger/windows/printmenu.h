#pragma once

#include "entries/books.h"

class QMenu;
class QWidget;

/// The books of the working period and their summaries.
void addLedgerPrintouts(QMenu &menu, const Books &books, QWidget &window);
/// The VAT registers, which may have rows of entries from other periods.
void addRegisterPrintouts(QMenu &menu, const Books &books, QWidget &window);
