#pragma once

#include "transfers/banks/systems.h"

/// What an export puts on the disk, and which transfers stand in it then.
struct BankFiles {
    struct File {
        QString path;
        QByteArray contents;
    };
    std::vector<File> files;
    bool numbered = false; ///< the user wants numbered files where one would grow too long
    QList<int> written; ///< "@I"
    QStringList leftOut; ///< orders that the files can't take, a line each: which one, and why
};

/// Whether files for that system take the transfer.
bool isTakenBy(const BankSystem &system, const Row &transfer, const ExportOptions &options, const PayerData &payer);

/// Puts the files together; touches no disk and no table. Deposit forms and what was exported before are passed over.
/// `step` is called for each row and may throw to stop.
BankFiles makeBankFiles(const QList<Row> &transfers, const BankSystem &system, const ExportOptions &options,
                        const PayerData &payer, const QString &path, const std::function<void()> &step = {});

/// Writes them all, then puts each in its place whole. `path` is the one that was named: the numbered files of an
/// earlier export beside it go, and so does itself when this one is numbered.
void storeBankFiles(const BankFiles &bankFiles, const QString &path);
