#pragma once

#include "core/datamodule.h"
#include "core/detailrows.h"
#include "internal/document.h"

/// To the window: the document's date was typed and may still be changed, before its number follows.
inline constexpr TableMessage DocumentDateTyped{1191};

/// Internal documents of the firm with their positions. Total, number and the rows that name a document follow each
/// change; one that is in the ledger keeps its positions. What the program makes by itself is stored by generated.h.
class TKsDM : public DataModule {
public:
    TKsDM();

    QzTable tblDowWew{*this, "tblDowWew", "DOWWEW"};
    QzTable tblDWPoz{*this, "tblDWPoz", "DWPOZ"}; ///< positions of the current document

    /// The keyboard is among the positions: there those of a generated document can be neither added nor deleted.
    bool KindPositionsLocked = false;

    InternalKind kind() const { return InternalKind(tblDowWew["Rodzaj"].asInteger()); }
    bool isBooked() const { return tblDowWew["@I_KSIEGI"].asInteger() > 0; }
    void copyDocument(); ///< with its positions: it may be gone, or in another firm, when its copy is made
    void showWritten(); ///< documents were written past its tables, which stay on their rows

private:
    void bindDocuments();
    void newDocument();
    void copyPositions();
    void entryGoes(int entry);
    void giveNumber(int number);
    void dateTyped();
    void checkPost();
    void takeNumber();
    void checkDelete();
    void tellOfLostRow(const char *time) const;

    void bindPositions();
    void newPosition();
    bool mayHaveColumn(int column) const;
    void checkMayAddOrDelete() const;
    void RecalcDwTotal();

    int m_proposed = 0; ///< the number given to the document being typed; another one is its user's choice
    InternalKind m_deleted = InternalKind::Ordinary; ///< of the document that was deleted last
    struct Copied {
        int firm = 0;
        std::vector<InternalPosition> positions{};
    };
    Copied m_copied; ///< the document that was copied last
    bool m_isCopy = false; ///< the new document
};

// Documents as the file has them.

std::vector<InternalPosition> positionsOfDocument(int document);
/// A free number in the year of that date; `document` is the one that gets it, 0 for a new one.
int numDowWew(QDate date, int proposed = 1, int document = 0);
