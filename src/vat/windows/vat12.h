#pragma once

#include "tax/windows/declarationswindow.h"

class VatDeclarations;

/// The VAT-12 declarations of a taxi driver, one for each month of the working year.
class TfrmVAT12 : public DeclarationsWindow {
    Q_OBJECT

public:
    explicit TfrmVAT12(QWidget *parent = nullptr);

    void OpenRegister(); ///< reckons the year's declarations and shows them

protected:
    bool isQuarterly() const override { return false; }
    int firstMonth() const override;
    QString waitingTransfer() const override;
    QStringList doubtsBeforeClosing() override;
    bool isOutdated() const override;
    void reckonAnew() override;
    void GridPopupMenuPopup() override;
    void PrintMenuPopup() override;

private:
    bool isCorrection() const; ///< the tax office has the declaration already
    void pay();
    void printDeclaration();
    void fileElectronically();

    VatDeclarations &m_vat;
};
