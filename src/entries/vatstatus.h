#pragma once

#include "base/currency.h"
#include <QDate>
#include <QStringList>
#include <optional>
#include <span>

/// "Vat7Typ": how often a firm declares its VAT.
enum class VatDeclaration {
    Monthly, ///< VAT-7
    Quarterly, ///< VAT-7K
    WithAdvances, ///< VAT-7D: quarterly, with monthly advances
};

/// "kwartalną", "kwartalna (VAT-7D)": `ending` is "ą" or "a".
QString DeclarationKindWord(VatDeclaration declaration, const QString &ending);

/// 1 January, April, July and October; in 2004 the second quarter began on 1 May.
bool isVatQuarterStart(QDate date);

/// The period of one declaration. A quarterly one is known by the last month of its quarter.
struct DeclarationPeriod {
    int year = 0;
    int month = 0; ///< from 0, as "Miesiac"
    VatDeclaration declaration = VatDeclaration::Monthly;

    QDate from() const;
    QDate to() const;
    QString quarterNumeral() const; ///< "I" to "IV", "" for a month
    QString text(bool withYear = true) const; ///< "I kwartał 2013", "Maj 2013"

    bool operator==(const DeclarationPeriod &) const = default;
};

/// From when to when a firm has a VAT status (VatType). Without any period it is a VAT payer that declares monthly.
struct VatPeriod {
    QDate from;
    QDate to; ///< null: open
    bool vatPayer = true;
    VatDeclaration declaration = VatDeclaration::Monthly;
    std::optional<Currency> taxedShare; ///< "ProcSO", the percentage of taxed sales reckoned for the year of `from`

    bool operator==(const VatPeriod &) const = default;
};

// Everywhere below the periods are those of one firm in the order of their start.

/// The status on a day. Before the first period the first one counts; after the last, and in a gap before an open last
/// one, the last one does. In any other gap a firm has the status it has without periods.
VatPeriod vatStatusAt(std::span<const VatPeriod> periods, QDate date);

/// How the VAT of a day is declared. A quarter within which a VAT payer's way changes is declared by months, so that
/// each day is in one declaration.
VatDeclaration vatDeclarationOf(std::span<const VatPeriod> periods, QDate day);

/// Whether a firm owes a VAT declaration: it pays VAT on its first or last day, and doesn't begin later. One that ended
/// has a last period without VAT.
bool owesVatDeclaration(std::span<const VatPeriod> periods, const DeclarationPeriod &declared);

/// Where a new period starts: right after the others, or in the working year when they have no end.
QDate nextVatPeriodStart(std::span<const VatPeriod> periods, int workingYear);

/// Throws what is wrong with a period that is about to stand beside the others.
void checkVatPeriod(const VatPeriod &period, std::span<const VatPeriod> others);

/// Changes between monthly and quarterly declarations that are not at the start of a quarter, in words for the user.
QStringList lateDeclarationChanges(std::span<const VatPeriod> periods);

bool coverYear(std::span<const VatPeriod> periods, int year, QDate begun = {});

/// In what a declaration that was made contradicts the firm's status, in words for the user.
QStringList contradictions(const DeclarationPeriod &made, std::span<const VatPeriod> periods);
