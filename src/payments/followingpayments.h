#pragma once

#include "payments/payments.h"

/// What the payments of a document take over from it beside its amounts.
struct ProposedTerms {
    QDate issued, due;
    int form = 0; ///< in which its contractor usually pays; 0: they keep theirs
    int currency = 0;
    ExchangeRate rate;
    bool vatInZloty = false; ///< of a foreign one: they are divided into those in its currency and those in zł
    int sign = 0; ///< 1: the firm receives money, -1: it pays, 0: neither
};

/// Who takes "Gotówka" for an instalment has paid it, on the day of the document.
struct CashRule {
    int form = 0; ///< "Gotówka"; 0: payments stay as they are, as the document doesn't tell yet what it asks for
    bool isNew = false; ///< the document isn't stored yet
};

/// Brings the payments of a document in line with its amounts and rates, as payments.h does.
using AlignPayments = std::function<Payments(const Payments &)>;

/// The payments of a document that had those terms `before` and has others now. What its user typed stays
/// (`Payment::typed`); due dates and forms that were proposed are proposed anew. With another currency their amounts
/// stand, as those of positions do. A payment that followed from the form alone follows the amount, too, and another
/// form takes it back; where earlier versions didn't note that it did, only in a new document.
Payments followDocument(Payments payments, const ProposedTerms &before, const ProposedTerms &now, const CashRule &cash,
                        const AlignPayments &align);

/// What the user had typed of `left` and isn't in `now`: instalments that nothing asks for any more, those of several
/// that ask for another amount, and payments that got another currency. An instalment that isn't due when the document
/// proposes it is his, too.
Payments droppedFrom(const Payments &left, const Payments &now, QDate proposedDue);

/// The payments of the document that is being typed. They are always reckoned from what its user left of them, and from
/// what the document was like then: so a slip that is corrected before it is stored leaves no trace in them.
class FollowingPayments {
public:
    void begin(const Payments &stored, const ProposedTerms &terms);
    void dueTyped() { m_isDueTyped = true; } ///< every instalment takes that day, also those with one of their own

    /// What becomes of the rows in the file. `written` tells how they were stored.
    Payments follow(const Payments &stored, const ProposedTerms &now, const CashRule &cash, const AlignPayments &align);
    void written(const Payments &stored) { m_followed = stored; }

    const Payments &left() const { return m_left; }
    /// To be asked about before the document is stored, see `droppedFrom`.
    Payments dropped() const { return droppedFrom(m_left, m_followed, m_then.due); }

private:
    Payments m_left; ///< by the user, or by who paid meanwhile
    ProposedTerms m_then; ///< when he left them
    Payments m_followed; ///< what became of them, as stored
    ProposedTerms m_now;
    bool m_isDueTyped = false; ///< just now
    bool m_dueForAll = false; ///< since then
};
