#pragma once

#include <QString>

class Dataset;

/// The address in the columns "Ulica", "Nr domu" ... of the current row, each named after `prefix` ("Z ", "K "), in one
/// line.
QString FormatAddress(const Dataset &dataset, const QString &prefix = {});

enum class WrongAccount { Warn, Raise };
/// Tells the user when an account number looks wrong. `checkField` holds the check digits that are shown beside it.
void CheckBankAccountField(const Dataset &dataset, const QString &accountField, const QString &checkField,
                           WrongAccount reaction = WrongAccount::Warn);
