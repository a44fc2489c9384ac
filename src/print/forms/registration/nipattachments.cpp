/*
 * Lays out the two pages each of NIP-B and NIP-C: the taxpayer's identity, a numbered list of
 * accounts or places, then signatures and the office's part. The page functions say which items
 * stand on which page, and list() turns an item's number into the name of its value, counting what
 * the main form and earlier attachments already show. Positions are worked out from the item's
 * number, so the second page carries on from the first without being told where that stopped.
 */
#include "print/forms/registration/forms.h"

#include "print/forms/registration/registrant.h"

// The lists of bank accounts (NIP-B) and places of business (NIP-C) that the main form has no room for. Each attachment
// goes on where the one before it ended.

namespace {

// Takes positions 1 and 2, so the lists start at 3. The two forms end the sentence below
// differently, hence the separate full stop.
void head(RegistrationPage &p, const Html &title, const Html &stop)
{
    p.head({{"subject.NIP", "Identyfikator podatkowy NIP <SUP>1)</SUP>"}});
    p.title(title);
    p.page().line(
        Html("<DIV style=\"font-size:x-small;\">Formularz może być składany tylko jako załącznik do formularzy "
             "NIP-2 i NIP-7")
        + stop + "</DIV>");
    p.section("A. DANE IDENTYFIKACYJNE PODMIOTU");
    p.texts("* - dotyczy podmiotu niebędącego osobą fizyczną", "** - dotyczy podmiotu będącego osobą fizyczną");
    p.boxes(2, {{"subject.identity", "Nazwa pełna, REGON * / Nazwisko, pierwsze imię, data urodzenia **"}});
}

void footnote(RegistrationPage &p, const Html &comma)
{
    p.footnote("7pt",
               Html("<SUP>1)</SUP> W przypadku składania załącznika ") + p.form().form
                   + " wraz ze zgłoszeniem aktualizacyjnym" + comma + " należy podać identyfikator podatkowy NIP.");
}

/// Accounts or places from one number on the attachment to another, each under its name among the values.
void list(RegistrationPage &p, const QByteArray &what, int room, int from, int to,
          const std::function<void(int number, const QByteArray &name)> &write)
{
    // Documents count from 1. With 2 accounts on the main form and room for 10 on an attachment,
    // the first document has 2 before it and starts with account3; the second has 12 and starts
    // with account13.
    const int before = p.values()[what + "sShown"].asInteger() + room * (p.document() - 1);
    for (int number = from; number <= to; ++number) {
        p.item(number);
        write(number, what + QByteArray::number(before + number));
    }
    p.item(0);
}

void accounts(RegistrationPage &p, int from, int to)
{
    list(p, "account", accountsOnNipB, from, to, [&p](int number, const QByteArray &account) {
        // Five positions for each account: the first has 3 to 7 and the tenth 48 to 52, so the
        // signatures of NIP-B begin at 53.
        p.account(3 + 5 * (number - 1), account, {account + ".closed", "Likwidacja rachunku"},
                  "Pełna nazwa banku (oddziału) / SKOK");
    });
}

void places(RegistrationPage &p, int from, int to, const Html &unusual)
{
    list(p, "place", placesOnNipC, from, to, [&](int number, const QByteArray &place) {
        // Twelve positions for each place: the eighth has 87 to 98, so the signatures of NIP-C
        // begin at 99.
        p.place(3 + 12 * (number - 1), place, "Powód zgłoszenia adresu (zaznaczyć właściwy kwadrat):", unusual, ".");
        if (number == to)
            return;
        // The thin row separates two places and belongs to neither, so the item is cleared before
        // it and list() sets the next one. After the last place there is no such row, and list()
        // does the clearing.
        p.item(0);
        p.row({{.look = {.css = "stylLTR", .height = "3", .bg = CellBgWhite}, .content = "<DIV></DIV>"}});
    });
}

void signatures(RegistrationPage &p, int first)
{
    p.section("C. PODPIS KAŻDEJ OSOBY WSKAZANEJ W CZĘŚCI E ZGŁOSZENIA NIP-2 / NIP-7");
    p.height(50).boxes(first,
                       {{"today", "Data wypełnienia formularza (dzień - miesiąc - rok)", 30},
                        {{}, "Podpis i pieczątka składającego / osoby reprezentującej składającego", 76},
                        {{}, "Podpis i pieczątka osoby reprezentującej składającego"}});
    p.officeSection("D. ADNOTACJE URZĘDU SKARBOWEGO", first + 3, 120, {"Uwagi urzędu skarbowego"});
}

} // namespace

void WriteNIPB_5Page1(RegistrationPage &p)
{
    head(p, "INFORMACJA O RACHUNKACH", ".");
    p.section("B. WYKAZ RACHUNKÓW");
    p.text("Kraj siedziby banku (oddziału) należy podać, gdy rachunek jest prowadzony za granicą. W przypadku braku "
           "miejsca "
           "należy wypełnić kolejny formularz NIP-B.");
    accounts(p, 1, 5);
    footnote(p, {});
}

void WriteNIPB_5Page2(RegistrationPage &p)
{
    accounts(p, 6, 10);
    signatures(p, 53);
}

void WriteNIPC_5Page1(RegistrationPage &p)
{
    head(p, "INFORMACJA O MIEJSCACH PROWADZENIA DZIAŁALNOŚCI", {});
    p.section("B. MIEJSCA PROWADZENIA DZIAŁALNOŚCI");
    p.text(
        "Adres nietypowy (np. sklep w przejściu podziemnym, działalność na terenie całego kraju) należy podać możliwie "
        "dokładnie. W przypadku braku miejsca należy wypełnić kolejny formularz NIP-C.");
    places(p, 1, 4, "Określenie opisowe nietypowego adresu");
    footnote(p, ",");
}

void WriteNIPC_5Page2(RegistrationPage &p)
{
    places(p, 5, 8, "Określenie nietypowego adresu");
    signatures(p, 99);
}

/// The partners of a firm are told by hand.
void writeNIPD_3Page(RegistrationPage &)
{
}
