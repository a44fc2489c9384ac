#include "contractors/printout.h"

#include "templates/documents.h"

/// Its standard layout has every field that the card shows.
void registerContractorCard()
{
    QStringList lines{R"(<H2 align="center">#TytułDokumentu#</H2>)",
                      R"(<TABLE width="100%" border="1" cellspacing="0" cellpadding="4">)"};
    for (const char *label : {"Skrót nazwy",  "Nazwa i adres", "Dane do korespondencji",
                              "NIP",          "Województwo",   "Grupa",
                              "Osoba",        "Telefon",       "Telefon 2",
                              "Telefon 3",    "Faks",          "E-mail",
                              "WWW",          "Bank",          "Rachunek bankowy",
                              "SWIFT",        "Waluta",        "Forma",
                              "Termin (dni)", "Limit kredytu", "Rabat (%)",
                              "Kontrakt",     "Uwagi"}) {
        const QString field = label == QString("Bank") ? "BankNazwa" : label;
        lines << QString(R"(  <TR valign="top"><TD width="30%" #bgJasny#>%1</TD><TD>#KON_%2#</TD></TR>)")
                     .arg(label, QString(field).replace(u' ', u'_'));
    }
    RegisterDocument(contractorCard, "Pełne dane kontrahenta", "_ko", {.leftMargin = 15, .rightMargin = 15},
                     lines << "</TABLE>");
}
