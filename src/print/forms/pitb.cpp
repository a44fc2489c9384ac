/*
 * Prints PIT/B, the attachment on business income, on two pages with room for two businesses and
 * three partnerships. pitbValues names each firm's boxes by a prefix, b1 and b2 or c1 to c3, and
 * the layout functions build the same names again, so both sides must change together. begin opens
 * either page with these values. The first partnership is split: page 1 ends with its description
 * and page 2 starts with its figures, then come the other two and the totals.
 */
#include "print/forms/pitb.h"

#include "core/messages.h"
#include "print/forms/pit36l.h"

namespace {

// Keeps a zero as an amount, so a firm without costs shows 0 and not an empty box.
QVariant amount(Currency value)
{
    return QVariant::fromValue(value);
}

// Both kinds of firm get the same set of names, so "b1" and "revenue" make b1revenue. For a
// business this also sets boxes that head does not print, such as b1ownRevenue and b1share, which
// does no harm.
void setFirm(Row &values, const QString &prefix, const PitbFirm &firm, const PitbFigures &f)
{
    const std::pair<const char *, QVariant> boxes[] = {{"name", firm.name},
                                                       {"nip", firm.nip},
                                                       {"regon", firm.regon},
                                                       {"kind", firm.kind},
                                                       {"place", firm.place},
                                                       {"share", f.share},
                                                       {"revenue", amount(f.revenue)},
                                                       {"costs", amount(f.costs)},
                                                       {"income", amount(f.income)},
                                                       {"ownRevenue", amount(f.ownRevenue)},
                                                       {"ownCosts", amount(f.ownCosts)},
                                                       {"ownIncome", amount(f.ownIncome)}};
    for (const auto &[box, value] : boxes)
        values.set(prefix + box, value);
}

Row pitbValues(const Declaration &print)
{
    if (!print.WithData())
        return {};
    Row values;
    values.set({{"NIP", print.taxpayer.nip},
                {"Rok", print.year()},
                {"Il_pb", print.row["Il_pb"].asInteger()},
                {"surname", print.taxpayer.surname},
                {"firstName", print.taxpayer.firstName},
                {"born", print.taxpayer.born}});
    Currency revenue, costs;
    // Puts the firms of one kind into their boxes and adds their amounts to the totals. The letter
    // and the room must agree with the layout: two of b in head, three of c on both pages. Firms
    // past the room are skipped, so the totals cover the firms shown.
    const auto list = [&](const std::vector<PitbFirm> &firms, char letter, size_t room,
                          PitbFigures (*figures)(const PitbFirm &)) {
        for (size_t i = 0; i < std::min(room, firms.size()); ++i) {
            // The two kinds differ only in the function that works out their figures, which is why
            // it is passed in.
            const PitbFigures f = figures(firms[i]);
            // The firms are counted from 0 and the boxes from 1: the first partnership gets the
            // prefix c1.
            setFirm(values, QChar(letter) + QString::number(i + 1), firms[i], f);
            // Adds the taxpayer's own part and not the whole revenue of a partnership. The text of
            // section D adds {b1revenue} for a business, so pitbBusiness has to give the same
            // amount as revenue and as ownRevenue.
            revenue = (revenue + f.ownRevenue).rounded();
            costs = (costs + f.ownCosts).rounded();
        }
    };
    list(print.businesses, 'b', 2, pitbBusiness);
    list(print.partnerships, 'c', 3, pitbPartnership);
    values.set({{"revenue", amount(revenue)}, {"costs", amount(costs)}});
    // Fills one of the two boxes, and neither when revenue and costs are equal. Revenue of 8 000
    // and costs of 9 500 put 1 500 into loss. It stands there without a sign, as the box itself
    // says what it is, whereas a firm's single box for income or loss shows a minus.
    if (revenue != costs)
        values.set(revenue > costs ? "income" : "loss", amount((revenue - costs).abs()));
    return values;
}

/// A heading below a group's.
void smallHeading(FormPage &p, const Html &text, const Html &remark = {})
{
    Html heading = Html("<DIV class=\"NaglowekG\" style=\"font-size:90%;\">") + text + "</DIV>";
    if (!remark.isEmpty())
        heading += Html("<DIV class=\"Naglowek\" style=\"margin-left:6%;\">") + remark + "</DIV>";
    p.row({p.shaded(100, "stylLTR", heading)});
}

// Used for businesses and partnerships alike. The remark on the minus sign is needed because the
// boxes below have one place for income and loss together.
void figuresHeading(FormPage &p, const Html &number)
{
    smallHeading(p, number + " DANE DOTYCZĄCE PRZYCHODÓW, KOSZTÓW, DOCHODÓW / STRAT (w zł i gr)",
                 "Jeżeli wystąpiła strata, należy poprzedzić kwotę straty znakiem \"-\" (minus).");
}

FormBox amountBox(const QByteArray &box, const Html &label, int to = 0)
{
    return {.name = box, .label = label, .to = to, .css = "WartoscL"};
}

/// Both ways in which the numbers of a firm are called.
struct Labels {
    Html nip, regon;
};

// Returns up to 2010 carry the older names. A blank form has no year to go by and takes the newer
// ones; print.year() is asked only after WithData().
Labels labels(const Declaration &print)
{
    if (print.WithData() && print.year() <= 2010)
        return {"Numer Identyfikacji Podatkowej", "Identyfikator REGON"};
    return {"Identyfikator podatkowy NIP", "REGON"};
}

// Everything on page 1 down to the title of section C. The first partnership is left to the
// caller, so that one function can describe all three.
void head(FormPage &p, const Declaration &print)
{
    Page &page = p.page();
    p.headBoxes({{"NIP", "Identyfikator podatkowy NIP podatnika"}}, "60%");
    page.line("<DIV class=\"NaglowekPIT5\" style=\"margin-left:7px;\">PIT/B</DIV>");
    page.line("<DIV class=\"NaglowekPIT5\" style=\"text-align:center;\">INFORMACJA O WYSOKOŚCI DOCHODU (STRATY)<BR>Z "
              "POZAROLNICZEJ DZIAŁALNOŚCI GOSPODARCZEJ</DIV>");
    pitYear(p, "55%");
    // Pushes the count of attachments into the right-hand 30% of the page. The DIV stays open
    // around the strip, so the line that closes it must stay after headBoxes.
    page.line("<DIV style=\"margin-left:70%;\">");
    p.headBoxes({{"Il_pb", "Łączna liczba składanych załączników PIT/B"}}, "100%");
    page.line("</DIV>");

    p.fullRow({p.shaded(100, "stylLTR",
                        div("Naglowek",
                            "Załącznik do zeznań: PIT-36 i PIT-36L.<BR>Małżonkowie, bez względu na sposób rozliczenia "
                            "rocznego (indywidualnie czy wspólnie z małżonkiem), "
                            "składają odrębny załącznik PIT/B."))});
    p.section("A. DANE IDENTYFIKACYJNE");
    p.boxes({{"surname", "Nazwisko", 43},
             {"firstName", "Pierwsze imię", 71},
             {"born", "Data urodzenia (dzień - miesiąc - rok)"}});

    p.section("B. DOCHODY / STRATY Z POZAROLNICZEJ DZIAŁALNOŚCI GOSPODARCZEJ, ZWANEJ DALEJ \"DZIAŁALNOŚCIĄ "
              "GOSPODARCZĄ\"<SUP>1)</SUP>");
    for (const QByteArray n : {"1", "2"}) {
        // Gives the names that setFirm has made, such as b1kind for the first business, while part
        // gives the printed number, "B.1.".
        const auto box = [&n](const char *part) { return "b" + n + part; };
        const Html part = Html("B.") + QString(n) + ".";
        p.group(part + " DANE DOTYCZĄCE DZIAŁALNOŚCI GOSPODARCZEJ");
        smallHeading(p, part + "1. OKREŚLENIE DZIAŁALNOŚCI GOSPODARCZEJ");
        p.boxes({{box("kind"), "Rodzaj działalności", 60}, {box("regon"), labels(print).regon}});
        p.boxes({{box("place"), "Miejsce prowadzenia działalności"}});
        figuresHeading(p, part + "2.");
        p.boxes({amountBox(box("revenue"), "Przychód", 35), amountBox(box("costs"), "Koszty uzyskania przychodu", 68),
                 amountBox(box("income"), "Dochód / strata")});
    }
    p.section(
        "C. PRZYCHODY, KOSZTY I DOCHODY / STRATY W SPÓŁCE NIEBĘDĄCEJ OSOBĄ PRAWNĄ, W KTÓREJ PODATNIK JEST WSPÓLNIKIEM");
}

// Describes the firm but leaves its figures to partnershipFigures, because for the first
// partnership a page break falls between the two. n is used both in the box names and in the
// printed number.
void partnership(FormPage &p, const Declaration &print, const QByteArray &n)
{
    const auto box = [&n](const char *part) { return "c" + n + part; };
    const Html part = Html("C.") + QString(n) + ".";
    p.group(part + " DANE DOTYCZĄCE DOCHODÓW / STRAT PODATNIKA Z UDZIAŁU W SPÓŁCE (ZE WSPÓŁWŁASNOŚCI MAŁŻONKÓW)");
    smallHeading(p, part + "1. DANE DOTYCZĄCE SPÓŁKI");
    // The value is built here so that the percent sign can follow it in normal weight. The name
    // from box() is a temporary; it lives to the end of this statement, long enough for the
    // pointer that constData() gives.
    const Html share = p.value(box("share").constData()) + "<SPAN style=\"font-weight:normal;\"> %</SPAN>";
    p.height(40).boxes({{box("name"), "Nazwa spółki", 68},
                        {.name = box("share"), .label = "Udział", .content = share, .css = "WartoscL"}});
    p.boxes({{box("nip"), labels(print).nip, 60}, {box("regon"), labels(print).regon}});
    p.boxes({{box("place"), "Miejsce prowadzenia działalności"}});
}

void partnershipFigures(FormPage &p, const QByteArray &n)
{
    figuresHeading(p, Html("C.") + QString(n) + ".2.");
    // Six columns for three pairs, the firm's amount and the taxpayer's part of it. The first row
    // of titles has three cells of two columns each, the second has six.
    p.grid({19, 35, 51, 68, 84, 100});
    p.titles({{"Przychód", 2}, {"Koszty uzyskania przychodu", 2}, {"Dochód/strata", 2}});
    p.titles({"spółki", "przypadający na<BR>podatnika", "spółki", "przypadające na<BR>podatnika", "spółki",
              "przypadający na<BR>podatnika"});
    const QString firm = 'c' + QString(n);
    // arg puts the prefix in place of every %1, so the first partnership gets c1revenue,
    // c1ownRevenue and so on. The names must follow the order of the titles. There is no row
    // label, so the six boxes take all six columns.
    p.gridRow({}, QString("%1revenue %1ownRevenue %1costs %1ownCosts %1income %1ownIncome").arg(firm));
}

// Section D and the notes. The printed rules repeat what pitbValues does: own parts added up, then
// the smaller total taken from the larger.
void totals(FormPage &p)
{
    // Sets a rule in brackets below the label of its box.
    const auto rule = [](const Html &text) { return Html("<DIV style=\"margin-left:10px;\">(") + text + ")</DIV>"; };
    // Numbers in braces belong to this form; those of PIT-36 and PIT-36L are boxes of other forms
    // and have to be typed in for each variant. The range {revenue} to {loss} relies on the four
    // boxes standing in this order.
    p.section(
        "D. ŁĄCZNY PRZYCHÓD, KOSZTY, DOCHÓD LUB STRATA PODATNIKA Z DZIAŁALNOŚCI GOSPODARCZEJ (w zł i gr)<SUP>2)</SUP>",
        Html("<BR>Kwoty wynikające z poz. od {revenue} do {loss} należy wpisać odpowiednio do ")
            + p.pick({{11, "poz.51-54 lub 94-97 zeznania PIT-36 albo do poz.23-26 zeznania PIT-36L"},
                      {12, "poz.53-56 lub 100-103 zeznania PIT-36 albo do poz.13-16 zeznania PIT-36L"}})
            + ", a jeżeli podatnik wypełnia informację PIT/Z - do części B.1. albo C.1. tej informacji.");
    p.height(40).boxes(
        {amountBox(
             "revenue",
             Html("Przychody")
                 + rule("suma kwot z poz.{b1revenue}, {b2revenue}, {c1ownRevenue}, {c2ownRevenue} i {c3ownRevenue}"),
             27),
         amountBox("costs",
                   Html("Koszty uzyskania przychodów")
                       + rule("suma kwot z poz.{b1costs}, {b2costs}, {c1ownCosts}, {c2ownCosts} i {c3ownCosts}"),
                   51),
         amountBox("income",
                   Html("Dochód")
                       + rule("jeżeli kwota z poz.{revenue} jest większa od kwoty z poz.{costs}, od kwoty z "
                              "poz.{revenue} należy odjąć kwotę z poz.{costs}"),
                   75),
         amountBox("loss",
                   Html("Strata")
                       + rule("jeżeli kwota z poz.{costs} jest większa od kwoty z poz.{revenue}, od kwoty z "
                              "poz.{costs} należy odjąć kwotę z poz.{revenue}"))});
    p.footnote("xx-small",
               "<SUP>1)</SUP> Jeżeli podatnik wykonuje różne rodzaje działalności lub wykonuje działalność w wielu "
               "miejscach i zgodnie z przepisami w sprawie prowadzenia podatkowej "
               "księgi przychodów i rozchodów (ksiąg rachunkowych), wszystkie operacje gospodarcze ujmuje w jednej "
               "księdze - w informacji wykazuje przychody, koszty i dochody (straty) "
               "w części B.1.; w przypadku prowadzenia większej liczby ksiąg należy wypełnić część B.2. lub kolejne "
               "załączniki PIT/B.");
    p.footnote("xx-small",
               "<SUP>2)</SUP> Jeżeli podatnik składa więcej niż jeden załącznik PIT/B, część D wypełnia na jednym "
               "załączniku, z tym że w części D w poz.{revenue} i {costs} sumuje "
               "odpowiednie kwoty ze wszystkich załączników.");
}

// What both pages share. The values are worked out again for each page, from the same declaration,
// so page 2 can print totals that include the businesses of page 1.
FormPage begin(Printout &printout, int document, const Declaration &print, int number)
{
    static constexpr FormLook look = {.file = "_B", .pages = 2, .styles = WriteFormPageStyles, .title = "%1 %2/%3 "};
    FormPage p(printout, document, print.FormVersion("PIT/B"), look, number, pitbValues(print));
    if (number == 1)
        p.page().line("<!-- TU MOŻNA ZACZĄĆ WŁAŚCIWĄ TREŚĆ DOKUMENTU -->");
    // Must be set before the caller writes amounts, as the form is in zloty and grosze.
    p.showGrosze(true);
    return p;
}

} // namespace

QString WritePITB_11Page1(Printout &printout, int document, const Declaration &print)
{
    // Asked on page 1 alone, so the warning comes once per printout, and not for a blank form,
    // which needs no second attachment. The page is written either way.
    if (const int needed = pitbAttachments(int(print.businesses.size()), int(print.partnerships.size()));
        needed > 1 && print.WithData())
        WarningMsg("Uwaga! Liczba wymaganych załączników PIT-B dla tego właściciela wynosi " + QString::number(needed)
                   + ". W obecnej wersji system drukuje tylko jeden PIT-B.");
    FormPage p = begin(printout, document, print, 1);
    head(p, print);
    partnership(p, print, "1");
    return p.save();
}

// Starts with the figures of the partnership described at the foot of page 1, so the two pages
// have to be printed in order to make sense. Totals come last because their rules refer to boxes
// above them.
QString WritePITB_11Page2(Printout &printout, int document, const Declaration &print)
{
    FormPage p = begin(printout, document, print, 2);
    partnershipFigures(p, "1");
    for (const char *n : {"2", "3"}) {
        partnership(p, print, n);
        partnershipFigures(p, n);
    }
    totals(p);
    return p.save();
}
