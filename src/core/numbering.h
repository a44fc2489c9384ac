#pragma once

#include "core/qztable.h"

/// Names of the fields of a document definition. Cash receipts and payments have theirs with "KP" and "KW".
struct DefinitionFields {
    QString first = QStringLiteral("Pierwszy"); ///< first number of the year or month below
    QString year = QStringLiteral("WRoku");
    QString month = QStringLiteral("WMiesiacu");
    QString pattern = QStringLiteral("Uklad");
    QString allowGaps = QStringLiteral("PozwolNaLuki");
    static DefinitionFields withSuffix(const QString &suffix);
};

/// Names of the fields of a document that take part in its numbering.
struct DocumentFields {
    QString date;
    QString automatic = QStringLiteral("@AutoUklad"); ///< null counts as true
    QString pattern = QStringLiteral("@Uklad"); ///< gets the number format of this document
    QString number = QStringLiteral("@Nr");
    QString definition = QStringLiteral("@IDoc"); ///< "" when documents have no definition
};

/// Gives documents their number: per year, or per month when the pattern has "MM", from a first number on, filling
/// gaps.
///
/// Number where you like while a row is typed, in its before-post handler at the latest. What that gives is a preview:
/// the same numbering runs again in the transaction that writes the row, so that two computers can't store one number
/// and a failed post uses none up. Where another text is made from the number, make it in the number field's
/// `onChange`.
class TNr {
public:
    /// By the definition in `definitions`, or by the five values below when there is none.
    void NumberByDefinition(QzTable &document, const DocumentFields &fields, Table *definitions = nullptr,
                            const DefinitionFields &definitionFields = {});
    /// Cash receipts and payments: the definitions' filter doesn't count, and only rows of `condition` do, which is SQL
    /// over the document's columns with bound values.
    void NumberCashDocument(QzTable &document, const QString &condition, const QVariantList &values,
                            const DocumentFields &fields, Table *definitions, const DefinitionFields &definitionFields);
    /// A number in `numberField`, counted in each value of `groupField`. `kindField`: 1 the main part of a set, 2 a
    /// part that takes the number of its main part.
    void NumberSimple(QzTable &document, const QString &numberField, const QString &groupField = {},
                      const QString &kindField = {}, bool lastPlusOne = false);

    /// After the post: tells of a gap that was filled or a number that was taken, once.
    void ShowWarning();

    QString Pattern;
    int Year = 0;
    int Month = 0;
    int First = 1;
    bool AllowGaps = false;

private:
    QString m_warning;
};

/// Stands for the symbol of users above 500 while a caller sets it.
extern QString NumberingUserSymbol;
