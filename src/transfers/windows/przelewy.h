#pragma once

#include "transfers/przdm.h"
#include "ui/windows/tlprform.h"

class QCheckBox;
class TransferEntry;

/// "PRZELEWY": the transfer orders and deposit forms of the firm in the period of work, how they are printed and given
/// to the banks' programs, and what is changed in many of them at once.
class TKPrzelewF : public TLPRForm {
    Q_OBJECT

public:
    explicit TKPrzelewF(QWidget *parent = nullptr);

    void readPrintSettings(); ///< others changed them

protected:
    void FormShow() override;
    void tableMessage(QzTable &table, TableMessage message) override;
    bool FormKeyDown(QKeyEvent &key) override;
    void followRow() override;
    QString kindOfEntry() const override;
    void MySetFocus() override;
    void drawCell(CellPaint &cell) const override;
    void CopyRecord() override;
    void GridPopupMenuPopup() override;
    void PrintMenuPopup() override;
    void ReadFormStatus() override;
    void WriteFormStatus() override;
    void BeforeCallStatus() override;
    void AfterCallStatus() override;
    bool prepareNew() override;
    bool chooseKind() override;

private:
    void makeProperties();
    bool offerFirmCard();

    // Handing over (przelewy_actions.cpp)
    void dropExportMenu();
    void exportTo(const QString &system);
    void clearMarks();
    void changePayer();
    void changeDate();
    /// Writes `change` into the highlighted transfers that it gives values for, all or nothing, and tells how many and
    /// `where` they are then.
    void changeHighlighted(const QString &where, const std::function<ColumnValues(const Row &transfer)> &change);
    void printTransfers();
    void printCollectiveOrder();
    void printControlList();

    TPrzDM &m_transfers;
    TransferEntry *m_entry;
    QWidget *m_exported; ///< the mark of the current row
    QAction *m_export;
    QCheckBox *m_searchLib;
    QWidget *m_printSettings;
    QDate m_storedDay; ///< of the transfer that is being stored
};
