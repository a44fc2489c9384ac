#pragma once

#include "core/datamodule.h"
#include "transfers/transferrules.h"

/// The transfer orders and deposit forms of the current firm, and the library of short texts that windows fill their
/// fields from.
class TPrzDM : public DataModule {
public:
    TPrzDM();

    QzTable NPrzelewT{*this, "NPrzelewT", "NPRZELEW"};
    QzTable TrescT{*this, "TrescT", "TRESC"};

    TransferKind newKind = TransferKind::Ordinary; ///< of the next new row that is not a copy
    void copyTransfer(); ///< remembers the current one for a copy
    /// The new row is a copy of another firm's transfer. This firm pays it, from its own account.
    bool isCopyFromOtherFirm() const;
    /// Writes them into the row that is being typed.
    void put(const ColumnValues &values);
    void SplitRecipientAccount(const QString &account) { put(payeeAccountValues(account)); }
    void SplitPayerAccount(const QString &account) { put(payerAccountValues(account)); }
    /// Of the tax office in "@IOdbiorca", for the kind of tax and the day of the row; "" for none.
    QString taxAccount() const;

    // The firm's own account that a transfer with these values is paid from, or goes to; 0 for none.
    static int ownAccountOf(const Row &transfer);
    static int ownAccountOfPayee(const Row &transfer);

private:
    void startTransfer();
    void changePayer();
    void startTax();
    void startZus();
    void rememberTax() const;
    void followDate();
    void askAboutDeleted() const;
    void askAboutExported();
    void checkTransfer();
    void bindFields();
    void convertTransfers() const;
    void maintainTextLibrary() const;

    int m_copiedIn = 0; ///< the firm of the transfer that was copied last
    Row m_copied;
    bool m_isCopiedToItself = false; ///< between accounts of that firm
};

/// What the transfers of the current firm name as their payer.
TransferPayer currentPayer();
/// A message about transfers of that day ends with it: how to find them in their window, which shows the period of
/// work. Empty when they are there already.
QString whereTransfersAre(QDate day);
