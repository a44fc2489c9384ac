#pragma once

#include "base/row.h"
#include <optional>
#include <vector>

/// Who registers: a firm with the person behind it, and what forms tell of both. The rows are those of their tables,
/// with lookups.
struct Registrant {
    Row firm;
    std::optional<Row> owner; ///< the first one; a firm that is no natural person may have none
    std::vector<Row> accounts, places; ///< in the order in which forms name them
    std::optional<Row> secondPlace; ///< the further one of which an application to the register of businesses tells
    QString lastVatR, lastVatZ; ///< numbers of the last ones that were sent
    bool ownFirm = true; ///< the firm is his own, and not only open while his data are printed

    bool naturalPerson() const { return !firm["RodzajPodatnika"].isNull() && firm["RodzajPodatnika"].asInteger() == 0; }
};

/// Accounts as forms name them: the default ones, then the others that are to be printed.
std::vector<Row> accountsToPrint(const std::vector<Row> &accounts);
std::vector<Row> placesToPrint(const std::vector<Row> &places); ///< the default one first

/// How many bank accounts and places of business the main form shows. The others go on attachments.
struct MainForm {
    int accounts, places;
};
MainForm mainFormOf(const Registrant &registrant); ///< NIP-1 of a natural person, NIP-2 of others

constexpr int accountsOnNipB = 10, placesOnNipC = 8;

/// The values of all registration forms:
///   firm.NIP, owner.Nazwisko     columns of both
///   account1.Bank, place2.Data   those of accounts and places, numbered from 1
///   account1.there, .holder, .number, .closed
///   seat.town                    addresses by their parts; also of books, home, registered, mail and place1
///   subject.NIP                  of the one who pays the taxes: the person, or the firm that is none
///   today
/// `answers` are what the user chose for this form, by the names of the questions.
Row registrationValues(const Registrant &registrant, const Row &answers, QDate today);

/// All 26 digits of a Polish account, whether it was typed with its check digits or without; others as they are.
QString wholeAccountNumber(const QString &typed);
