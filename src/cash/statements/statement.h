#pragma once

#include "base/codepages.h"
#include "base/currency.h"
#include <QDateTime>
#include <QString>
#include <optional>
#include <vector>

/// One payment, as the file of a bank or of another program's cash desk tells it.
struct StatementEntry {
    int line = 0; ///< of the file, from 1: where it begins
    QDateTime date; ///< at midnight where the file tells no time
    Currency amount; ///< above 0 the firm receives it
    QString account; ///< of the other side, see `accountIn`; "" for fees, interest and cash machines
    QString payer; ///< what some banks write where it has no account: a name, or their own words
    QString number; ///< "@NrInny"
    QString texts; ///< "Notatki"
    QString description; ///< "Opis2"

    /// Only the cash desk of an invoicing program names contractor and invoice.
    struct Desk {
        QString contractorCode;
        int contractorNumber = 0; ///< "Cecha1"
        int invoice = 0; ///< "@IFakt"
    } desk;

    QString otherSide() const { return account.isEmpty() ? payer.left(40) : account; } ///< "KontoBankowe"
};

/// What a file holds. Each format has a reader that fills it; what comes after them is the same for all.
struct BankStatement {
    /// Whose payments these are, as the file says it: several times, once or not at all.
    struct Account {
        QString number;
        QString currency; ///< "" when it isn't told
    };
    std::vector<Account> accounts;
    std::vector<StatementEntry> entries;
    struct Balance {
        QDate day;
        Currency amount;
    };
    std::optional<Balance> closing; ///< where the file tells it
    int lines = 0; ///< with those that are no payment of this report: trailers, other desks, other currencies, 0 zł
    int empty = 0; ///< of these, the ones without an amount in zł
    bool cashMachines = false; ///< some were taken out of a machine: nobody's account

    int skipped() const { return lines - int(entries.size()); }
};

/// What a reader must know of the report that the file is read into.
struct StatementTarget {
    QDate from;
    QString name; ///< of its bank account, or the long one of its cash desk
    QString file; ///< the file's name without folder and extension
};

/// Told of every payment that isn't in zł.
inline const QString otherCurrency =
    QStringLiteral("W tej wersji programu nie można odczytać danych dotyczących waluty innej niż PLN.");

/// Reads a whole file. Damaged ones are refused with the number of the line, and nothing of them is kept.
using StatementReader = BankStatement (*)(const QByteArray &bytes, const StatementTarget &target);

CodePage mt940Letters(const QByteArray &bytes); ///< in which such a file is written, where it isn't UTF-8

BankStatement readMt940(const QByteArray &bytes, const StatementTarget &target);
BankStatement readVideoTel(const QByteArray &bytes, const StatementTarget &target);
BankStatement readRaiffeisen(const QByteArray &bytes, const StatementTarget &target);
BankStatement readPbs(const QByteArray &bytes, const StatementTarget &target);
BankStatement readBzwbk(const QByteArray &bytes, const StatementTarget &target);
BankStatement readProfiPiek(const QByteArray &bytes, const StatementTarget &target);
