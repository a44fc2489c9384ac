#pragma once

#include "base/errors.h"
#include "print/forms/vat7.h"

/// The row of a declaration, every box with a value of its own.
inline QVariantHash sampleVatRow(int year, int month)
{
    QVariantHash row = {{"Rok", year},
                        {"Miesiac", month},
                        {"@VAT7K", false},
                        {"REF_ID", "a1b2"},
                        {"Imie", "Jan"},
                        {"Nazwisko", "Kowalski"},
                        {"Telefon", "22 1234"},
                        {"Data_wyp", QDate(year, month + 1, 20)},
                        {"Zwrot", true},
                        {"Przyspiesz", false},
                        {"ZwiekszenieVatDebt", QVariant()},
                        {"Czyn1", true},
                        {"Czyn2", true},
                        {"Czyn3", false},
                        {"Czyn4", QVariant()},
                        {"Czyn5", true}};
    const FormBoxes &newest = vat7dBoxes(5), &oldest = vat7Boxes(8);
    int amount = 1000;
    for (const QString &box : newest.names() + oldest.names())
        if (box.contains(u'_') && !row.contains(box))
            row.insert(box, QVariant::fromValue(Currency(++amount)));
    row.insert("NADZP-Kwota", QVariant::fromValue(150_zl));
    return row;
}

inline TVAT7 samplePrint(int code, QVariantHash row)
{
    TVAT7 print;
    print.PrintCode = code;
    if (!row.isEmpty())
        print.Table = [row = std::move(row)](const QString &column) {
            if (!row.contains(column))
                throw Error("The table has no column \"" + column + '"');
            return row.value(column);
        };
    print.taxpayer = {.naturalPerson = false,
                      .nip = "525-000-12-34",
                      .taxOffice = "Urząd Skarbowy Warszawa-Śródmieście",
                      .shortName = "ŻABA",
                      .fullName = "\"Żaba\" <Hurt> & Detal Sp. z o.o.",
                      .regon = "010203040",
                      .surname = "Kowalski",
                      .firstName = "Jan",
                      .born = QDate(1970, 5, 17),
                      .pesel = "70051712345",
                      .country = "Polska",
                      .voivodeship = "mazowieckie",
                      .county = "Warszawa",
                      .municipality = "Śródmieście",
                      .street = "Wąska",
                      .houseNo = "12",
                      .flatNo = "3a",
                      .town = "Warszawa",
                      .postCode = "00-001",
                      .postOffice = "Warszawa 1"};
    return print;
}
