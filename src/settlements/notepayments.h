#pragma once

class Dataset;

// Interest notes are no documents that ask for payments: their users type what was paid. The money itself stands in a
// cash or bank report, for no document, and would look like an overpayment.

/// The payment that stands for what was typed as paid of the note and has no payment yet, when there is one of that
/// amount and the user agrees; else 0.
int chooseNotePayment(const Dataset &note);
/// Gives it to the stored note. When less is paid of that now than payments stand for, these are free again.
void storeNotePayment(const Dataset &note, int payment);
