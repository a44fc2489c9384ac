#pragma once

#include "cash/statements/statementimport.h"
#include "engine/table.h"
#include <QDialog>

class QPlainTextEdit;

/// Chooses a contractor by short name, tax number or from the dictionary, and shows what is known of him.
class ContractorChoice : public QWidget {
public:
    ContractorChoice();
    ~ContractorChoice() override;

    int contractor() const { return m_row["@IKontrah"].asInteger(); } ///< 0 for none
    void choose(int contractor);
    bool eventFilter(QObject *control, QEvent *event) override; ///< Enter leads on

private:
    void showCard();

    MemoryTable m_row;
    DataSource m_source;
    QPlainTextEdit *m_card;
};

/// "Wybierz kontrahenta": whose a payment is that was read from a file and that no account number tells.
class TfrmImpKasaKontr : public QDialog {
public:
    /// While a statement is read.
    static StatementUser::Choice ChooseForImport(const StatementEntry &entry, QWidget *parent);
    /// For an item of a report: answers the contractor; 0 when the user gave up.
    static int ChooseForCashItem(const QString &texts, Currency amount, int contractor, QWidget *parent);

private:
    enum class Mode { Import, CashItem };
    TfrmImpKasaKontr(Mode mode, const QString &texts, Currency amount, int contractor, QWidget *parent);
    void addButtons(Mode mode);
    void choose();

    ContractorChoice *m_contractor;
    StatementUser::Reply m_reply = StatementUser::Reply::Break; ///< Esc
};
