#pragma once

#include "base/row.h"

/// Whom a declaration is for: the firm, or for a natural person its first owner.
struct Taxpayer {
    bool naturalPerson = false;
    QString nip;
    QString taxOffice;
    QString taxOfficeCode;
    // The firm
    QString firmNip; ///< what its VAT declarations on paper are headed with, those of a natural person too
    QString shortName;
    QString fullName;
    QString officialName; ///< full, but at most 100 characters, as newer schemas ask
    QString regon;
    // A natural person
    QString surname;
    QString firstName;
    QDate born;
    QString pesel;
    // The firm's seat, or the person's residence
    QString mail;
    QString countryCode; ///< "PL"
    QString country, voivodeship, county, municipality, street, houseNo, flatNo, town, postCode, postOffice;

    /// As messages call it: the firm's short name, or first name and surname.
    QString displayName() const { return naturalPerson ? firstName + ' ' + surname : shortName; }
};

/// From rows of FIRM and OWNERS with their lookups. A natural person without an owner throws. The tax office is left to
/// the caller.
Taxpayer taxpayerOf(const Row &firm, const std::optional<Row> &owner);
Taxpayer ownerAsTaxpayer(const Row &owner); ///< for the declarations of income tax

/// What stands in the boxes of a form that tell who files it and where: "surname", "street" and so on, all but the
/// number.
void addTaxpayerBoxes(Row &boxes, const Taxpayer &taxpayer);
