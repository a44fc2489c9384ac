#pragma once

#include "settlements/receivables.h"

class QWidget;

// Each asks what the report is to list, and shows it.

void printReceivables(ReceivablesOptions::Order order, QWidget *parent);
void printBadDebts(QWidget *parent);
