#pragma once

#include "print/forms/formpage.h"

// What the VAT declarations on paper share: VAT-7, VAT-7K, VAT-7D and VAT-12.

/// What the taxpayer's data lack for this declaration, as warnings for the user. They don't hinder printing.
QStringList missingTaxpayerData(const Declaration &print);

/// How a form names what it asks at its head.
struct VatHeadTexts {
    Html nip = "Numer Identyfikacji Podatkowej podatnika";
    Html document = "Numer dokumentu";
    Html title;
    Html period = "Miesiąc";
};
struct VatTaxpayerTexts {
    Html filed = "1. złożenie deklaracji";
    Html corrected = "2. korekta deklaracji <SUP>1)</SUP>";
    Html section = "B. DANE PODATNIKA";
    Html identity = {}; ///< heading of B.1, empty when the section is one piece
    Html name =
        "Nazwa pełna, REGON * / Nazwisko, pierwsze imię, data urodzenia, PESEL **"; ///< what it names is printed
};

/// The boxes 1 to 5 with the form's title.
void vatHead(FormPage &p, const VatHeadTexts &texts);
/// Sections A and B, the address included where the form asks for it.
void vatTaxpayer(FormPage &p, const Declaration &print, const VatTaxpayerTexts &texts);
void vatStatement(FormPage &p, char letter); ///< who signs, under the warning of the penal code
void vatOfficeNotes(FormPage &p, char letter, int height); ///< the section that the tax office fills

/// The values of a print, with those of the taxpayer's boxes.
Row vatValues(const Declaration &print);
