#pragma once

#include "core/fieldhelpers.h"
#include "edecl/filing.h"
#include "pit/dtmpit.h"
#include "tax/declaration.h"
#include "tax/windows/declarationswindow.h"

class TaxItemsWindow;
enum class IncomeTax;

/// The rows of an owner's income tax or lump sum in the working year. What PIT-5, PIT-5L and PIT-28 have in common:
/// they are brought in line with the books when the window opens, and closed month by month.
class TaxRecordsWindow : public DeclarationsWindow {
public:
    explicit TaxRecordsWindow(TaxKind settlement, QWidget *parent = nullptr);

    /// For the current owner, when his settings allow it.
    void OpenForOwner();

protected:
    const TaxKind m_settlement;

    /// ORD-ZU, which goes with a corrected return.
    void printCorrectionReason(Declaration declaration, const QString &key);
    /// What the annual return is printed and sent from. It corrects the one that the tax office has.
    Declaration yearsReturn() const;
    /// Asks for its options and takes it to the tax office as an e-declaration, which `write` puts into a file.
    void send(EdekTyp type, void (*write)(const QString &path, const Declaration &declaration));
    /// The annual return is made from the last row of the year.
    bool isLastOfYear() const { return !Table->isEmpty() && (*Table)["Miesiac"].asInteger() == 11; }
    void makeMarks(const QStringList &fields);

    void FormShow() override;
    void followRow() override;
    void GridPopupMenuPopup() override;
    void AfterCallStatus() override;
    QString shownSum(const Field &field, Currency sum) const override;
    bool isQuarterly() const override { return taxPeriodOf(currentRow(*Table)).quarterly; }
    int firstMonth() const override;
    QStringList doubtsBeforeClosing() override;
    QString waitingTransfer() const override;
    bool isOutdated() const override;
    void reckonAnew() override;

private:
    void showItems();
    IncomeTax kindOfTax() const; ///< as transfers name it
    void pay(); ///< prepares transfers of the tax and of the contributions

    TaxItemsWindow *m_items = nullptr;
};
