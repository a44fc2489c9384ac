#pragma once

#include "ledger/dtmksiega.h"
#include "ledger/windows/entrylook.h"
#include "ui/grid/detailsbox.h"

class QPushButton;

/// A column of a grid, and what may be chosen in it for the current entry.
struct OfferedCell {
    const char *field;
    Choices (CurrentEntry::*choices)() const;
};
/// Lists in the cells of positions and VAT rows: these, and the rate, purpose and EU mark that both have.
void offerChoices(DataGrid &grid, const CurrentEntry &entry, QList<OfferedCell> cells);

/// The positions of an entry, typed without the mouse: Enter goes to the next column that matters, at the end of a row
/// it begins another one, and when the whole amount is booked it goes on.
class PositionsPage : public DetailsBox {
public:
    PositionsPage(TdtmKsiega &ledger, DataSource &entry);

    void arrange(const EntryLook &look);
    void beginPosition(); ///< a new one, with the list of ledger columns open
    bool enterPressed();
    /// Opens the dialog that reckons positions of this kind of entry: "Struktura" or "Samochód". False: there is none.
    bool reckonPositions();
    std::function<void()> done; ///< everything is booked: the keyboard goes on

    QString WidthsSection; ///< of the user's settings: keeps the widths of each kind of entry
    void saveWidths();
    void resetWidths();

private:
    void endRow();
    bool isBooked() const; ///< the whole amount of the entry
    bool isWholeAmount() const;
    QString widthKey(const QString &field) const;
    void readWidths(QList<GridColumn> &columns) const;

    TdtmKsiega &m_ledger;
    EntryLook m_look;
    bool m_arranged = false;
    QList<GridColumn> m_stored; ///< with the widths that the settings have
    QWidget *m_salesTotals, *m_purchaseTotals; ///< under VAT
    QWidget *m_revenue, *m_cost;
    QPushButton *m_reckon;
};
