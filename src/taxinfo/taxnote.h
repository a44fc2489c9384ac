#pragma once

#include "base/row.h"
#include "print/html.h"
#include <QStringList>
#include <vector>

// The note that an accounting office sends each month: what to pay, and by when. It only tells what the closed
// declarations say; without one there is no note, but a reason.

/// What the notes of a run are about, and how they look.
struct TaxNoteOptions {
    int year = 0;
    int month = 0; ///< from 1
    bool incomeTax = true, vat = true, insurance = false;
    bool withNip = false;
    bool withoutArrears = false; ///< of insurance only what the month asks for
    QString place;
    QString stamp; ///< the sender's, in several lines
    QString scaleForm = "PIT-36", linearForm = "PIT-36L", lumpSumForm = "PIT-28"; ///< as bank transfers name them

    QDate firstDay() const { return QDate(year, month, 1); }
    QDate lastDay() const { return firstDay().addMonths(1).addDays(-1); }
    QString topic() const; ///< "podatkach i ZUS"
};

struct TaxNote {
    QString name; ///< of the owner or firm
    QString mail; ///< where it is sent
    std::vector<Html> lines; ///< none when there is nothing to tell; an empty one between two things to pay
    QStringList missing; ///< why it isn't sent

    bool isReady() const { return !lines.empty() && missing.isEmpty(); }
};

/// The owner's taxes, the VAT of the firms in which he has a share, and his insurance. `owner` is his row.
TaxNote ownerNote(const Row &owner, const TaxNoteOptions &options);
/// The firm's VAT, then what each of its owners pays. `firm` is its row.
TaxNote firmNote(const Row &firm, const TaxNoteOptions &options);

/// When something for that month has to be paid: on that day of the next one, or the first working day after it.
QDate paymentDate(int year, int month, int day);

class Printout;
/// Adds the note as a document of its own, with its address.
void writeTaxNote(Printout &printout, const TaxNote &note, const TaxNoteOptions &options, const QString &entry);
