#pragma once

#include "data/dm.h"
#include "firms/periods.h"

/// The rules of the owners in `DM().OwnerT`, of the periods of their income tax, and of their shares in firms. An owner
/// is a person of the whole installation; a shareholder's row joins him to one firm.
class TdtmOwners : public DataModule {
public:
    TdtmOwners();

    QzTable tblOwner{*this, "tblOwner", "OWNERS"}; ///< all owners by name, to look at and to choose from

    /// Of the owner that `OwnerT` stands on. Changes belong to that owner's edit, which can't be cancelled afterwards.
    QzTable tblPitType{*this, "tblPitType", "PITTYPE"};
    QzTable tblPit28Type{*this, "tblPit28Type", "PIT28TYPE"};

    QzTable tblUdzialowcy{*this, "tblUdzialowcy", "PRZYCH"}; ///< of the firm that `FirmT` stands on
    /// Of the shareholder that `tblUdzialowcy` stands on. Changes are confirmed and cancelled with him.
    QzTable tblUdzialy{*this, "tblUdzialy", "UDZIAL"};

private:
    // Owners (owners.cpp)
    void bindOwners();
    void bindOwnerFields();

    // The periods of their income tax (taxperiods.cpp)
    void bindTaxPeriods();
    void bindTaxPeriods(QzTable &periods, const QStringList &switches);

    // Shareholders (shareholders.cpp)
    void bindShareholders();
    void bindShares();
    void checkShareholder();

    bool m_pitTypeChanged = false;
};

/// How the firms in which an owner has a share are taxed.
struct IncomeKinds {
    bool byIncome = false; ///< by the scale or the linear rate: PIT-5, PIT-5L
    bool lumpSum = false; ///< PIT-28
};
IncomeKinds OwnerIncomeKinds(int owner);

/// The keys of the owners who are shareholders of the firm.
QList<int> shareholdersOf(int firm);
/// Throws when the firm that `FirmT` stands on is of a kind that has none.
void checkMayHaveShareholders();

/// The values of "@ZOps" and "@KOps": whether the residence and the correspondence address repeat another one.
enum AddressOption { ResidenceAsRegistered, OwnResidence, MailAsRegistered, MailAsResidence, OwnMail };

/// The texts of "Ryczalt" and "Udzial" in `tblPit28Type`, by value.
QStringList lumpSumMethods(bool quarterly);
