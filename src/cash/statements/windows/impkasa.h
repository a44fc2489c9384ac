#pragma once

#include "cash/statements/statementimport.h"
#include "ui/files/filetransfer.h"

class QCheckBox;
class QComboBox;

/// "Kasa/Bank - Import raportów": reads whole reports of the invoicing program, or the payments of a statement into one
/// report.
class TfrmImpKasa : public FileTransferDialog, private StatementUser {
public:
    /// Whole reports. `caption` is that of the command: "Import z programu …".
    static void Execute(const QString &caption, QWidget *parent);
    /// Payments into the report with that key. `system` is one of `ImportSystemNames`.
    static void Execute(int report, const QString &system, QWidget *parent);

    void done(int result) override; ///< remembers the settings

private:
    TfrmImpKasa(const QString &caption, int report, const QString &system, QWidget *parent);
    QString settingsSection() const;
    bool readsReports() const { return m_report == 0; }
    void preview();

    void transfer() override;
    void importReports();
    void importPayments();
    void tellPayments(const ImportedPayments &counts) const;

    bool agree(const StatementPlan &plan) override;
    Choice contractorOf(const StatementEntry &entry) override;
    int unidentifiedContractor() override;

    const int m_report; ///< 0: whole reports are read
    const QString m_system;
    QCheckBox *m_skipOthers;
    QCheckBox *m_highlight;
    QComboBox *m_accounts; ///< "Nadawanie kont", of full accounting
};
