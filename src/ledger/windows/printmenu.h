#pragma once

#include "ledger/offers.h"

class QMenu;
class QWidget;

/// The printouts of the ledger: books, registers and summaries of the working period.
void addLedgerPrintouts(QMenu &menu, const Books &books, bool withVat, QWidget &window);
