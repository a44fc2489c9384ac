#pragma once

class QWidget;

// What an owner writes to his tax office, printed from layouts.

void registerOwnerStatements(); ///< among the documents that are printed from layouts

/// How the current owner's income is taxed in the year of work.
void printFormOfTaxationStatement(QWidget *parent);
/// Asks for a certificate that the current owner has no tax arrears.
void printNoArrearsRequest(QWidget *parent);
