#pragma once

class QWidget;

/// How the current owner's income is taxed in the year of work.
void printFormOfTaxationStatement(QWidget *parent);
/// Asks for a certificate that the current owner has no tax arrears.
void printNoArrearsRequest(QWidget *parent);
