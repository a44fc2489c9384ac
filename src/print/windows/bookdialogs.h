#pragma once

#include "print/books/reading.h"
#include "print/books/summaries.h"
#include <optional>

class QWidget;

/// "Rejestr VAT - wydruk": which rows of a VAT register are printed, and how. Most of it is remembered. Nothing when
/// the user gives up. `from` and `to` are proposed in place of the period of work.
std::optional<RegisterOptions> AskVatRegisterPrintOptions(Book book, QWidget *parent, QDate from = {}, QDate to = {});

/// "Zestawienie kontraktów": one contract or all of them.
std::optional<ContractChoice> askContractChoice(QWidget *parent);
