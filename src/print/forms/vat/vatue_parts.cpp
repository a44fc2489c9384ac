#include "base/countries.h"
#include "base/dates.h"
#include "core/messages.h"
#include "print/formpieces.h"
#include "print/forms/formpage_p.h"
#include "print/forms/vat/vatue.h"

// What the pages of VAT-UE, its attachments and VAT-UEK have in common.

Row euValues(const Declaration &print)
{
    if (!print.WithData())
        return {};
    Row values = vatValues(print);
    const std::optional<int> month = print.eu.month;
    const QString nip = print.taxpayer.firmNip;
    values.set({{"NIP", nip.startsWith("PL", Qt::CaseInsensitive) ? nip : "PL " + nip},
                {"Miesiac", month ? QVariant(*month) : QVariant()},
                {"Kwartal", month ? QVariant() : QVariant(QuarterOfMonth(print.year(), print.month()))},
                {"number", print.eu.correctionNumber},
                {"attachmentsA", vatUeAttachments(print, EuTransaction::Delivery)},
                {"attachmentsB", vatUeAttachments(print, EuTransaction::Acquisition)},
                {"attachmentsC", vatUeAttachments(print, EuTransaction::Service)}});
    return values;
}

void euHead(FormPage &p, const EuHead &head)
{
    const bool newest = p.edition() == 3;
    p.headBoxes(
        {{"NIP",
          newest ? Html("Identyfikator podatkowy NIP podatnika") : Html("Numer Identyfikacji Podatkowej podatnika"),
          50},
         {.name = head.reference,
          .label =
              newest || (head.form == "VAT-UE" && p.edition() == 2) ? Html("Nr dokumentu") : Html("Numer dokumentu"),
          .to = 80,
          .bg = CellBgNormal},
         {.name = "status", .label = "Status", .content = Html(), .bg = CellBgNormal}},
        "80%");

    Html title =
        Html("<DIV class=\"NagGlowP\">") + head.form + "</DIV><DIV class=\"NagGlowB\" style=\"text-align:center;\">";
    for (const Html &line : head.title)
        title += (&line == &head.title.front() ? Html() : Html("<BR>")) + line;
    p.page().line(title + "</DIV>");

    std::vector<FormBox> boxes;
    if (p.has("Miesiac"))
        boxes = {{.name = "Miesiac", .label = "Miesiąc", .to = 22, .css = "WartoscL"},
                 {.label = "LUB", .to = 30, .bg = CellBgDark}};
    boxes.push_back({.name = "Kwartal", .label = "Kwartał", .to = 52, .css = "WartoscL"});
    boxes.push_back({.name = "Rok", .label = "Rok", .to = 75, .css = "WartoscL"});
    if (!head.numberLabel.isEmpty())
        boxes.push_back({.name = "number", .label = head.numberLabel, .css = "WartoscL"});
    p.page().line("<DIV style=\"width:80%;\">");
    p.headBoxes(boxes, head.numberLabel.isEmpty() ? "50%" : "75%", {}, "center");
    p.page().line("</DIV>");
}

void euTaxpayer(FormPage &p, const Declaration &print, const Html &section, bool inParts)
{
    vatIdentity(p, print,
                {.section = section,
                 .identity = inParts && p.edition() < 3 ? Html("B.1 DANE IDENTIFIKACYJNE") : Html(),
                 .name = p.pick({{1, "Nazwa pelna * / Nazwisko, pierwsze imię, data urodzenia **"},
                                 {2, "Nazwa pełna, REGON * / Nazwisko, pierwsze imię, data urodzenia, PESEL **"},
                                 {3, "Nazwa pełna, REGON * / Nazwisko, pierwsze imię, data urodzenia **"}})});
    if (inParts)
        vatAddress(p, true);
}

void euSignature(FormPage &p, char letter)
{
    const Html title = Html::markup(QChar(letter));
    if (p.edition() == 3) {
        p.section(title + ". PODPIS PODATNIKA LUB OSOBY REPREZENTUJĄCEJ PODATNIKA");
    } else {
        p.section(title + ". OŚWIADCZENIE PODATNIKA LUB OSOBY REPREZENTUJĄCEJ PODATNIKA");
        p.text("Oświadczam, że są mi znane przepisy Kodeksu karnego skarbowego o odpowiedzialności za podanie danych "
               "niezgodnych z rzeczywistością.");
    }
    p.signature("Data wypełnienia (dzień - miesiąc - rok)");
}

void euWarning(FormPage &p)
{
    p.footnoteHeading("x-small", "Pouczenie");
    p.footnote("xx-small",
               "Za podanie nieprawdy lub zatajenie prawdy grozi odpowiedzialność przewidziana w Kodeksie karnym "
               "skarbowym.");
}

QString printedEuNumber(const QString &country, const QString &nip)
{
    return !country.isEmpty() && nip.startsWith(country) ? nip.mid(2).trimmed() : nip;
}

Html checkedEuCountry(const EuContractor &contractor)
{
    const QString country = euCountryCode(contractor.country.value_or(-1));
    const QString about = "Uwaga - kontrahent o numerze NIP " + contractor.nip;
    if (country.isEmpty())
        ErrorMsg(about + " nie ma określonego kraju!");
    else if (country == "PL")
        ErrorMsg(about + " jest polskim kontrahentem!");
    return country.isEmpty() ? Html("<SPAN style=\"font-size:xx-small;\">BRAK!!!</SPAN>") : Html(country);
}

FormCell euCell(int to, int height, const Html &content, const char *align)
{
    const bool amount = *align == 'r';
    return {.to = to,
            .look = {.css = to == 100 ? "stylLTR" : "stylLT",
                     .align = align,
                     .valign = "bottom",
                     .height = QString::number(height),
                     .bg = CellBgWhite},
            .content = amount ? amountAtRight(content) : div("WartoscL", content)};
}

FormCell euRowNumber(int number, int height)
{
    return {.to = formcolumns::margin,
            .look = {.css = "stylLT", .align = "center", .height = QString::number(height), .bg = CellBgLight},
            .content = Html("<DIV class=\"NagGlow\" style=\"margin:0px;\">") + number + "</DIV>"};
}
