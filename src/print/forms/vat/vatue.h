#pragma once

#include "print/forms/vat/vat.h"

// VAT-UE, the summary of transactions with firms in other EU countries, with its attachments for what the form has no
// room for: VAT-UE/A deliveries, /B acquisitions, /C services. VAT-UEK corrects it.

/// Writes them as documents of their own, as the printout's kind asks: VAT-UE with all attachments that it needs, or
/// VAT-UEK. Blank is each of them alone. Contractors without a country, and corrections that find no room, are told.
void PrintVatUe(Printout &printout, const Declaration &print);

// The pages of all variants.
FormPageWriter writeVATUEPage1, writeVATUEPage2;
FormPageWriter writeVATUEKPage1, writeVATUEKPage2;

/// How many VAT-UE/A, /B or /C the declaration needs.
int vatUeAttachments(const Declaration &print, EuTransaction kind);

// --- What these forms share

/// What stands at the head of a page.
struct EuHead {
    QString form; ///< "VAT-UE/A"
    QByteArray reference; ///< the box with the document's number
    std::vector<Html> title; ///< its lines
    Html numberLabel = {}; ///< of the last box, where the form has one
};

/// The boxes up to the period.
void euHead(FormPage &p, const EuHead &head);
/// Who files it, as the variant asks; the section's letter and heading are the form's.
void euTaxpayer(FormPage &p, const Declaration &print, const Html &section, bool inParts);
void euSignature(FormPage &p, char letter);
/// "Za podanie nieprawdy ...", at the end of the newest variants.
void euWarning(FormPage &p);
/// The values of the boxes; none of a blank form.
Row euValues(const Declaration &print);

/// The tax number without the country's letters, as it was typed.
QString printedEuNumber(const QString &country, const QString &nip);
/// The country's letters for a contractor, who is told to the user when he has none or is in Poland.
Html checkedEuCountry(const EuContractor &contractor);
/// A cell of a row of such contractors, or the number before it.
FormCell euCell(int to, int height, const Html &content, const char *align = "center");
FormCell euRowNumber(int number, int height);
