#pragma once

#include "vat/vat7.h"
#include <QMap>

/// The columns of a declaration that its user typed over, with the amount that was reckoned for each. Such a column
/// keeps what was typed when the declaration is reckoned anew.
using TypedOver = QMap<QString, Currency>;
QString toText(const TypedOver &typedOver); ///< as a row keeps it: "S_22=1000.5;Vs_22=230"
TypedOver typedOverFrom(const QString &text);

/// What a declaration of an earlier program has in place of them: it didn't note what was typed.
inline constexpr char typedOverUnknown[] = "?";

/// One declaration of the current firm: a row of VAT7 or VAT12 as values.
template <typename Figures> struct DeclarationRow {
    int id = 0; ///< 0: not stored yet
    DeclarationPeriod period;
    bool closed = false;
    Figures figures;
    TypedOver typedOver;
    bool isFromBefore = false; ///< see `typedOverUnknown`

    bool operator==(const DeclarationRow &) const = default;
};
using Vat7Row = DeclarationRow<Vat7Figures>;
using Vat12Row = DeclarationRow<Vat12Figures>;

// --- What a row takes over. Each function leaves the row settled: totals and all that follows are right.

/// What the registers say, and for VAT-7 the share of taxed sales and what the declaration before carries on.
Vat7Row reckoned(Vat7Row row, Vat7Figures gathered, Currency taxedShare, Currency carried);
Vat12Row reckoned(Vat12Row row, const Vat12Figures &gathered);
Vat7Row withCarried(Vat7Row row, Currency carried);
Vat7Row settled(Vat7Row row); ///< from what its columns say by now
Vat12Row settled(Vat12Row row);
/// The user typed into a column, which held `before`.
Vat7Row typed(Vat7Row row, const QString &column, Currency before);
Vat12Row typed(Vat12Row row, const QString &column, Currency before);

/// A closed declaration with what its registers have by now: amounts that were typed over change as the reckoned ones.
Vat7Figures withLaterChanges(const Vat7Row &closed, const Vat7Figures &gathered);

/// Columns that were typed over and don't have what is reckoned, when that is something else than `before`.
QStringList outdatedTyped(const Vat7Row &before, Vat7Row now);

/// Amounts that a declaration of an earlier program had, and that were reckoned anew. Any of them may have been typed.
TypedOver replacedAmounts(const Vat7Row &before, const Vat7Row &now);
TypedOver replacedAmounts(const Vat12Row &before, const Vat12Row &now);

/// Whether the user typed amounts, over reckoned ones or of his own. He may have where nobody noted it.
bool hasTypedAmounts(const Vat7Row &row);
/// What must have been typed into a declaration of an earlier program: all that its registers don't say.
TypedOver findTypedOver(const Vat7Row &row, Vat7Figures gathered);

/// What a row carries to the next. A refund that exceeds the surplus carries nothing.
inline Currency carriedOn(const Vat7Row &row)
{
    return positive(row.figures.V_do_przen);
}

/// Throws when an amount that the user typed into a column is more than the declaration allows. `figures` hold what
/// stood there before.
void checkTyped(const Vat7Figures &figures, const QString &column, Currency typed);
void checkTyped(const Vat12Figures &figures, const QString &column, Currency typed);

/// The declarations that a firm owes for a year until today, the oldest first. A quarterly one is known by its last
/// month, and is there from the beginning of its quarter.
std::vector<DeclarationPeriod> dueVat7(int year, QDate today, std::span<const VatPeriod> periods);
std::vector<DeclarationPeriod> dueVat12(int year, QDate today);
