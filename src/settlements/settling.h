#pragma once

#include "payments/payments.h"

// What users do with open items by hand. As in payments/payments.h, the functions take the rows of one document and
// return them as they should be. Each throws, with a text for the user, when the rows can't be treated so.

/// Joins a payment that no document asked for to an instalment of its side and currency. What it doesn't cover stays as
/// it is; what it has too much stays free, as `advance`, which is a new row. An instalment that its user typed as paid
/// takes it for that money.
Settlement associatePayment(Payments payments, qint64 instalment, const Payment &free);

/// Takes a part off an open instalment, to be paid on another day. `foreign` counts in its currency.
Payments divideInstalment(Payments payments, qint64 id, Currency foreign, QDate due);

/// Joins open instalments in one currency into `kept`, whose due date and form hold. They are gone when they amount to
/// nothing.
Payments mergeInstalments(Payments payments, const std::vector<qint64> &ids, qint64 kept);

/// What was paid above an instalment becomes an open one of the other side: it can be set off, or paid back.
Payments askBackSurplus(Payments payments, qint64 id);

/// One amount that two contractors' claims go out by.
struct SetOff {
    qint64 received = 0; ///< the row that the firm was to receive
    qint64 paid = 0; ///< the one that it was to pay
    Currency amount; ///< in their currency

    bool operator==(const SetOff &) const = default;
};

/// How open instalments of both sides go out against each other, the oldest due dates first. They may belong to several
/// documents, but have one currency.
std::vector<SetOff> planCompensation(Payments payments);

/// Makes an instalment one of exactly that amount: what it asks for above that becomes a new row like it.
Payments cutInstalment(Payments payments, qint64 id, Currency foreign);

/// Pays an instalment with the one that `partner` names. Both take one rate, that of the day.
Payments setOffInstalment(Payments payments, qint64 id, qint64 partner, const ExchangeRate &rate, QDate day, int form);
