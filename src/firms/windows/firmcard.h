#pragma once

#include "firms/windows/firmpages.h"
#include "ui/windows/tlprform.h"
#include <QPointer>

class DetailsBox;
class FirmLogo;
class FirmRowsForm;
class TdtmFirms;

/// The firms of the installation and the card of each: names, addresses, settings. Every other window works on the
/// current firm; this one shows all of them.
class TFirmF : public TLPRForm {
    Q_OBJECT

public:
    explicit TFirmF(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    bool FormCloseQuery() override;
    void FormClose() override;
    void GridPopupMenuPopup() override;
    void PrintMenuPopup() override;
    void tableMessage(QzTable &table, TableMessage message) override;
    void SourceStateChange() override;
    bool FormKeyDown(QKeyEvent &key) override;

private:
    void makeEntry();
    QWidget *makeVatPage();
    void openPlaces();
    void toggleShareholders();
    void toggleAccounts();
    void onField(const Field *changed);
    void UpdateVatControls();
    void UpdateOfficeFields();
    void askAboutNumbering();
    void fillTransferNames();
    bool isShownFirmOpen() const;
    void enable(const QStringList &fields, bool on);

    TdtmFirms &m_rules;
    FirmPages m_pages;
    QTabWidget *m_tabs = nullptr;
    QTabWidget *m_settings = nullptr;
    DetailsBox *m_vatPeriods = nullptr;
    FirmLogo *m_logo = nullptr;
    QAction *m_officeLocality = nullptr;
    QAction *m_shareholdersBtn = nullptr;
    QPushButton *m_accountsBtn = nullptr;
    QPointer<FirmRowsForm> m_shareholders;
    QPointer<FirmRowsForm> m_accounts;
    std::pair<QString, QString> m_transferNames; ///< lines of the full name that the row being typed got
};

void editCurrentFirm(); ///< opens its card
