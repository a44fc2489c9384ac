#pragma once

#include "data/codes.h"
#include "entries/closeddeclarations.h"
#include <map>
#include <set>

/// Asks before something changes that is in a closed declaration. Whoever goes on is asked once for each of them,
/// however many rows and payments it holds; a "Nie" throws `AbortError`.
class AgreedDeclarations {
public:
    void askAboutVat(QDate day, bool taxi = false);
    void askAboutVat(const std::set<QDate> &days); ///< one question for all their declarations
    void askAboutIncome(QDate entered);
    /// Its VAT as it is stored, and its income. Up to the day `kept` only its payments and relief can change, and with
    /// them VAT that is settled by payments: the rest isn't asked about.
    void askAboutEntry(int entry, EntryKind kind, QDate entered, QDate kept = {});
    bool isAgreed(const ClosedDeclaration &declaration) const { return m_agreed.contains(declaration); }
    void askAgain(); ///< about the same days: somebody on another computer may have closed their declarations since
    void refuseClosedMeanwhile() const; ///< in the transaction that writes, where nobody can be asked: throws then
    void clear() { *this = {}; }

private:
    using Closed = std::map<ClosedDeclaration, QDate>; ///< with a day that it holds
    void ask(const ClosedDeclaration &declaration, QDate date);
    void noteChanges();
    Closed closedMeanwhile() const;

    std::set<ClosedDeclaration> m_agreed;
    std::set<std::pair<QDate, bool>> m_vatDays; ///< asked about so far; true: in a taxi driver's declaration
    std::set<QDate> m_incomeDays;
    QList<qint64> m_changes; ///< of the declarations, when the first question was due
};
