/*
 * Turns a declaration into the values of PIT-36L and prints its three pages. pit36lPages picks the
 * writers of the year's variant; each is an instance of write, which builds the values anew, opens
 * a FormPage on them, runs the sections listed for that page and returns what the page saves. Only
 * page 1 checks the deductions, so the user gets each message once per printout.
 */
#include "base/errors.h"
#include "base/formats.h"
#include "core/messages.h"
#include "core/session.h"
#include "print/forms/pit36l.h"

// What fills PIT-36L, and which of its sections stand on which page.

namespace {

/// Whole zloty as they stand in a box; nothing for 0.
QVariant wholeZloty(Currency amount)
{
    // Hard spaces keep an amount such as 12 345 from breaking across two lines.
    return amount.isZero() ? QVariant() : formatAmount(amount, 0).replace(u' ', QChar::Nbsp);
}

// Keeps the amount as Currency, so its formatting is left to the page, unlike the ready text of
// wholeZloty.
QVariant unlessZero(Currency amount)
{
    return amount.isZero() ? QVariant() : QVariant::fromValue(amount);
}

Row pitValues(const Declaration &print)
{
    // No values at all give a blank form to fill by hand.
    if (!print.WithData())
        return {};
    const Row &row = print.row;
    const auto amount = [&row](const char *column) { return row[column].asCurrency(); };
    const Pit36lFigures f = pit36lFigures({.incomeLeft = amount("O_dochod"),
                                           .additions = amount("P_zwiekszenie"),
                                           .base = amount("P_podstawa"),
                                           .tax = amount("P_podatek"),
                                           .foreignTax = amount("Podatek_zagr"),
                                           .taxLeft = amount("Z_po_odlicz"),
                                           .simplifiedAdvances = amount("KwotaUpr").sign() > 0,
                                           .advancesDue = print.options.advances.due,
                                           .advancesPaid = print.options.advances.paid});
    // A copy, because removeIf changes the string in place: "123-456-78-90" becomes "1234567890".
    QString nip = print.taxpayer.nip;
    Row values = row;
    // Must run before the set below, or it would wipe boxes filled there, such as office and tax.
    for (const QString &box : formVariant("PIT-36L", 9).boxes->names())
        if (box[0].isLower()) // no column: filled by hand, or below
            values.set(box, QVariant());
    // Zeros are treated in two ways. tax, the two differences with the advances, toPay and
    // overpaid keep theirs, as the form asks for a written 0; the amounts passed through
    // wholeZloty or unlessZero leave the box empty.
    values.set({{"NIP", nip.removeIf([](QChar c) { return !c.isDigit(); })},
                {"office", print.taxpayer.taxOffice},
                {"purpose", print.options.correction ? 1 : 0},
                {"surname", print.taxpayer.surname},
                {"firstName", print.taxpayer.firstName},
                {"born", print.taxpayer.born},
                {"advances", wholeZloty(print.options.advances.due)},
                {"lossLeft", row["D_strata"].value()},
                {"taxableIncome", unlessZero(f.taxableIncome)},
                {"P_podstawa", wholeZloty(amount("P_podstawa"))},
                {"computedTax", unlessZero(f.computedTax)},
                {"tax", QVariant::fromValue(f.tax)},
                {"taxDue", wholeZloty(f.taxDue)},
                {"advancesDue", unlessZero(print.options.advances.due)},
                {"taxAboveAdvances", QVariant::fromValue(f.taxAboveAdvances)},
                {"advancesAboveTax", QVariant::fromValue(f.advancesAboveTax)},
                {"advancesPaid", wholeZloty(f.advancesPaid)},
                {"toPay", QVariant::fromValue(f.toPay)},
                {"overpaid", QVariant::fromValue(f.overpaid)},
                {"T_opp2007", unlessZero(amount("T_opp2007"))}});
    for (const char *count : {"Il_pb", "Il_pz", "Il_pzg", "Il_sf", "Il_sc"})
        values.set(count, row[count].asInteger());
    // A month that is not settled, or for which listedAdvance gives nothing, stays empty. A listed
    // advance of 0 is printed as 0, which wholeZloty would drop.
    for (int month = 1; month <= 12; ++month) {
        const auto &settled = print.months[size_t(month - 1)];
        const auto listed = settled ? listedAdvance(month, *settled) : std::nullopt;
        values.set("advance" + QString::number(month),
                   listed ? QVariant(formatAmount(*listed, 0).replace(u' ', QChar::Nbsp)) : QVariant());
    }
    return values;
}

void checkDeductions(const Declaration &print)
{
    if (!print.WithData())
        return;
    const Row &row = print.row;
    const RowValue losses = row["S_straty"];
    // Asks for null, not for zero: a stored loss of 0 without a source also brings the warning.
    if (!losses.isNull() && row["ZrodlaStraty"].asString().isEmpty())
        WarningMsg("Brak źródła straty z lat ubiegłych.");
    const Currency deducted = losses.asCurrency() + row["O_spoleczne"].asCurrency(),
                   income = row["D_dochod"].asCurrency();
    // Losses of 5 000 and contributions of 8 000 against an income of 12 000 bring the message;
    // deductions equal to the income pass.
    if (deducted > income)
        ErrorMsg("Suma kwot odliczeń (poz. 23, 24 i 26) wynosi " + formatAmount(deducted)
                 + "\r\ni przekracza kwotę dochodu, tzn. " + formatAmount(income) + ".");
}

/// The sections of each page, in both variants.
const std::vector<Pit36lSection *> sectionsOfPages[] = {
    {pit36lHead, pit36lTaxpayer, pit36lIncome, pit36lDeductions},
    {pit36lTax, pit36lPayment, pit36lLumpSums},
    {pit36lInterestAndAdvances, pit36lOtherIncomeAndDonation, pit36lAttachmentsAndSignature, pit36lNotes}};

// Variant and page are template arguments, so each pair is a plain function that a FormPageWriter
// pointer can hold.
template <int variant, int number> QString write(Printout &printout, int document, const Declaration &print)
{
    if (number == 1)
        checkDeductions(print);
    static constexpr FormLook look = {"_36", 3, WriteFormPageStyles, true, 16, "%1 %2/%3 "};
    FormPage p(printout, document, formVariant("PIT-36L", variant), look, number, pitValues(print));
    if (number != 2)
        p.page().line("<!-- TU MOŻNA ZACZĄĆ WŁAŚCIWĄ TREŚĆ DOKUMENTU -->");
    // Has to come before the sections, which write the amounts.
    p.showGrosze(true);
    for (Pit36lSection *section : sectionsOfPages[number - 1])
        section(p);
    return p.save();
}

} // namespace

// The pointers are const, so they are visible to other sources only thanks to the extern
// declarations in the header included above.
Pit36lPageWriter WritePIT36L_9Page1 = write<9, 1>;
Pit36lPageWriter WritePIT36L_9Page2 = write<9, 2>;
Pit36lPageWriter WritePIT36L_9Page3 = write<9, 3>;

Pit36lPageWriter WritePIT36L_10Page1 = write<10, 1>;
Pit36lPageWriter WritePIT36L_10Page2 = write<10, 2>;
Pit36lPageWriter WritePIT36L_10Page3 = write<10, 3>;

std::vector<FormPageWriter *> pit36lPages(const Declaration &print)
{
    // Anything but variant 9 gets the pages of 10, so a further variant needs a branch of its own.
    if (formOf("PIT-36L", print.WithData() ? print.year() : WorkingDate().year()).variant == 9)
        return {WritePIT36L_9Page1, WritePIT36L_9Page2, WritePIT36L_9Page3};
    return {WritePIT36L_10Page1, WritePIT36L_10Page2, WritePIT36L_10Page3};
}
