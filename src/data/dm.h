#pragma once

#include "core/datamodule.h"
#include "users/userrules.h"

/// The global data module: the tables that all firms of the installation share, and what every other module asks of the
/// current firm.
///
///     DM().FirmT.EnsureOpen();
///     if (DM().CurrenciesOn()) …
class TDM : public DataModule {
public:
    TDM();

    // --- Users, firms and their details
    QzTable UserT{*this, "UserT", "USERS"};
    QzTable FirmT{*this, "FirmT", "FIRM"}; ///< stands on the current firm, but where a window of firms moves it
    QzTable tblFirmTMP{*this, "tblFirmTMP", "FIRM"}; ///< a second view of the firms, free to move
    QzTable BankAccT{*this, "BankAccT", "BANKACC"}; ///< of the firm that `FirmT` stands on
    QzTable tblADRMPD{*this, "tblADRMPD", "ADRMPD"}; ///< the same
    QzTable OwnerT{*this, "OwnerT", "OWNERS"}; ///< of all firms

    // --- Dictionaries
    QzTable BankT{*this, "BankT", "BANK"};
    QzTable UrzSkarbT{*this, "UrzSkarbT", "URZSKARB"};
    QzTable ZawodT{*this, "ZawodT", "ZAWOD"};
    QzTable tblZusy{*this, "tblZusy", "ZUSY"};
    QzTable tblKOD{*this, "tblKOD", "KOD"};
    QzTable tblMSC{*this, "tblMSC", "MSC"}; ///< these five are read-only
    QzTable tblGMN{*this, "tblGMN", "GMN"};
    QzTable tblPOW{*this, "tblPOW", "POW"};
    QzTable tblWOJ{*this, "tblWOJ", "WOJ"};
    QzTable tblKraj{*this, "tblKraj", "KRAJ"};

    // --- What users define
    QzTable ZestawT{*this, "ZestawT", "ZESTAW"};
    QzTable DefPodswT{*this, "DefPodswT", "DEFPODSW"};

    // --- Switches of the current firm; all off while none is chosen
    bool ForeignTradeOn() const;
    bool ForeignAccountsOn() const; ///< foreign bank accounts of the firm and of contractors
    bool CurrenciesOn() const;
    bool AdvancesOn() const;
    bool EInvoicesOn() const;
    bool FarmInvoicesOn() const;
    bool IsFullAccounting() const;
    bool SeparateDepreciationOn() const;
    bool ZusEnabled() const { return true; }

    int zlotyId() const; ///< the key of the zł among the currencies

    /// A column of the current firm's row; null when it is empty or no firm is chosen.
    QVariant CurrentFirmValue(const QString &column) const;
    void locateCurrentFirm(); ///< opens `FirmT` and puts it back on the current firm

    /// Shows quantities with the decimals that the firm chose.
    void SetQuantityFormat(Dataset &dataset, const QString &field) const;

private:
    UserRules m_userRules{UserT};
};

inline TDM &DM()
{
    return dataModule<TDM>();
}

/// Before a row of that date is stored: when the period of work does not hold the date, asks whether to move the period
/// to its month; "Nie" ends the operation. `silent` moves it unasked.
void CheckDateInPeriod(bool silent, QDate date);
