#pragma once

#include "settlements/items.h"
#include <QVariant>
#include <map>

class Dataset;

// Interest notes are no documents that ask for payments: their users type what was paid. The money itself stands in a
// cash or bank report, for no document, and would look like an overpayment.

/// The payment that stands for what was typed as paid of the note and has no payment yet, when there is one of that
/// amount and the user agrees; else 0.
int chooseNotePayment(const Dataset &note);
/// Gives it to the stored note. When less is paid of that now than payments stand for, these are free again.
void storeNotePayment(const Dataset &note, int payment);

/// Before payments of no document pay instalments: asks about those that look like the payment of an open note.
void askAboutNotePayments(const SettlementItems &free);

/// The interest notes that an item of a cash or bank report pays, before it changes: they keep what was typed into
/// them.
class NotesPaidBy {
public:
    explicit NotesPaidBy(int item) : m_item(item), m_before(now(item)) { }
    void tellWhatChanged() const; ///< names the notes whose payment isn't there any more, or is another one

private:
    static std::map<int, QVariantList> now(int item);
    int m_item;
    std::map<int, QVariantList> m_before; ///< contractor, day and amounts by note
};
