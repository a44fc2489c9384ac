#include "base/errors.h"
#include "core/messages.h"
#include "print/forms/pit/pit28.h"

// PIT-28/A: an owner's lump-sum revenue from own businesses, or from rental.

void pit28AttachmentHead(FormPage &p, const Html &number, const std::vector<Html> &title)
{
    p.headBoxes({{"NIP", number}}, "60%");
    p.page().line(div("NagGlowP", Html(p.form().form)));
    for (const Html &line : title)
        p.page().line(Html("<DIV class=\"NagGlowB\" style=\"text-align:center;\">") + line + "</DIV>");
    const auto word = [](const Html &text, int to, const char *align) {
        return FormCell{.to = to, .look = {.css = "stylP", .align = align}, .content = div("NagGlowB", text)};
    };
    p.headBoxes({{.name = "Rok", .label = "Rok", .to = 70, .css = "WartoscL"}}, "36%", word("W", 30, "right"), "center",
                word("ROKU", 100, "left"));
    p.legal({{{}, "Formularz może być składany tylko jako załącznik do zeznania PIT-28."}}, CellBgLight);
    p.section("A. DANE IDENTYFIKACYJNE PODATNIKA");
    p.boxes({{"surname", "Nazwisko", 43},
             {"firstName", "Pierwsze imię", 73},
             {"born", "Data urodzenia (dzień - miesiąc - rok)"}});
}

namespace {

enum Source { Business, Rental };

/// One attachment is that of the businesses, if there are any.
bool prints(const Declaration &print, Source source)
{
    const bool business = !print.WithData() || GetDzialalnoscData(print.lumpSum, false);
    if (source == Business)
        return business;
    return print.lumpSum.rental && (!business || print.row["Il_pit28A"].asInteger() != 1);
}

Row values(const Declaration &print, Source source)
{
    if (!print.WithData())
        return {};
    const Pit28Activity activity = GetDzialalnoscData(print.lumpSum, source == Rental).value();
    Row values = {{"NIP", taxpayerNumber(print.taxpayer)},
                  {"Rok", print.year()},
                  {"surname", print.taxpayer.surname},
                  {"firstName", print.taxpayer.firstName},
                  {"born", print.taxpayer.born},
                  {"kind", activity.kinds},
                  {"place", activity.place}};
    // What the tax office found stands once, on the first page that is printed.
    const bool first = source == Business || !prints(print, Business);
    for (const QString &column : boxNames(source == Business ? "D_p*6" : "N_p3") + boxNames(first ? "A_p*6" : ""))
        values.set(column, print.row[column].value());
    return values;
}

void revenue(FormPage &p)
{
    p.grid({22, 35, 48, 61, 74, 87, 100});
    p.titles({{"Przychody:", 1, 3}, {"według stawki:", 6}});
    p.titles(rateTitles("<SUP>2)</SUP>"));
    p.units({zlotyAndGrosze()});
    p.height(47).gridRow("1. Z działalności prowadzonej na własne nazwisko", "D_p*6");
    p.height(47).gridRow("2. Z najmu, podnajmu, dzierżawy, poddzierżawy lub innych umów o podobnym charakterze",
                         "- - N_p3 - - -");
    p.height(47).gridRow("3. Określone przez organ podatkowy na podstawie art.17 ustawy <SUP>1)</SUP>", "A_p*6");
    p.footnote("xx-small",
               "<SUP>1)</SUP> Ustawa z dnia 20 listopada 1998 r. o zryczałtowanym podatku dochodowym od niektórych "
               "przychodów osiąganych przez osoby fizyczne (Dz.U. Nr 144, poz.930, z późn. zm.).");
    p.footnote("xx-small",
               "<SUP>2)</SUP> Przychody opodatkowane według stawki określonej na podstawie art. 17 ustawy należy "
               "wpisać w odpowiedniej pozycji wiersza 3.");
}

void writePage(Printout &printout, int document, const Declaration &print, Source source)
{
    static constexpr FormLook look = {
        .file = "_2A", .pages = 1, .styles = WriteFormPageStylesNagGlow, .compact = true, .title = "%1"};
    // The 14th variant serves the years before it as well.
    const FormVariant form = formVariant("PIT-28/A", std::max(print.FormVersion("PIT-28/A").variant, 14));
    FormPage p(printout, document, form, look, 1, values(print, source));
    p.showGrosze(true);
    pit28AttachmentHead(p, taxpayerNumberLabel(print),
                        {"INFORMACJA O PRZYCHODACH PODATNIKA", "Z DZIAŁALNOŚCI PROWADZONEJ NA WŁASNE NAZWISKO",
                         "ORAZ Z NAJMU, PODNAJMU, DZIERŻAWY, PODDZIERŻAWY LUB INNYCH UMÓW O PODOBNYM CHARAKTERZE"});
    p.section("B. DANE DOTYCZĄCE PROWADZONEJ DZIAŁALNOŚCI");
    p.group("B.1 OKREŚLENIE PROWADZONEJ DZIAŁALNOŚCI");
    p.height(80).boxes({{"kind", "Rodzaj prowadzonej działalności"}});
    p.height(80).boxes({{"place", "Miejsce prowadzenia działalności (nie dotyczy najmu)"}});
    p.group("B.2 DANE DOTYCZĄCE PRZYCHODÓW OPODATKOWANYCH WEDŁUG POSZCZEGÓLNYCH STAWEK");
    p.text("Kwoty z poszczególnych pozycji należy przenieść do odpowiednich pozycji części C zeznania PIT-28. W "
           "przypadku składania więcej niż jednego załącznika PIT-28/A należy przenieść sumę kwot ze wszystkich "
           "załączników.");
    revenue(p);
    p.save();
}

} // namespace

void printPit28A(Printout &printout, const Declaration &print)
{
    const bool business = prints(print, Business), rental = prints(print, Rental);
    if (!business && !rental)
        throw Error("Brak firmy na ryczałcie dla tego właściciela.");
    if (print.WithData() && taxpayerNumber(print.taxpayer).isEmpty())
        WarningMsg("Brak NIP oraz PESEL!");
    if (business)
        writePage(printout, rental ? printout.addDocument("Ewidencja-ryczałt") : 1, print, Business);
    if (rental)
        writePage(printout, business ? printout.addDocument("Najem-ryczałt") : 1, print, Rental);
}
