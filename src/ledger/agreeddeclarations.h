#pragma once

#include "data/codes.h"
#include "ledger/closeddeclarations.h"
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
    void clear() { m_agreed.clear(); }

private:
    void ask(const ClosedDeclaration &declaration, QDate date);

    std::set<ClosedDeclaration> m_agreed;
};
