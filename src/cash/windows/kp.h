#pragma once

#include "cash/dtmkasa.h"
#include "ui/windows/tlprform.h"

class DBDateTime;
class DetailsBox;
class NumberBox;
class QAction;
class QCheckBox;
class QTabWidget;

/// The items of the current report, each with the payments that it makes.
class TfrmKP : public TLPRForm {
public:
    explicit TfrmKP(QWidget *parent = nullptr);

    // What the window of the reports does with it.
    std::function<bool(const QKeyEvent &key)> cashKeys; ///< true: done with it
    std::function<void()> onClosed;

protected:
    void FormShow() override;
    void FormActivate() override;
    void FormClose() override;
    bool FormKeyDown(QKeyEvent &key) override;
    bool chooseKind() override;
    void tableMessage(QzTable &table, TableMessage message) override;
    void followRow() override;
    void EnterDetailGrid(DataGrid &grid) override;
    QString kindOfEntry() const override;
    void GridPopupMenuPopup() override;
    void PrintMenuPopup() override;
    void BeforeCallStatus() override;
    void AfterCallStatus() override;

private:
    QWidget *makeHead();
    QWidget *makeDescription();
    QWidget *makeCurrencies();
    QWidget *makePayments();
    void nameReport();
    void arrangePayments();
    void offerDescriptions();
    void finishPayment();
    void payDocuments();
    void beginPayment(bool fromHead);

    TdtmKasa &m_cash;
    DataSource m_report{&m_cash.tblKasa};
    QAction *m_import;
    QCheckBox *m_fromLibrary; ///< numbers of documents are offered from the library of descriptions
    NumberBox *m_number;
    DBDateTime *m_date;
    QWidget *m_person;
    QWidget *m_reportCurrency, *m_settlement, *m_rate;
    DetailsBox *m_payments;
    QWidget *m_inZloty, *m_inCurrency;
    QTabWidget *m_pages;
    int m_arranged = -1; ///< for which currencies the payments' columns stand
};
