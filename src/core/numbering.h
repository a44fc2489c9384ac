#pragma once

#include "core/qztable.h"

// How documents get their numbers: `TNr`, by a pattern that their users define. The place of an entry in the ledger
// ("Lp") is another thing: `EntryNumbers`.

/// Names of the fields of a document definition. Cash receipts and payments have theirs with "KP" and "KW".
struct DefinitionFields {
    QString first = "Pierwszy"; ///< first number of the year and month below
    QString year = "WRoku";
    QString month = "WMiesiacu";
    QString pattern = "Uklad";
    QString allowGaps = "PozwolNaLuki";
    static DefinitionFields withSuffix(const QString &suffix);
};

/// Names of the fields of a document that take part in its numbering.
struct DocumentFields {
    QString date;
    QString automatic = "@AutoUklad"; ///< null counts as true
    QString pattern = "@Uklad"; ///< gets the number format of this document
    QString number = "@Nr";
    QString definition = "@IDoc"; ///< "" when documents have no definition
};

/// How documents are numbered: per year, or per month when the pattern has "MM".
struct NumberingRule {
    QString pattern; ///< "FV/#/MM/RRRR", see `resolvedPattern`
    int first = 1; ///< the first number of the year and month below; every other one starts at 1
    int year = 0;
    int month = 0;
    bool allowGaps = false; ///< a typed number may leave some out
};

/// Gives documents their number: the first free one, or the one that the user typed when it is free.
///
/// Number where you like while a row is typed, in its before-post handler at the latest. What that gives is a preview:
/// the same numbering runs again in the transaction that writes the row, so that two computers can't store one number
/// and a failed post uses none up; no lock has to be taken or let go for it. Where another text is made from the
/// number, make it in the number field's `onChange`.
class TNr {
public:
    /// By the row of `definitions` that the document names; without such a field by its current row, and without
    /// `definitions` by `Rule`.
    void NumberByDefinition(QzTable &document, const DocumentFields &fields, const Table *definitions = nullptr,
                            const DefinitionFields &definitionFields = {});
    /// Cash receipts and payments: only the rows of `condition` count, which is SQL over the document's columns with
    /// values bound to ?1, ?2 …
    void NumberCashDocument(QzTable &document, const QString &condition, const QVariantList &values,
                            const DocumentFields &fields, const Table *definitions,
                            const DefinitionFields &definitionFields);
    /// A number in `numberField`, counted in each value of `groupField`. `kindField`: 1 the main part of a set, 2 a
    /// part that shares the number of its main part.
    void NumberSimple(QzTable &document, const QString &numberField, const QString &groupField = {},
                      const QString &kindField = {}, bool lastPlusOne = false);

    /// After the post: tells of a gap that was filled or a number that was taken, once.
    void ShowWarning();

    NumberingRule Rule;

private:
    friend class QzTable;
    void number(QzTable &document, const QString &field, std::function<int(int asked)> run);
    void numberBy(const NumberingRule &rule, QzTable &document, const DocumentFields &fields,
                  const QString &condition = {}, const QVariantList &values = {});

    std::shared_ptr<QString> m_warning = std::make_shared<QString>();
};

/// Stands for the symbol of users above 500 while a caller sets it.
extern QString NumberingUserSymbol;

/// The number format of one document: in the pattern "RRRR", "RR", "MM" and "MC" stand for year and month, "$U" for the
/// user's symbol and "#" for the number, with zeros before it for its least length; each of them once, and "RR" only
/// where there is no "RRRR". "MC" doesn't count by months. Text in quotes stays as it is. "000#/MM/RRRR" in March 2024:
/// `000#"/03/2024"`.
QString resolvedPattern(const QString &pattern, QDate date, const QString &userSymbol);
bool countsByMonth(const QString &pattern);
/// `000#"/03/2024"` and 7: "0007/03/2024".
QString documentNumber(const QString &format, int number);
