#pragma once

#include "tax/attachments.h"
#include "tax/forms.h"
#include "tax/pit28firms.h"
#include "tax/pit36l.h"
#include "tax/pitb.h"
#include "tax/taxdue.h"
#include "tax/taxpayer.h"
#include "tax/unpaidsale.h"
#include "tax/vatue.h"
#include <array>

/// What an owner states of his advances of the year, where it differs from what the books say.
struct Advances {
    Currency due; ///< the advance due for the year
    Currency last; ///< of it for December or the fourth quarter
    Currency paid;
    bool operator==(const Advances &) const = default;
};

/// What the user chose before a declaration is printed or sent.
struct DeclarationOptions {
    bool correction = false;
    QString reason; ///< why it is corrected, free text
    bool authorizationData = false; ///< sent unsigned, with the taxpayer's income of an earlier year as proof
    Currency previousIncome;
    Advances advances; ///< only income tax
    QString remarks; ///< below a statement of the tax

    int purpose() const { return correction ? 2 : 1; }
};

/// Who files which row of its declaration table, and how: what the form on paper and the e-declaration are filled from.
/// Without a row the form is printed blank.
struct Declaration {
    Row row;
    Taxpayer taxpayer;
    DeclarationOptions options;
    QString form; ///< "VAT-7K"; see tax/forms.h

    // What some forms tell besides the row
    std::vector<UnpaidSale> unpaidSales = {}; ///< VAT-ZD
    EuInformation eu = {}; ///< VAT-UE and VAT-UEK
    std::array<std::optional<Pit36lMonth>, 12> months = {}; ///< of the year; nothing for one without a settlement
    std::vector<PitbFirm> businesses = {}, partnerships = {}; ///< of an owner, active in the year
    Pit28Sources lumpSum = {}; ///< of an owner's lump-sum revenue
    Row rowBefore = {}; ///< the owner's row of the period before, in the same year; only statements of the tax due
    std::vector<PitbFirm> rentals = {}; ///< on PIT-5, whose firms have the one period of its row
    TaxDueYear taxDue = {};

    bool WithData() const { return !row["Rok"].isNull(); }
    int VatZdPageCount() const
    {
        return attachmentCount(int(unpaidSales.size()), 0, 8);
    } ///< notices, of eight sales each
    int year() const { return row["Rok"].asInteger(); }
    int month() const { return row["Miesiac"].asInteger(); } ///< 0 is January; a quarter has its last month
    int quarter() const { return (month() + 3) / 3; }

    /// The variant of the form, or of an attachment, for the row's period; the newest one when it is blank.
    FormVariant FormVersion(const QString &attachment = {}) const;
};

/// "VAT-7", "VAT-7K" or "VAT-7D", as the row of VAT7 says.
QString vat7FormOf(const Row &vat7);
