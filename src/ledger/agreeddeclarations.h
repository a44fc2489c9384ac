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
    /// Its VAT as it is stored, and its income. What is dated up to `kept` stays as it is and isn't asked about.
    void askAboutEntry(int entry, EntryKind kind, QDate entered, QDate kept = {});
    bool isAgreed(const ClosedDeclaration &declaration) const { return m_agreed.contains(declaration); }
    void clear() { m_agreed.clear(); }

private:
    void ask(const ClosedDeclaration &declaration, QDate date);

    std::set<ClosedDeclaration> m_agreed;
};
