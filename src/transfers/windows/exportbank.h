#pragma once

#include "transfers/banks/systems.h"
#include "ui/files/filetransfer.h"

class QzTable;

/// "Eksport danych do systemu …": the transfers that a table shows go into a file for the bank's program. The dialog
/// has the options of that system and keeps them for the next time.
class TExportBankF : public FileTransferDialog {
    Q_OBJECT

public:
    TExportBankF(const BankSystem &system, QzTable &transfers, QWidget *parent = nullptr);
    ~TExportBankF() override;

protected:
    void transfer() override;

private:
    QWidget *makeOptions();
    QWidget *makeOption(const SystemOption &option);
    ExportOptions chosenOptions() const;
    void followOptions();
    void followFormat();

    const BankSystem &m_system;
    QzTable &m_transfers;
    QHash<int, QWidget *> m_options; ///< by `Option`
};
