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
/// How a form asks who files it.
struct VatIdentityTexts {
    Html section = "B. DANE PODATNIKA";
    Html identity = {}; ///< heading of the first part, empty when the section is one piece
    Html kind = "Rodzaj podatnika (zaznaczyć właściwy kwadrat):";
    Html firm = "1. podatnik niebędący osobą fizyczną";
    Html person = "2. osoba fizyczna";
    Html name =
        "Nazwa pełna, REGON * / Nazwisko, pierwsze imię, data urodzenia, PESEL **"; ///< what it names is printed
};
struct VatTaxpayerTexts {
    Html filed = "1. złożenie deklaracji";
    Html corrected = "2. korekta deklaracji <SUP>1)</SUP>";
    VatIdentityTexts identity = {};
};

/// The boxes 1 to 5 with the form's title.
void vatHead(FormPage &p, const VatHeadTexts &texts);
/// Sections A and B, the address included where the form asks for it.
void vatTaxpayer(FormPage &p, const Declaration &print, const VatTaxpayerTexts &texts);
void vatIdentity(FormPage &p, const Declaration &print,
                 const VatIdentityTexts &texts); ///< section B without the address
void vatAddress(FormPage &p, bool heading); ///< of a form that asks for it in some variants
void vatStatement(FormPage &p, char letter); ///< who signs, under the warning of the penal code
void vatOfficeNotes(FormPage &p, char letter, int height); ///< the section that the tax office fills

/// The values of a print, with those of the taxpayer's boxes.
Row vatValues(const Declaration &print);
