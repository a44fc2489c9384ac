#pragma once

#include <QList>
#include <functional>

/// After a payment of a ledger entry was stored: when it came late, tells what interest the late payments of the entry
/// bear, and offers an interest note. Only with debt collection on, from the firm's least interest on, and without what
/// was set off or is in a note already. It asks, so the transaction has to be over.
void CheckOdsetki(int document, int payment);
void CheckOdsetki(const QList<int> &payments); ///< the same for all their documents, each asked about once

/// While it lives, these questions wait; at its end each document is asked about once. For a series of bookings.
class InterestAskedLater {
public:
    InterestAskedLater();
    ~InterestAskedLater();
    InterestAskedLater(const InterestAskedLater &) = delete;
    InterestAskedLater &operator=(const InterestAskedLater &) = delete;

private:
    friend void CheckOdsetki(int document, int payment);
    struct Stored {
        int document;
        QList<int> payments;
    };
    QList<Stored> m_stored;
    InterestAskedLater *m_before;
};

/// Writes the note about a document; the program's windows fill it.
std::function<void(int document)> &writeInterestNote();
