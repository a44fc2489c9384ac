/*
 * Builds sample declarations with fixed values, so that printing tests can look for exact texts on
 * the pages. A VAT print is made in two steps: sampleVatRow fills a row for a period, then
 * samplePrint wraps a row, or an empty one, in a Declaration with a form name and the sample
 * taxpayer. samplePitPrint does both steps itself for the annual return. Months given to
 * sampleVatRow count from 0, so 2 is March. Each call returns a new object that a test may change
 * freely.
 */
#pragma once

#include "print/forms/pit/pit36l.h"
#include "print/forms/vat/vat7.h"

/// The row of a declaration, every box with a value of its own.
inline Row sampleVatRow(int year, int month)
{
    // The row keeps the zero-based month, while QDate counts from 1, hence month + 1 in the date:
    // month 2 gives 20 March. The null entries let a test see a question that was left unanswered.
    Row row = {{"Rok", year},
               {"Miesiac", month},
               {"@VAT7K", false},
               {"REF_ID", "f81d4fae7dec11d0a76500a0c91e6bf6"},
               {"Imie", "Jan"},
               {"Nazwisko", "Brzęczyszczykiewicz-Kowalska"},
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
    const FormBoxes &newest = *newestForm("VAT-7D").boxes, &oldest = *formVariant("VAT-7", 8).boxes;
    int amount = 1000;
    // Amount boxes are told by an underscore in the name. Boxes set above keep their values, and a
    // name found on both forms is filled once, because it is no longer null the second time. The
    // first box gets 1001, the next 1002, so a printed number points to one box.
    for (const QString &box : newest.names() + oldest.names())
        if (box.contains(u'_') && row[box].isNull())
            row.set(box, Currency(++amount));
    // The name has a hyphen and no underscore, so the loop passes it by.
    row.set("NADZP-Kwota", 150_zl);
    return row;
}

inline Taxpayer sampleTaxpayer()
{
    // The full name holds quotes, angle brackets and an ampersand to show whether texts are
    // escaped in HTML. The first six digits of the PESEL agree with the date of birth.
    return {.naturalPerson = false,
            .nip = "525-000-12-34",
            .taxOffice = "Urząd Skarbowy Warszawa-Śródmieście",
            .firmNip = "525-000-12-34",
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
}

inline Declaration samplePrint(int code, const Row &row = {})
{
    Declaration print;
    print.row = row;
    // Codes not named here, VAT-UE among them, get the form that vat7FormOf picks from the row, so
    // the row has to be complete before this call.
    print.form = code == PrintKind::Vat12 ? "VAT-12"
        : code == PrintKind::Vat7D        ? "VAT-7D"
        : code == PrintKind::Vat7K        ? "VAT-7K"
                                          : vat7FormOf(row);
    print.taxpayer = sampleTaxpayer();
    return print;
}

/// The annual return of an owner with a loss of past years and monthly advances.
inline Declaration samplePitPrint(int year)
{
    Row row = {{"Rok", year},
               {"REF_ID", "f81d4fae7dec11d0a76500a0c91e6bf6"},
               {"ZrodlaStraty", "działalność <2010>"},
               {"NumerKRS", "0000123456"},
               {"Informacje_cel", "na leczenie"},
               {"Zgoda", true},
               {"Informacje", "tel. 22 1234"}};
    // The amounts agree with each other: 200000 - 80000.25 = 119999.75, less 5000 and 9000.10
    // gives 105999.65. With 100 added and rounded, the base is 106100, its 19% is 20159, and less
    // 3100.50 leaves 17058.50.
    for (const auto &[column, amount] :
         std::initializer_list<std::pair<const char *, Currency>>{{"D_przychod", 200000},
                                                                  {"D_koszty", 80000.25_zl},
                                                                  {"D_dochod", 119999.75_zl},
                                                                  {"D_strata", 0},
                                                                  {"S_straty", 5000},
                                                                  {"O_spoleczne", 9000.1_zl},
                                                                  {"O_spoleczne_art26", 0},
                                                                  {"O_dochod", 105999.65_zl},
                                                                  {"P_zwiekszenie", 100},
                                                                  {"P_podstawa", 106100},
                                                                  {"P_podatek", 20159},
                                                                  {"Podatek_zagr", 0},
                                                                  {"KwotaUpr", 0},
                                                                  {"L_zdrowotne", 3100.5_zl},
                                                                  {"L_zdrowotne_art27", 0},
                                                                  {"L_art27g", 0},
                                                                  {"Z_po_odlicz", 17058.5_zl},
                                                                  {"T_opp2007", 170.5_zl}})
        row.set(column, amount);
    row.set("Il_pb", 1);

    Declaration print;
    print.row = row;
    print.taxpayer = sampleTaxpayer();
    print.options.advances.due = 16500.4_zl;
    print.options.advances.paid = 16400;
    // February stays without an entry and March has an advance of zero, so both cases occur;
    // January gets 1001 and December 1012.
    for (int month = 1; month <= 12; ++month)
        if (month != 2)
            print.months[size_t(month - 1)] = Pit36lMonth{.advance = month == 3 ? 0 : 1000 + month};
    return print;
}
