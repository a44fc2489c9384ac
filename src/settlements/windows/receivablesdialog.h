#pragma once

#include "settlements/receivables.h"

class QWidget;

// Each asks what the report is to list, and shows it.

void PrintReceivables(ReceivablesOptions::Order order, QWidget *parent);
void PrintBadDebts(QWidget *parent);
