#pragma once

#include "edecl/binding.h"
#include "tax/taxpayer.h"

/// How strictly a declaration looks at who files it. Each variant of a form has its own way.
enum class Identification {
    Strict, ///< asks for NIP and names
    Official, ///< the same; a firm has its official name
};

/// How the returns of income tax name the person: always by digits, and asking for all of it.
enum class PersonNumber {
    Nip, ///< the NIP has to be there
    NipAndPesel, ///< the same, and the PESEL of who has one follows
    NipOrPesel, ///< one number, the PESEL only without a NIP
};

enum class AddressRule {
    Plain, ///< asks for nothing, knows only Polish addresses
    Checked, ///< the first missing part stops; only Polish addresses
    Named, ///< the same, and the message names the taxpayer
    Abroad, ///< the same, and another country than "PL" gives a foreign address
    Listed, ///< all missing parts in one message; foreign addresses too
};

/// Fills "Podmiot1": its role, who it is and the address, which the newest forms no longer ask for. Numbers are written
/// as their digits. Missing data and numbers that can't be right throw.
void writeTaxpayer(const XmlNode &subject, const Taxpayer &taxpayer, Identification how, AddressRule rule);
/// Fills "Podmiot1" of a return of income tax. The newest ones no longer ask for the address.
void writePitTaxpayer(const XmlNode &subject, const Taxpayer &person, PersonNumber number, AddressRule rule);
/// Fills "AdresZamieszkaniaSiedziby" or "AdresZamieszkania".
void writeAddress(const XmlNode &element, const Taxpayer &taxpayer, AddressRule rule);

/// The code of the taxpayer's tax office. A missing one throws; `named` lets the message name the taxpayer.
QString requiredTaxOffice(const Taxpayer &taxpayer, bool named);
