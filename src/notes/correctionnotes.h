#pragma once

#include "core/datamodule.h"
#include "core/numbering.h"

/// How the firm numbers and prints its correction notes; kept with the firm.
struct NoteSettings {
    NumberingRule numbering{.pattern = "#/RR/Nk", .first = 1, .month = 1, .allowGaps = true}; ///< in the year of work
    bool chronological = false; ///< no note may be dated before another one
    QString layout = QStringLiteral("Standard [0740.mkl]");

    static NoteSettings ofFirm();
    static NoteSettings byDefault();
    void store() const;
};

/// Notes by which the firm, as the buyer, corrects the wording of documents that it received.
class CorrectionNotes : public DataModule {
public:
    CorrectionNotes();

    QzTable NotyKoT{*this, "NotyKoT", "NOTYKO"};

    void copyNote(); ///< remembers the current one for a copy

    bool ForLedgerEntry = false; ///< a new note offers to take over the ledger's current entry

private:
    void offerEntry();
    void newNote();
    void takeEntry();
    void takeContractor(const Field &contractor, const QString &data, const QString &nip);
    void number();
    void writeNumber();
    void checkNote();
    void checkChronology() const;

    TNr m_numbers;
    int m_entry = 0; ///< the ledger entry that the next note corrects
    int m_copiedIn = 0; ///< the firm of the note that was copied last
};

inline constexpr int correctionNote = 740; ///< as it is printed
void registerCorrectionNote(); ///< among the documents that are printed from layouts
