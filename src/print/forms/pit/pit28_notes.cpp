#include "base/errors.h"
#include "print/forms/pit/pit28.h"

// The footnotes of PIT-28. They are numbered through all its pages, in this order; each variant has its own.

namespace {

struct Note {
    const char *name;
    Html text;
    int page; ///< on which it stands
};

/// How the tax office's findings are taken into account when they fall under several rates.
Html severalRates(const Html &what)
{
    return Html("W przypadku uzyskania przychodów określonych na podstawie art.17 ustawy, opodatkowanych różnymi "
                "stawkami, ")
        + what;
}

/// Insurance paid in another country.
Html paidAbroad(const Html &insurance, const Html &otherRelief)
{
    return Html("Dotyczy składek na ") + insurance
        + ", zapłaconych w roku podatkowym zgodnie z przepisami obowiązującymi w innym niż Rzeczpospolita Polska "
          "państwie członkowskim Unii Europejskiej lub w innym państwie należącym do Europejskiego Obszaru "
          "Gospodarczego lub w Konfederacji Szwajcarskiej, o ile składki te nie zostały odliczone w tym państwie albo "
          "na podstawie "
        + otherRelief + " ustawy o podatku dochodowym.";
}

std::vector<Note> notesOf(const FormPage &p)
{
    const int edition = p.edition();
    std::vector<Note> notes;
    const auto add = [&](int first, int last, int page, const char *name, const Html &text) {
        if (edition >= first && edition <= last)
            notes.push_back({name, text, page});
    };
    constexpr int newest = 99;
    const int tax = edition == 14 ? 4 : 3; ///< the page for the notes of the tax's deductions

    add(12, 12, 1, "correction",
        "Ilekroć jest mowa o urzędzie skarbowym, oznacza to urząd skarbowy, przy pomocy którego właściwy dla podatnika "
        "naczelnik urzędu skarbowego wykonuje swoje zadania.");
    add(13, newest, 1, "correction",
        Html("Zgodnie z art.81 ustawy z dnia 29 sierpnia 1997 r. - Ordynacja podatkowa (")
            + p.pick({{13, "Dz.U. z 2005 r. Nr 8, poz.60"}, {17, "Dz.U. z 2012 r. poz.749"}})
            + ", z późn. zm.), podatnik może skorygować złożoną deklarację poprzez złożenie deklaracji korygującej "
              "wraz z dołączonym pisemnym uzasadnieniem przyczyn korekty.");
    add(12, newest, 1, "rates",
        "Przychody opodatkowane według stawki określonej na podstawie art. 17 ustawy należy wpisać w odpowiedniej "
        "pozycji wiersza 5.");
    add(12, newest, edition <= 13 ? 3 : 1, "article11",
        Html("Wydatki określone w art.11 ustawy podlegają odliczeniu od przychodu, jeżeli nie zostały odliczone od "
             "dochodu na podstawie ustawy z dnia 26 lipca 1991 r. o podatku dochodowym od osób fizycznych (")
            + p.pick({{12, "Dz.U. z 2000 r. Nr 14, poz.176"},
                      {15, "Dz.U. z 2010 r. Nr 51, poz.307"},
                      {17, "Dz.U. z 2012 r. poz.361"}})
            + ", z późn. zm.), zwanej dalej \"ustawą o podatku dochodowym\".");
    add(12, 13, 3, "social",
        "Składki zapłacone w roku podatkowym bezpośrednio na własne ubezpieczenia podatnika oraz osób z nim "
        "współpracujących, o ile nie zostały zaliczone do kosztów uzyskania przychodów.");
    add(14, newest, 3, "social", paidAbroad("obowiązkowe ubezpieczenia społeczne podatnika", "art.27b ust.1 pkt 2"));
    add(12, newest, 3, "deductions",
        severalRates("kwotę wydatków podlegającą odliczeniu oblicza się w następujący sposób: kwotę z poz.{O_ogolem} "
                     "należy pomnożyć przez udziały z poz. od {UA_p1} do {UA_p6}, a uzyskane kwoty zsumować. Kwota "
                     "odliczenia przypadająca na daną stawkę nie może przekroczyć kwoty przychodu z odpowiedniej "
                     "pozycji od {A_p1} do {A_p6}."));
    add(12, newest, 3, "base",
        severalRates("kwotę przychodów po odliczeniach oblicza się w następujący sposób: kwoty z poz. od {A_p1} do "
                     "{A_p6} należy pomniejszyć o przypadające na nie odliczenia, zaokrąglić do pełnych złotych i "
                     "zsumować."));
    add(14, 14, 3, "foreign",
        "Podatnicy, którzy wykazali przychody w poz.{Przychody_zagr}, nie stosują tego sposobu: ryczałt od przychodów "
        "z działalności wykazują w poz.{RR_p3} i {RR_p6}, a ryczałt od przychodów osiągniętych za granicą w "
        "poz.{Ryczalt_zagr}.");
    add(12, newest, 3, "tax",
        severalRates("ryczałt oblicza się w następujący sposób: kwoty z poz. od {A_p1} do {A_p6} należy pomniejszyć o "
                     "przypadające na nie odliczenia, zaokrąglić do pełnych złotych, od każdej z nich obliczyć ryczałt "
                     "według właściwej stawki, a uzyskane kwoty zsumować."));
    add(12, 12, 4, "additions",
        "Należy wpisać kwoty uprzednio odliczone od ryczałtu, do których odliczenia podatnik utracił prawo.");
    add(12, newest, edition <= 13 ? 4 : tax, "relief",
        "Dokonanie odliczeń od ryczałtu jest możliwe, jeśli z tych samych tytułów podatnik nie dokonywał odliczeń od "
        "podatku na podstawie przepisów ustawy o podatku dochodowym.");
    add(13, 13, 4, "health", "Składka opłacona w roku podatkowym, o ile nie została odliczona od podatku dochodowego.");
    add(14, newest, tax, "health", paidAbroad("obowiązkowe ubezpieczenie zdrowotne podatnika", "art.26 ust.1 pkt 2a"));
    add(12, 12, 4, "donation",
        "Kwota zmniejszenia nie może przekroczyć 1% kwoty z poz.{T_ryczalt}, po zaokrągleniu do pełnych dziesiątek "
        "groszy w dół.");
    add(12, newest, 4, "exemptYear",
        "Należy podać rok podatkowy, w którym podatnik korzystał ze zwolnienia, o którym mowa w art.21 ust.6-13 "
        "ustawy.");
    add(12, newest, 4, "exempt",
        "Podatnik, który zaznaczył kwadrat nr 1 w poz.{exempt}, nie wypełnia części K i L. Podatnik, który zaznaczył "
        "kwadrat nr 2 w poz.{exempt}, w częściach K i L nie uwzględnia ryczałtu od przychodów z działalności "
        "gospodarczej, dla której wybrał zwolnienie, o którym mowa w art.21 ust.6-13 ustawy.");
    add(12, 12, 4, "quarters", "Podatnik, który opłaca ryczałt kwartalnie, wypełnia poz.{I_3}, {I_6} i {I_9}.");
    add(12, 12, 4, "forms", "Należy podać liczbę formularzy dołączonych do zeznania.");
    return notes;
}

} // namespace

Html pit28Note(const FormPage &p, const char *name)
{
    int number = 0;
    for (const Note &note : notesOf(p)) {
        ++number;
        if (qstrcmp(note.name, name) == 0)
            return Html("<SUP>") + number + ")</SUP>";
    }
    return {};
}

void pit28Notes(FormPage &p, int page)
{
    int number = 0;
    for (const Note &note : notesOf(p)) {
        ++number;
        if (note.page == page)
            p.footnote("6pt", Html("<SUP>") + number + ")</SUP> " + note.text);
    }
    if (page != 4)
        return;
    const Html warning = Html("W przypadku niewpłacenia w obowiązujących terminach kwot z poz.{toPay} i od {I_1} do "
                              "{I_11} lub wpłacenia ich w niepełnej wysokości, niniejsze zeznanie stanowi podstawę do "
                              "wystawienia tytułu wykonawczego, zgodnie z przepisami ustawy z dnia 17 czerwca 1966 r. "
                              "o postępowaniu egzekucyjnym w administracji ")
        + p.pick({{12, "(Dz.U. z 2005 r. Nr 229, poz.1954, z późn. zm.)"},
                  {17, "(Dz.U. z 2012 r. poz.1015, z późn. zm.)"},
                  {18, "(Dz.U. z 2014 r. poz.1619)"}})
        + ".";
    p.footnoteHeading("xx-small", p.pick({{12, "*) Pouczenie"}, {17, "Pouczenia"}}));
    p.footnote("6pt", warning);
    if (p.edition() >= 17)
        p.footnote("6pt",
                   "Za podanie nieprawdy lub zatajenie prawdy i przez to narażenie podatku na uszczuplenie grozi "
                   "odpowiedzialność przewidziana w Kodeksie karnym skarbowym.");
    p.footnoteHeading("xx-small", "Objaśnienia");
    p.footnote("6pt",
               "1. Załącznik PIT-28/A wypełnia podatnik uzyskujący przychody z działalności prowadzonej na własne "
               "nazwisko oraz z najmu, podnajmu, dzierżawy, poddzierżawy lub innych umów o podobnym charakterze.");
    p.footnote("6pt",
               "2. Załącznik PIT-28/B wypełnia podatnik uzyskujący przychody z działalności prowadzonej w formie "
               "spółki (spółek) osób fizycznych.");
    p.footnote("6pt",
               "3. Podatnik uzyskujący zarówno przychody z działalności prowadzonej na własne nazwisko lub z najmu, "
               "podnajmu, dzierżawy, poddzierżawy lub innych umów o podobnym charakterze, jak i przychody z "
               "działalności prowadzonej w formie spółki (spółek) osób fizycznych, wypełnia załączniki PIT-28/A i "
               "PIT-28/B.");
}
