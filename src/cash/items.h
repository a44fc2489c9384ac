#pragma once

#include "cash/closedreports.h"
#include "cash/emptydesks.h"
#include "cash/itemdocuments.h"
#include "cash/itemrates.h"
#include "cash/typedcontractor.h"

/// Items of cash and bank reports: what a new one starts with, and what is checked, numbered and written with each that
/// changes.
class CashItems {
public:
    CashItems(const CurrentCash &cash, ClosedReports &closed, ItemDocuments &documents, AgreedDeclarations &agreed,
              QzTable &tblOpis)
        : m_cash(cash), m_closed(closed), m_documents(documents), m_agreed(agreed), tblKP(cash.tblKP),
          tblKPPoz(cash.tblKPPoz), tblKasy(cash.tblKasy), tblOpis(tblOpis)
    {
    }
    void bind();

    void takeNewRate() { m_rates.takeNew(); }
    CashItemKind kindToChangeTo() const; ///< the item's own when there is none
    void changeKind(CashItemKind kind);

private:
    void bindFields();
    void begin();
    void check();
    Payments paidNow() const; ///< by the current one
    void warnOfBadDebts();
    void warnOfFarmersVat() const;

    const CurrentCash &m_cash;
    ClosedReports &m_closed;
    ItemDocuments &m_documents;
    AgreedDeclarations &m_agreed;
    QzTable &tblKP, &tblKPPoz, &tblKasy, &tblOpis;
    ItemRates m_rates{m_cash};
    TypedContractor m_contractor{m_cash};
    EmptyDesks m_desks{m_cash};
    TNr m_numbers;
    Payments m_differencesBefore; ///< the edit of a stored one: what it pays, as far as these are booked
};

/// Of the last item typed into that bank report: the next one starts with it, as all are on one statement.
QString lastBankNumber(int report);
/// Items of this year whose payments were lost, a line each; "" when there are none.
QString itemsWithoutPayments();
QString cashNumber(const Dataset &item, bool ofBank); ///< "Numer" of an item
QString cashDescription(const Dataset &item); ///< "Opis": the dictionary's text, the free one, and what it pays
