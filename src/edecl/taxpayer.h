#pragma once

#include "base/row.h"
#include "edecl/binding.h"
#include <optional>

/// Where a taxpayer lives or has its seat. `country` is a two-letter code, `voivodeship` a name.
struct Address {
    QString country, voivodeship, county, commune, street, house, flat, town, postalCode, postOffice;
};

/// A person as e-declarations name him: the owner of a firm.
struct Person {
    QString nip, pesel, firstName, surname;
    QDate born;
    Address address;
    QString fullName() const { return firstName + ' ' + surname; }
};

/// Who files a declaration: the firm, or its owner when the firm is a natural person.
struct Taxpayer {
    QString name; ///< short, for messages
    QString fullName, shortFullName; ///< the second has at most 100 characters, as newer schemas ask
    QString nip, regon;
    Address address;
    QString taxOffice; ///< the office's code
    bool naturalPerson = false;
    std::optional<Person> owner;

    const Person &person() const; ///< the owner; a firm without one is refused
    QString displayName() const; ///< whom messages are about
};

/// Of rows of the tables FIRM and OWNERS with their lookups; the tax offices' codes are looked up by the caller.
Taxpayer taxpayerOf(const Row &firm, const QString &taxOffice, const std::optional<Row> &owner);
Person personOf(const Row &owner);

/// How strictly a declaration looks at who files it. Each variant of a form has its own way.
enum class Identification {
    Lenient, ///< asks only for the birth date and leaves out a missing NIP
    Plain, ///< asks only for the birth date and writes a missing NIP empty
    Strict, ///< asks for NIP and names
    Official, ///< asks for the NIP; numbers are written as their digits, the firm's name in its short form
};

enum class AddressRule {
    Plain, ///< asks for nothing, knows only Polish addresses
    Checked, ///< the first missing part stops; only Polish addresses
    Named, ///< the same, and the message names the taxpayer
    Abroad, ///< the same, and another country than "PL" gives a foreign address
    Listed, ///< all missing parts in one message; foreign addresses too
};

/// Fills "Podmiot1": its role, who it is and the address. Missing data throw.
void writeTaxpayer(const XmlNode &subject, const Taxpayer &taxpayer, Identification how, AddressRule rule);
/// Fills the address element; `name` is whom messages are about.
void writeAddress(const XmlNode &element, const Address &address, AddressRule rule, const QString &name);

/// The taxpayer's tax office, or the complaint that it is missing.
QString taxOfficeCode(const Taxpayer &taxpayer, const QString &complaintAbout = {});

QString digitsOnly(const QString &text);
