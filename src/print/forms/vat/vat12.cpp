#include "core/messages.h"
#include "print/forms/vat/vat7.h"

// VAT-12, the short declaration of taxi drivers.

namespace {

QString write(Printout &printout, int document, const Declaration &print, int variant)
{
    for (const QString &missing : missingTaxpayerData(print))
        WarningMsg(missing);
    Row values = vatValues(print);
    values.set("REF_ID", QVariant());
    static constexpr FormLook look = {.file = "_v7", .pages = 1, .styles = WriteVat7PageStyles, .boxHeight = 19};
    FormPage p(printout, document, formVariant("VAT-12", variant), look, 1, values);
    const bool first = variant == 1;

    vatHead(p,
            {.nip = first ? Html("Numer Identyfikacji Podatkowej podatnika")
                          : Html("Identyfikator podatkowy NIP podatnika"),
             .document = first ? Html("Numer dokumentu") : Html("Nr dokumentu"),
             .title = "<DIV style=\"margin-left:3%;font-size:141%;font-weight:bold;\">VAT-12</DIV>"
                      "<DIV style=\"font-size:121%;font-weight:bold;text-align:center;\">SKRÓCONA DEKLARACJA DLA "
                      "PODATKU OD TOWARÓW I USŁUG W ZAKRESIE<BR>"
                      "USŁUG TAKSÓWEK OSOBOWYCH OPODATKOWANYCH W FORMIE RYCZAŁTU</DIV>"});
    p.legal(
        {{"Podstawa prawna:",
          Html("Art.114 ust.3 ustawy z dnia 11 marca 2004 r. o podatku od towarów i usług (Dz.U. ")
              + (first ? Html("Nr 54, poz.535") : Html("z 2011 r. Nr 177, poz.1054"))
              + ", z późn. zm.), zwanej dalej \"ustawą\"."},
         {"Składający:",
          "Podatnicy świadczący usługi taksówek osobowych, którzy wybrali opodatkowanie w formie ryczałtu."},
         {"Termin składania:", "Do 25 dnia miesiąca następującego po każdym kolejnym miesiącu."},
         {"Miejsce składania:",
          "Urząd skarbowy właściwy ze względu na miejsce wykonywania czynności podlegających opodatkowaniu podatkiem "
          "od<BR>"
          "towarów i usług. Jeżeli czynności te wykonywane są na terenie dwóch lub więcej urzędów skarbowych, to osoby "
          "fizyczne<BR>"
          "składają ją w urzędzie skarbowym właściwym ze względu na miejsce zamieszkania, a osoby prawne i "
          "jednostki<BR>"
          "organizacyjne niemające osobowości prawnej w urzędzie skarbowym właściwym ze względu na adres siedziby."}});
    VatTaxpayerTexts texts;
    if (first) {
        texts.identity.identity = "B.1 DANE IDENTIFIKACYJNE";
    } else {
        texts.identity.section = "B. DANE IDENTYFIKACYJNE PODATNIKA";
        texts.identity.name = "Nazwa pełna, REGON * / Nazwisko, pierwsze imię, data urodzenia **";
    }
    vatTaxpayer(p, print, texts);

    p.section("C. ŚWIADCZENIE USŁUG TAKSÓWEK OSOBOWYCH");
    p.columns({"Podstawa opodatkowania<BR>w zł", "Podatek należny<BR>w zł"},
              "Wszystkie kwoty wykazuje się w pełnych złotych.");
    p.tax("Wartość świadczonych usług i kwota zryczałtowanego podatku", "S_3", "Vs_3");

    p.section("D. OBLICZENIE WYSOKOŚCI ZOBOWIĄZANIA PODATKOWEGO (w zł)");
    p.amount("<B>Kwota wydatkowana na zakup kas rejestrujących, do odliczenia w danym okresie rozliczeniowym</B>",
             "&nbsp;<BR>Wykazana kwota nie może być wyższa od kwoty z poz.{Vs_3}.", "V_kf_do_odlicz");
    p.heavy().amount("<B>Kwota podatku podlegająca wpłacie do urzędu skarbowego ***)</B>",
                     "&nbsp;<BR>Od kwoty z poz.{Vs_3} należy odjąć kwotę z poz.{V_kf_do_odlicz}.", "V_do_zaplaty");

    vatStatement(p, 'E');
    vatOfficeNotes(p, 'F', first ? 57 : 80);

    p.footnote("xx-small",
               Html("<SUP>1)</SUP>&nbsp;Zgodnie z art.81 ustawy ")
                   + (first ? Html("Ordynacja podatkowa,") : Html("z dnia 29 sierpnia 1997 r. - Ordynacja podatkowa"))
                   + " podatnik może skorygować złożoną deklarację poprzez złożenie deklaracji korygującej wraz z "
                     "dołączonym pisemnym uzasadnieniem przyczyn korekty.");
    p.footnoteHeading("x-small", "***) Pouczenie:");
    p.footnote("xx-small",
               Html("W wypadku niewpłacenia w obowiązującym terminie kwoty z poz.{V_do_zaplaty} lub wpłacenia jej w "
                    "niepełnej wysokości, niniejsza "
                    "deklaracja stanowi podstawę do wystawienia tytułu wykonawczego")
                   + (first ? Html(",") : Html())
                   + " zgodnie z przepisami ustawy z dnia 17 czerwca 1966 r. o postępowaniu egzekucyjnym w "
                     "administracji (Dz.U. "
                   + (first ? Html("z 2005 r. Nr 229, poz.1954") : Html("z 2012 r. poz.1015")) + ", z późn. zm.).");
    return p.save();
}

} // namespace

QString WriteVAT12_1Page(Printout &printout, int document, const Declaration &print)
{
    return write(printout, document, print, 1);
}

QString WriteVAT12_2Page(Printout &printout, int document, const Declaration &print)
{
    return write(printout, document, print, 2);
}
