#pragma once

class QWidget;
class TdtmKsiega;

/// Prints the internal invoice of the ledger's current entry, and issues it first where that is still to be done; asks
/// for that and for the copies.
void printInternalInvoice(TdtmKsiega &ledger, QWidget *parent);
