#pragma once

#include "data/dm.h"
#include "pit/taxyear.h"

/// The taxes and insurance contributions of the owner that `DM().OwnerT` stands on. His rows are made and reckoned by
/// `TaxYear`; here they are shown, and what is typed into them is worked up to the end of the year.
class TdtmPIT : public DataModule {
public:
    TdtmPIT();

    QzTable tblPit5{*this, "tblPit5", "PIT5"}; ///< PIT-5 and PIT-5L; a window shows one of them
    QzTable tblPozPit5{*this, "tblPozPit5", "POZPIT5"};
    QzTable tblPozPit5A{*this, "tblPozPit5A", "POZPIT5A"}; ///< of the row of `tblPit5`; see `listedFirms`
    QzTable tblPIT28{*this, "tblPIT28", "PIT28"};
    QzTable tblPozPit28{*this, "tblPozPit28", "POZPIT28"};
    QzTable tblPrzychody{*this, "tblPrzychody", "PRZYCH"}; ///< his shares in firms, to look at
    QzTable tblUdzialy{*this, "tblUdzialy", "UDZIAL"}; ///< of the firm that `tblPrzychody` stands on
    QzTable tblZUS{*this, "tblZUS", "ZUSOWNER"}; ///< the register of contributions

    /// Brings a year of the owner in line with the books, and shows it. May end with `AbortError`.
    void openYear(TaxKind settlement, int year);
    bool booksChanged() const; ///< somebody has written in the books since then
    /// Takes the amounts of the item on which the table stands from the firm's books again.
    void takeFromBooks(QzTable &items);

    QzTable &rowsOf(TaxKind settlement) { return settlement == TaxKind::Pit28 ? tblPIT28 : tblPit5; }
    QzTable &itemsOf(TaxKind settlement) { return settlement == TaxKind::Pit28 ? tblPozPit28 : tblPozPit5; }

private:
    void reckon(TaxKind settlement, int year);
    void bindRows(QzTable &rows);
    void bindItems(QzTable &items, QzTable &rows);
    void bindListedFirms();
    void bindContributions();
    void proposePayment();
    void reckon(QzTable &rows);
    void reckonItem(QzTable &items);
    void checkForeignAmounts();
    void calculatePit5Fields();
    void calculatePit28Fields();

    QList<qint64> m_reckonedFrom; ///< the books of the owner's firms
    std::optional<TaxYear> m_edited; ///< that of the row or item being typed, as it was before
    Currency m_proposedPayment; ///< by the program, as long as the user typed none
    std::vector<std::array<int, 3>> m_touched; ///< year, month and type of contributions whose payments changed
};

int currentOwner(); ///< the "@I" of the owner that `DM().OwnerT` stands on

/// Asks when the owner's settings don't say for each day of the year how he is taxed; "Nie" ends with `AbortError`.
void checkTaxModesCoverYear(TaxKind settlement, int year);

/// "PIT-5 za Maj 2026" where a declaration that is closed holds the month, else "".
QString ClosedDeclarationFor(int owner, QDate month);
