#pragma once

#include "core/datamodule.h"
#include "core/numbering.h"
#include "print/printout.h"
#include "settlements/letterkinds.h"

/// The letters that the firm sent to its contractors, with what each listed: they can be printed again as they were.
///
///     const auto letters = composeLetters(settlementsOf({contractor}), terms, rules);
///     ShowPrintout(module.issueAndPrint(letters, terms));
class TdtmPisma : public DataModule {
public:
    TdtmPisma();

    /// What the debtor paid of an interest note is typed here. A letter that is deleted was never sent: its documents
    /// forget it.
    QzTable tblPisma{*this, "tblPisma", "PISMA"};
    QzTable tblPismaPoz{*this, "tblPismaPoz", "PISMAPOZ"}; ///< what the current letter lists

    /// Numbers and stores the letters and marks their documents, all or nothing, also in a closed period. Answers their
    /// keys. Throws when a document was put into another interest note meanwhile.
    QList<int> issue(const std::vector<Letter> &letters, const LetterTerms &terms);

    /// The same for letters that are to be sent: when they can't be printed, as with an error in their layout, none was
    /// issued.
    Printout issueAndPrint(const std::vector<Letter> &letters, const LetterTerms &terms);

    /// One letter as a document of its kind, several as a series that knows where to send each.
    Printout print(const QList<int> &letters);

private:
    int store(const Letter &letter, const LetterTerms &terms);
    void number();
    void markDocuments(const Letter &letter, const LetterTerms &terms, int key) const;
    void forgetLine() const;
    void notePaid();
    void showMarks() const;

    std::vector<std::unique_ptr<QzTable>> m_definitions; ///< by kind
    TNr m_numbers;
    int m_notePayment = 0; ///< what pays the interest note that is being stored
};

/// "nr 3/14/Ko z 31-01-2014": the latest letter that told the contractor of this payment's set-off; "" without one.
QString noticeOfSetOff(int payment);

/// Whether the user's group collects debts, in any of the windows that do.
bool mayWriteLetters();

/// Announces the layouts of the letters; once, at the program's start.
void registerLetterLayouts();
