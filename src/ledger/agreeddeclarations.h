#pragma once

#include "data/codes.h"
#include "ledger/closeddeclarations.h"
#include <set>

/// Asks before something changes that is in a closed declaration. Whoever goes on is asked once for each of them,
/// however many rows and payments it holds; a "Nie" throws `AbortError`.
class AgreedDeclarations {
public:
    void askAboutVat(QDate day, bool taxi = false);
    void askAboutIncome(QDate entered);
    void askAboutEntry(int entry, EntryKind kind, QDate entered); ///< its VAT as it is stored, and its income
    bool isAgreed(const ClosedDeclaration &declaration) const { return m_agreed.contains(declaration); }
    void clear() { m_agreed.clear(); }

private:
    void ask(const ClosedDeclaration &declaration, QDate date);

    std::set<ClosedDeclaration> m_agreed;
};
