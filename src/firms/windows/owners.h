#pragma once

#include "ui/windows/tlprform.h"

class DetailsBox;
class QCheckBox;

/// What other modules offer for the owner that the window stands on: his declarations, his contributions.
struct OwnerCommand {
    QString icon; ///< "" shows the caption on the button
    QString caption;
    QString hint;
    std::function<bool()> enabled; ///< for that owner
    std::function<void(QWidget &window)> run;
    bool onlyInPrintMenu = false;
    std::function<QString()> whyNot = [] { return QString(); }; ///< for the hint, while it isn't enabled
    /// Adds to caption and hint what holds for that owner.
    std::function<void(QString &caption, QString &hint)> refine = [](QString &, QString &) {};
};
QList<OwnerCommand> &ownerCommands(); ///< filled at the program's start

/// The owners and partners of all firms, and the card of each: personal data, addresses, insurance and income tax.
class TfrmOwners : public TLPRForm {
    Q_OBJECT

public:
    explicit TfrmOwners(QWidget *parent = nullptr);

    void showTaxPeriods(); ///< the card, on how the owner's income is taxed from when to when

protected:
    void FormShow() override;
    void tableMessage(QzTable &table, TableMessage message) override;
    void followRow() override;
    bool KeepPostedEntryVisible() override;
    void showFirstPages() override;
    bool LGridKeyDown(QKeyEvent &key) override;
    void GridPopupMenuPopup() override;
    void PrintMenuPopup() override;

    void ReadFormStatus() override;
    void WriteFormStatus() override;
    void BeforeCallStatus() override;
    void AfterCallStatus() override;
    void SetStatusBar() override;

private:
    // The card (ownerpages.cpp)
    void makeEntry();
    QWidget *makePersonalPage();
    QWidget *makeTransfersPage();
    QWidget *makeAddressPage(const QString &prefix, QWidget *option = nullptr);
    QWidget *makeAddressesPage();
    QWidget *makeInsurancePage();
    QWidget *makeTaxesPage();
    QWidget *makePeriodsPage(QWidget *above, DetailsBox &periods);

    void showTaxPageOfOwner();
    void SetPageReadOnly(const QString &prefix, bool readOnly);
    void askAboutRegister();

    void enableCommands();

    QList<std::pair<OwnerCommand, QAction *>> m_commands;
    QTabWidget *m_tabs = nullptr;
    QTabWidget *m_addresses = nullptr;
    QTabWidget *m_taxes = nullptr;
    QWidget *m_scale = nullptr;
    struct AddressPage {
        QWidget *fields;
        QAction *chooser;
    };
    QHash<QString, AddressPage> m_addressPages; ///< by prefix

    QCheckBox *m_currentFirmOnly;
};
