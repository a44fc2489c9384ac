#pragma once

#include "transfers/declarationtransfers.h"

class Dataset;
class QWidget;

// Transfers that other windows prepare: the user says from which account and when, and is told how many there are.

/// Of the tax that a VAT declaration of the current firm asks for.
void payVat(const Dataset &declaration, VatForm form, QWidget *parent);

/// Of an owner's income tax and contributions for the period of `declaration`, a row of PIT5 or PIT28. The owner is the
/// one on which `DM().OwnerT` stands; one of his firms pays.
void payIncomeTax(const Dataset &declaration, IncomeTax tax, QWidget *parent);

/// Of payments of the ledger: the "@I" of rows in PLATNOSC. Those that are paid are left out, and so are those whose
/// contractor is gone, which the user is told. Answers how many transfers were made.
int prepareTransfers(const QList<int> &payments, QWidget *parent);
