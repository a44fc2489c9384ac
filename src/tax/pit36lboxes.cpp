#include "tax/pit36lboxes.h"

#include "base/formats.h"

Row pit36lBoxes(const Declaration &declaration)
{
    const Row &row = declaration.row;
    const FormVariant form = declaration.FormVersion("PIT-36L");
    const auto amount = [&row](const char *column) { return row[column].asCurrency(); };
    const Advances &advances = declaration.options.advances;
    const Pit36lFigures f =
        pit36lFigures({.incomeLeft = amount("O_dochod"),
                       .additions = amount("P_zwiekszenie"),
                       .base = amount("P_podstawa"),
                       .tax = amount("P_podatek"),
                       .foreignTax = amount("Podatek_zagr"),
                       .taxLeft = amount("Z_po_odlicz"),
                       .inventoryTax = form.boxes->has("T_remanent") ? amount("T_remanent") : Currency(),
                       .simplifiedAdvances = amount("KwotaUpr").sign() > 0,
                       .advancesDue = advances.due,
                       .advancesPaid = advances.paid,
                       .year = declaration.year()});
    Row boxes = row;
    for (const QString &box : form.boxes->names())
        if (box[0].isLower()) // no column
            boxes.set(box, QVariant());
    for (const auto &[box, value] :
         std::initializer_list<std::pair<const char *, Currency>>{{"advances", advances.due},
                                                                  {"taxableIncome", f.taxableIncome},
                                                                  {"computedTax", f.computedTax},
                                                                  {"tax", f.tax},
                                                                  {"taxDue", f.taxDue},
                                                                  {"advancesDue", advances.due},
                                                                  {"taxAboveAdvances", f.taxAboveAdvances},
                                                                  {"advancesAboveTax", f.advancesAboveTax},
                                                                  {"advancesPaid", f.advancesPaid},
                                                                  {"toPay", f.toPay},
                                                                  {"overpaid", f.overpaid}})
        boxes.set(box, value);
    if (form.variant >= 5)
        boxes.set("lossLeft", row["D_strata"].value());
    if (form.boxes->has("b1kind")) {
        addPitbBoxes(boxes, firstOf(declaration.businesses, 2), firstOf(declaration.partnerships, 3));
        addPitbTotals(boxes, declaration.businesses, declaration.partnerships); // also those on attachments
    }
    for (int month = 1; month <= 12; ++month)
        if (const auto &settled = declaration.months[size_t(month - 1)])
            if (const auto listed = listedAdvance(month, *settled))
                boxes.set("advance" + QString::number(month), *listed);
    return boxes;
}

QString lossComplaint(const Row &pit5)
{
    const bool unexplained = !pit5["S_straty"].isNull() && pit5["ZrodlaStraty"].asString().isEmpty();
    return unexplained ? "Brak źródła straty z lat ubiegłych." : QString();
}

QString deductionComplaint(const Declaration &declaration)
{
    const Row &row = declaration.row;
    const FormVariant form = declaration.FormVersion("PIT-36L");
    // What was paid abroad is already part of the contributions.
    const Currency deducted = row["S_straty"].asCurrency() + row["O_spoleczne"].asCurrency(),
                   income = row["D_dochod"].asCurrency();
    if (form.variant < 7 || deducted <= income)
        return {};
    return QString("Suma kwot odliczeń (poz. %1, %2 i %3) wynosi ")
               .arg(form.boxes->number("S_straty"))
               .arg(form.boxes->number("O_spoleczne"))
               .arg(form.boxes->number("retirementAccount"))
        + formatAmount(deducted) + "\r\ni przekracza kwotę dochodu, tzn. " + formatAmount(income) + ".";
}
