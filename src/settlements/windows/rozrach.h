#pragma once

#include "settlements/windows/itemswindow.h"

/// "ROZRACHUNKI": what one contractor owes and is owed, his instalments on both sides and payments that no document
/// asked for. Here they are associated, divided, merged and set off, and that is undone.
class TfrmRozrach : public ItemsWindow {
    Q_OBJECT

public:
    explicit TfrmRozrach(QWidget *parent = nullptr);

    /// Which contractor the next show is about.
    void setContractor(int contractor);
    QString shownRows() const override;

protected:
    bool OffersSettled = true; ///< when nothing is unsettled
    std::optional<int> contractor() const override { return m_contractor; }
    void FormShow() override;
    void ppmF3Popup(QMenu &menu) override;

private:
    bool showSettled(); ///< false when there is nothing at all
    void associate();
    void divide();
    void merge();
    void takeApart();

    int m_contractor = 0;
    QString m_name; ///< his
};

/// What somebody who pays several instalments at once looks for in the settlements, such as a cash item.
struct SettlementChoice {
    int contractor = 0;
    int currency = 0; ///< in which the instalments are asked for
    int side = 0; ///< 0 is received, 1 is paid by the firm
    /// Books the chosen payments, in the order of their due dates. It may ask; an error keeps the window open.
    std::function<void(const QList<int> &payments)> book;
    bool ofBothSides = false; ///< what is asked for on the other one, too: with a minus
};
/// Lets the user choose among what isn't settled yet ("Wybierz"). Credit notes of these documents stand there with a
/// minus. Answers whether something was booked.
bool ShowForDocument(const SettlementChoice &choice);

/// Lets the user choose what an instalment was paid with: payments without a document, or instalments of the other side
/// to set it off against. Answers whether it was associated. Throws for one that is booked already, or of no
/// contractor. The link changes other stored rows, too, which can't go back with a document that is given up: before
/// it, `storeDocument` ends the edit.
bool ChooseForDocument(int payment, const std::function<void()> &storeDocument);
