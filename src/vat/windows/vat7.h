#pragma once

#include "tax/declaration.h"
#include "tax/windows/declarationswindow.h"

class VatDeclarations;

/// The VAT-7, VAT-7K and VAT-7D declarations of the working year.
class TfrmVAT7 : public DeclarationsWindow {
    Q_OBJECT

public:
    explicit TfrmVAT7(QWidget *parent = nullptr);

    void OpenRegister(); ///< reckons the year's declarations and shows them

protected:
    bool isQuarterly() const override;
    QString waitingTransfer() const override;
    int firstMonth() const override;
    QStringList doubtsBeforeClosing() override;
    void closedChanged(bool closed) override;
    bool isOutdated() const override;
    void reckonAnew() override;
    void followRow() override;
    void GridPopupMenuPopup() override;
    void PrintMenuPopup() override;

private:
    QTabWidget *makePages();
    int printout() const; ///< the kind of the current row's form
    bool isCorrection() const; ///< the tax office has the declaration already
    bool isCopyOfFirst() const; ///< and it hasn't changed since
    void pay();
    void printDeclaration();

    void addAttachments();

    // vat7_filing.cpp
    void fileElectronically();
    std::optional<int> euMonth();
    Declaration vatUe();
    Declaration vatUek();

    VatDeclarations &m_vat;
    QWidget *m_advances = nullptr; ///< only of VAT-7D
};
