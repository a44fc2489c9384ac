#include "internal/printouts.h"

#include "templates/documents.h"

/// `textSize` is that of the generated table, which keeps its lines.
static QStringList pageWith(int textSize)
{
    return {R"(<TABLE width="100%"><TR valign="top">)",
            "  <TD>#AON##F_Pełna_nazwa##AOF#<BR>NIP: #F_NIP#</TD>",
            R"(  <TD align="right">)" + TMKL::townAndDate("#DW_Data#") + "</TD>",
            "</TR></TABLE>",
            "",
            R"(<H2 align="center">Dowód wewnętrzny nr #DW_Nr_dowodu#</H2>)",
            "",
            "<P>#DW_Opis#</P>",
            QString(R"(<PRE style="font-size:%1pt">#DW_Treść#</PRE><BR>)").arg(textSize),
            "",
            R"(<TABLE width="100%" border="1" cellspacing="0" cellpadding="4">)",
            R"(  <TR #bgJasny# align="center"><TD>Lp</TD><TD>Opis</TD><TD>Kolumna księgi</TD><TD>Kwota</TD></TR>)",
            "  #LOOP DW - pozycje#",
            R"(  <TR><TD align="right">#Lp#</TD><TD>#DWP_Opis#</TD><TD>#DWP_Kolumna#</TD>)",
            R"(    <TD align="right">#DWP_Kwota#</TD></TR>)",
            "  #ENDLOOP#",
            "</TABLE>",
            "<P>Lp w księdze: #DW_Lp_w_księdze#</P>",
            "<BR><BR>",
            R"(<TABLE width="100%"><TR align="center">)",
            R"(  <TD width="50%">.................................................<BR>Sporządził</TD>)",
            "  <TD>.................................................<BR>Zatwierdził</TD>",
            "</TR></TABLE>"};
}

void registerInternalPrintouts()
{
    RegisterDocument(internalDocumentPrintout, "Dowód wewnętrzny", "_dw",
                     {.leftMargin = 15, .rightMargin = 15, .fontSize = 11}, pageWith(9));
    RegisterDocument(exchangeDifferencesPrintout, "Dowód wewnętrzny - różnice kursowe", "_dr",
                     {.leftMargin = 10, .rightMargin = 10, .landscape = true, .fontSize = 11}, pageWith(8));
}
