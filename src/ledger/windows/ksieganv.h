#pragma once

#include "core/detailrows.h"
#include "ledger/windows/entryfilter.h"
#include "ledger/windows/entrylook.h"
#include "ledger/windows/lastentry.h"
#include "ui/windows/tlprform.h"

class EntryHeader;
class PaymentsPage;
class PositionsPage;
class TdtmKsiega;

/// The ledger of a firm that pays no VAT: its entries, and the page on which one is typed with positions and payments.
/// `TfrmKsiega` adds what VAT payers need.
class TfrmKsiegaNV : public TLPRForm {
public:
    explicit TfrmKsiegaNV(QWidget *parent = nullptr) : TfrmKsiegaNV(false, parent) { }

protected:
    void FormShow() override;
    void FormActivate() override;
    void FormClose() override;
    bool FormKeyDown(QKeyEvent &key) override;
    void tableMessage(QzTable &table, TableMessage message) override;
    void followRow() override;
    void MainPageChange() override;
    QString kindOfEntry() const override;
    void showFirstPages() override;
    void EnterDetailGrid(DataGrid &grid) override;
    void LeaveDetailGrid(DataGrid &grid) override;
    void AfterDefaultColumns() override;

    void SetDate() override;
    void ReadFormStatus() override;
    void WriteFormStatus() override;
    void BeforeCallStatus() override;
    void CancelCallStatus() override;
    void AfterCallStatus() override;
    void SetStatusBar() override;
    bool KeepPostedEntryVisible() override;
    bool chooseKind() override;

    void GridPopupMenuPopup() override;
    void PrintMenuPopup() override;
    void CopyRecord() override;
    void PasteRecord() override;

    TfrmKsiegaNV(bool withVat, QWidget *parent);

    EntryLook lookOfEntry() const;
    virtual void arrangeEntry(const EntryLook &look);
    virtual void addListActions(QMenu &menu);
    void addCashDocuments(QMenu &menu);
    virtual void goOn(); ///< from the details of the entry, when these are done

    const bool m_withVat; ///< the firm pays VAT
    TdtmKsiega &m_ledger;
    EntryHeader *m_header = nullptr;
    QTabWidget *m_tabs = nullptr;
    PositionsPage *m_positions = nullptr;
    PaymentsPage *m_payments = nullptr;

private:
    void makeEntry();
    void offerDocuments();
    bool eventFilter(QObject *watched, QEvent *event) override;
    QWidget *makeOtherPage();
    void fillNewEntry();
    void checkEntryDate();
    void storeHere();
    void continueTyping();
    void editNotes();

    EntryLook m_look;
    bool m_arranged = false;
    QList<std::pair<QString, QAction *>> m_documents; ///< buttons of commands that make internal documents
    QAction *m_import = nullptr; ///< takes documents of another program
    LastEntry m_last;
    EntryKind m_nextKind = EntryKind::None; ///< of the row that is about to be inserted; None leaves it as it is
    bool m_likeLast = false; ///< it begins with what the last entry left
    bool m_wasNew = false; ///< the row being posted
    bool m_staysHere = false; ///< stored by the way, see `storeHere`
    bool m_correctsDate = false; ///< one outside the period
    std::tuple<int, int, QList<ColumnValues>> m_copied; ///< firm, entry, and its positions, which a paste takes along

    EntryFilter m_filter;
};
