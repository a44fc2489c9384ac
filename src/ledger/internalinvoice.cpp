#include "ledger/internalinvoices.h"
#include "templates/documents.h"

void registerInternalInvoice()
{
    RegisterDocument(
        internalInvoice, "Faktura wewnętrzna", "_fw", {.leftMargin = 15, .rightMargin = 15, .fontSize = 11},
        {R"(<TABLE width="100%"><TR valign="top">)",
         "  <TD>#AON##F_Pełna_nazwa##AOF#<BR>NIP: #F_NIP#</TD>",
         R"(  <TD align="right">)" + TMKL::townAndDate("#KSG_Data_wpisu#") + "<BR>#OryginałKopia#</TD>",
         "</TR></TABLE>",
         "",
         R"(<H2 align="center">#KSG_NazwaFWew# nr #KSG_Numer_fakt.wewn.#</H2>)",
         "",
         R"(<TABLE cellpadding="4">)",
         R"(  <TR valign="top"><TD #bgJasny#>Sprzedawca</TD><TD>#KON_Nazwa_i_adres#<BR>NIP: #KON_NIP#</TD></TR>)",
         R"(  <TR valign="top"><TD #bgJasny#>Nabywca</TD><TD>#F_Pełna_nazwa#<BR>NIP: #F_NIP#</TD></TR>)",
         R"(  <TR valign="top"><TD #bgJasny#>Do dokumentu</TD><TD>#KSG_Nr_dowodu# z dnia )"
         "#KSG_Data_wystawienia#</TD></TR>",
         R"(  <TR valign="top"><TD #bgJasny#>Data sprzedaży</TD><TD>#KSG_Data_sprzedaży#</TD></TR>)",
         R"(  <TR valign="top"><TD #bgJasny#>Dotyczy</TD><TD>#KSG_Opis_zdarzenia#</TD></TR>)",
         "</TABLE>",
         "<BR>",
         R"(<TABLE width="100%" border="1" cellspacing="0" cellpadding="4">)",
         R"(  <TR #bgJasny# align="center"><TD>Lp</TD><TD>Stawka VAT %</TD><TD>Wartość netto</TD>)"
         "<TD>Kwota VAT</TD><TD>Wartość brutto</TD></TR>",
         "  #LOOP Księga - stawki vat#",
         R"(  <TR align="right"><TD>#Lp#</TD><TD>#KSGV_Vat%#</TD><TD>#KSGV_Netto#</TD><TD>#KSGV_Vat#</TD>)"
         "<TD>#KSGV_Brutto#</TD></TR>",
         "  #ENDLOOP#",
         R"(  <TR align="right"><TD colspan="2">#AON#Razem#AOF#</TD><TD>#SUM KSGV_Netto#</TD>)"
         "<TD>#SUM KSGV_Vat#</TD><TD>#SUM KSGV_Brutto#</TD></TR>",
         "</TABLE>"});
}
