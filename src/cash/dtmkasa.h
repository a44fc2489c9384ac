#pragma once

#include "cash/booking.h"
#include "checks/agreeddeclarations.h"
#include "core/datamodule.h"
#include "core/tablewindow.h"
#include <array>

/// Cash and bank: the reports of the firm's cash desks and bank accounts, their items, and the payments of documents
/// that these settle. An item and what it pays always say the same: what follows from it for its report and for the
/// documents is stored with it.
///
/// What other modules know of an item they write as values, by `BookCashItems` in booking.h. The tables here are those
/// in which the user types.
class TdtmKasa : public DataModule {
public:
    TdtmKasa();

    QzTable tblKasa{*this, "tblKasa", "KASA"};
    QzTable tblKP{*this, "tblKP", "KP"}; ///< items of the current report
    QzTable tblKPPoz{*this, "tblKPPoz", "PLATNOSC"}; ///< payments that the current item settled
    QzTable tblOpis{*this, "tblOpis", "KPOPIS"};
    QzTable tblKasy{*this, "tblKasy", "DOCTYPE"}; ///< cash desks

    void open();
    void ShowStored(); ///< what was written beside the tables, where nothing is being typed

    // --- Reports
    bool NewIsOfBank = false; ///< the kind of the next new report
    CashReport CurrentReport() const;
    void ToggleClosed(); ///< closes the current report or opens it, after a question; in the order of their dates
    /// Throws for a closed report, or asks once who may change it all the same.
    void CheckReportOpen(int report);
    void CheckReportOpen(); ///< the current one

    // --- Items
    CashItemKind NewKind = CashItemKind::Receipt; ///< of the next new item
    QString WhyThatDate; ///< of a new item that can't be of today, until another one is typed
    /// Of the last item typed into that bank report: the next one starts with it, as all are on one statement.
    static QString LastBankNumber(int report);
    PayingItem CurrentItem() const;
    /// The item being typed pays these instalments of its contractor, all that they ask for. One from a statement pays
    /// them with what it received, keeps its amount, and throws when no money is left.
    void PayInstalments(const QList<int> &payments);
    /// See `CheckOdsetki`. While the item is typed its payments may still change, so it is asked once that is stored.
    void CheckInterestOf(const QList<int> &payments);
    void TakeNewRate(); ///< after rates were typed elsewhere
    /// Until it is, only what is paid in the currency of the documents can be typed: the other amounts follow the rate.
    bool IsRateKnown() const;
    CashItemKind KindToChangeTo() const; ///< the item's own when there is none
    void ChangeKind(CashItemKind kind);
    /// Items of this year whose payments were lost, a line each; "" when there are none.
    static QString ItemsWithoutPayments();

private:
    void bindReports();
    void newReport();
    void deskChanged();
    void offerPeriodOfToday();
    void proposeFreePeriod(bool raise);
    void periodTyped(bool from);
    static void keepInPeriod(Field &end);
    bool isReportLocked(int report) const;
    void checkReport();
    void checkOverlap();
    void checkLaterClosed() const;
    void numberReport();
    void confirmDeleteReport();
    void noteSeries();
    struct Neighbour {
        bool closed;
        QString number;
    };
    std::optional<Neighbour> neighbour(bool next, bool onlyClosed = false) const;

    void bindItems();
    void bindItemFields();
    void newItem();
    void dateTyped();
    bool isRateTyped() const;
    void setRate();
    void checkSettlementCurrency(int currency) const;
    void checkContractor(int contractor) const;
    void contractorChanged();
    void keepContractorsAccount();
    void checkItem();
    void warnOfEmptyDesk() const;
    using DeskBalances = std::map<int, Currency>; ///< at the end of its reports, by their keys
    static DeskBalances deskBalances(const CashReport &report);
    void tellOfEmptyDesk();
    DeskBalances m_deskBalances; ///< before the item changes
    void warnOfBadDebts();
    void warnOfFarmersVat() const;
    bool hasDocuments() const;

    void bindPayments();
    void newPayment();
    void amountTyped(CashTyped which);
    void checkPayment();
    void checkSettledCurrency() const;
    bool isFromStatement() const;
    int sideOfStatement() const; ///< from which its money comes
    Currency takenFromStatement() const; ///< by the payment being typed, beside what it had
    void keepAmount(Currency balance); ///< of a statement, after its documents changed
    void followRate();
    void deletePayment();
    void storeTurnover(); ///< after its payments changed, in the transaction that wrote them

    TNr m_numbers;
    std::array<QDate, 3> m_keptPeriod; ///< of work, with its working day before: the user wants reports of that period
    int m_unlocked = 0; ///< the closed report that the user chose to change
    QList<std::pair<int, int>> m_series; ///< desks and accounts whose balances change with the report being written
    int m_contractorBefore = 0;
    GivenRate m_rate; ///< of the item being typed
    AgreedDeclarations m_agreed; ///< in this edit: closed ones in which VAT changes
    bool m_typing = false; ///< a field follows another one
    QList<int> m_maybeLate; ///< payments of the item being typed
    int m_typedPayment = 0;
    std::optional<Currency> m_balanceBefore; ///< of the item, when a document's payment is typed
};

inline constexpr TableMessage CashDatesChanged{1145}; ///< of the report
inline constexpr TableMessage CashItemDateChanged{1146};
inline constexpr TableMessage CashContractorChanged{1073};
inline constexpr TableMessage CashRateChanged{1074};
inline constexpr TableMessage CashDescriptionsChanged{1150};
inline constexpr TableMessage CashCurrencyChanged{1155};
inline constexpr TableMessage CashReportScrolled{1157};

QString cashNumber(const Dataset &item, bool ofBank); ///< "Numer" of an item
QString cashDescription(const Dataset &item); ///< "Opis": the dictionary's text, the free one, and what it pays
QString outsideReport(const CashReport &report); ///< what a date that it doesn't cover is answered with
