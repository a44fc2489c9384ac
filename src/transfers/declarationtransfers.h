#pragma once

#include "transfers/createtransfers.h"
#include "transfers/printconfig.h"

// What a declaration asks to be paid, from its row and, for income taxes, from the row of its owner. The account that
// pays is the caller's to add.

enum class VatForm { Vat7, Vat12 };
TPrzelPitRec vatTransfer(const Row &declaration, VatForm form);
TPrzelPitRec incomeTaxTransfer(const Row &declaration, const Row &owner, const QString &symbol);
TPrzelZusRec zusTransfer(const Row &declaration, const Row &owner); ///< without its amounts

DeclarationLink linkOf(const Row &declaration, VatForm form);
DeclarationLink linkOf(const Row &declaration, IncomeTax tax);
/// What one of these firms has prepared for the declaration and not sent yet: "230,00, 31-01-2014".
QString waitingTransfer(const DeclarationLink &declaration, const QList<int> &firms);

/// The firms whose income the owner has, from whose accounts he can pay, as far as the user may open them; without any
/// the current one.
QList<int> firmsThatPayFor(int owner);

/// The symbol that users set for an income tax; warns when there is none, and proposes one.
QString symbolForTransfer(IncomeTax tax);
