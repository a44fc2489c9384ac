/*
 * Registers the correction note as a printable document, with its margins, font size and default
 * page as lines of HTML. The marks between # signs stand for details of the note, and tables set
 * the seller beside the addressee and the questioned wording beside the right one.
 */
#include "notes/correctionnotes.h"
#include "templates/documents.h"

void registerCorrectionNote()
{
    // The number given first is the key by which the notes window lists layouts, picks one and
    // prints, so this has to run before that window is used. In the page, each table's rows must
    // keep the same two columns: a cell added to the headings needs its partner in the row of
    // values.
    RegisterDocument(
        correctionNote, "Nota korygująca", "_nk", {.leftMargin = 15, .rightMargin = 15, .fontSize = 11},
        {R"(<TABLE width="100%"><TR valign="top">)",
         "  <TD>#AON##NK_Nabywca##AOF#<BR>NIP: #NK_Nip#</TD>",
         R"(  <TD align="right">)" + TMKL::townAndDate("#NK_Data_wystawienia#") + "</TD>",
         "</TR></TABLE>",
         "",
         R"(<H2 align="center">Nota korygująca nr #NK_Numer#</H2>)",
         "",
         R"(<TABLE width="100%" cellpadding="4">)",
         R"(  <TR valign="top"><TD width="50%" #bgJasny#>Sprzedawca</TD><TD #bgJasny#>Adresat</TD></TR>)",
         R"(  <TR valign="top"><TD>#NK_Sprzedawca#<BR>NIP: #NK_SprzedawcaNip#</TD>)",
         "    <TD>#NK_AdresatDane#<BR>NIP: #NK_AdresatNIP#</TD></TR>",
         "</TABLE>",
         "",
         "<P>Dotyczy dokumentu nr #AON##NK_Numer_dok.##AOF# z dnia #NK_Data_dok.#, data sprzedaży "
         "#NK_DataSp#.</P>",
         "",
         R"(<TABLE width="100%" border="1" cellspacing="0" cellpadding="6">)",
         R"(  <TR #bgJasny#><TD width="50%">Treść korygowana</TD><TD>Treść prawidłowa</TD></TR>)",
         R"(  <TR valign="top"><TD>#NK_Bledna#</TD><TD>#NK_Poprawna#</TD></TR>)",
         "</TABLE>",
         "<BR><BR><BR>",
         R"(<TABLE width="100%"><TR valign="top" align="center">)",
         "  <TD width=\"50%\">#NK_Wystawił#<BR>.................................................<BR>Wystawił</TD>",
         "  <TD><BR>.................................................<BR>Potwierdzam treść noty</TD>",
         "</TR></TABLE>"});
}
