#include "print/forms/vat/vat.h"

#include "base/dates.h"
#include "base/errors.h"
#include "print/formpieces.h"

QStringList missingTaxpayerData(const Declaration &print)
{
    const Taxpayer &t = print.taxpayer;
    if (!print.WithData())
        return {};
    const bool taxi = print.form == "VAT-12"; // names whom it is about
    const bool numbers = taxi || print.FormVersion().edition >= 10; // older ones have none
    const QString owner = taxi ? " - " + t.firstName + ' ' + t.surname : QString(".");
    const QString firm = taxi ? " - " + t.shortName : QString(".");
    QStringList missing;
    if (numbers && !t.naturalPerson && t.regon.isEmpty())
        missing << "Nieokreślony REGON firmy" + firm;
    if (numbers && t.naturalPerson && t.pesel.isEmpty())
        missing << "Nieokreślony PESEL właściciela" + owner;
    if (taxi && t.naturalPerson && t.born.isNull())
        missing << "Nieokreślona data urodzenia właściciela" + owner;
    return missing;
}

Row vatValues(const Declaration &print)
{
    if (!print.WithData())
        return {};
    const bool quarter = print.form == "VAT-7K" || print.form == "VAT-7D";
    const Taxpayer &t = print.taxpayer;
    Row values = print.row;
    values.set({{"NIP", t.firmNip},
                {"Miesiac",
                 quarter ? QString::number(QuarterOfMonth(print.year(), print.month()))
                         : QString::number(print.month() + 1).rightJustified(2, u'0')},
                {"purpose", print.options.correction ? 1 : 0},
                {"kind", t.naturalPerson ? 1 : 0}});
    addTaxpayerBoxes(values, t);
    return values;
}

void vatHead(FormPage &p, const VatHeadTexts &texts)
{
    p.headBoxes({{"NIP", texts.nip, 50},
                 {.name = "REF_ID", .label = texts.document, .to = 80, .bg = CellBgNormal},
                 {.name = "status", .label = "Status", .content = Html(), .bg = CellBgNormal}},
                "80%");
    p.page().line(texts.title);
    p.page().line("<DIV style=\"width:80%;\">");
    p.headBoxes({{.name = "Miesiac", .label = texts.period, .css = "WartoscL"},
                 {.name = "Rok", .label = "Rok", .css = "WartoscL"}},
                "30%",
                FormCell{.to = 20,
                         .look = {.css = "stylP"},
                         .content = "<DIV style=\"font-size:small;font-weight:bold;\">za</DIV>"},
                "center");
    p.page().line("</DIV>");
}

void vatTaxpayer(FormPage &p, const Declaration &print, const VatTaxpayerTexts &texts)
{
    p.section("A. MIEJSCE I CEL SKŁADANIA DEKLARACJI");
    p.boxes({{"office", "Urząd skarbowy, do którego adresowana jest deklaracja", 53},
             {"purpose", "Cel złożenia formularza (zaznaczyć właściwy kwadrat):", 0,
              p.choice("purpose", {texts.filed, texts.corrected})}});
    vatIdentity(p, print, texts.identity);
    vatAddress(p, !texts.identity.identity.isEmpty());
}

void vatAddress(FormPage &p, bool heading)
{
    if (!p.has("country"))
        return;
    if (heading)
        p.group("B.2 ADRES SIEDZIBY * / ADRES ZAMIESZKANIA **");
    p.address();
}

void vatIdentity(FormPage &p, const Declaration &print, const VatIdentityTexts &texts)
{
    const Taxpayer &t = print.taxpayer;
    const QString asked = texts.name.text();
    const QString person =
        OwnerNameBirthDateAndPesel(t.surname, t.firstName, t.born, asked.contains("PESEL") ? t.pesel : QString());
    const QString firm = t.fullName + (asked.contains("REGON") ? ", " + t.regon : QString());
    const Html name = !print.WithData() ? Html("&nbsp;") : NbspIfEmpty(t.naturalPerson ? person : firm);

    p.section(texts.section);
    p.texts("* - dotyczy podmiotów niebędących osobami fizycznymi",
            "** - dotyczy podmiotów będących osobami fizycznymi");
    if (!texts.identity.isEmpty())
        p.group(texts.identity);
    p.boxes({{"kind", texts.kind, 0, p.choice("kind", {texts.firm, texts.person})}});
    p.boxes({{.name = "name", .label = texts.name, .content = name, .css = "WartoscT"}});
}

void vatStatement(FormPage &p, char letter)
{
    p.section(Html::markup(QChar(letter)) + ". OŚWIADCZENIE PODATNIKA LUB OSOBY REPREZENTUJĄCEJ PODATNIKA");
    p.text("Oświadczam, że są mi znane przepisy Kodeksu karnego skarbowego o odpowiedzialności za podanie danych "
           "niezgodnych z rzeczywistością.");
    p.signature();
}

void vatOfficeNotes(FormPage &p, char letter, int height)
{
    p.section(Html::markup(QChar(letter)) + ". ADNOTACJE URZĘDU SKARBOWEGO");
    const auto box = [](const char *name, const Html &label, int to = 0) {
        return FormBox{.name = name, .label = label, .to = to, .content = Html(), .bg = CellBgNormal};
    };
    p.height(height).boxes({box("notes", "Uwagi urzędu skarbowego")});
    p.boxes({box("receiver", "Identyfikator przyjmującego formularz", 62),
             box("receiverSignature", "Podpis przyjmującego formularz")});
}
