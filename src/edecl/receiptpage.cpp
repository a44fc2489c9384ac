#include "edecl/receiptpage.h"

#include "base/formats.h"
#include "core/opendatabase.h"
#include "edecl/receipt.h"
#include "print/page.h"

namespace {

constexpr StyleRule styles[] = {
    {".tytul", "font-size 140%; font-weight bold; text-align center"},
    {".wazne", "font-size 120%; font-weight bold"},
    {".opis", "margins 2px 8px 2px 2px; font-size small"},
    {".dane", "margins 2px 2px 2px 2px"},
};

QString officeName(const QString &code)
{
    return database().value(R"(SELECT "Nazwa" FROM bin."URZSKARB" WHERE "Kod"=?1)", {code}).toString();
}

/// A digest has no blanks where a line could break.
Html inPieces(const QString &text)
{
    Html pieces;
    for (int from = 0; from < text.size(); from += 44)
        pieces += (from > 0 ? Html("<BR>") : Html()) + text.mid(from, 44);
    return pieces;
}

void row(Page &page, const Html &label, const Html &value, bool important = false)
{
    if (value.isEmpty())
        return;
    page.line("<TR>");
    page.cell({.css = "stylLT", .valign = "top", .width = "32%", .bg = CellBgLight}, div("opis", label));
    page.cell({.css = "stylLTR", .valign = "top", .bg = FixedBgWhite},
              div("dane", important ? div("wazne", value) : value));
    page.line("</TR>");
}

} // namespace

Printout upoPrintout()
{
    Printout printout(1279);
    printout.ownName = "Urzędowe Poświadczenie Odbioru";
    printout.frame.header = false; // it would name the firm that is open
    return printout;
}

QString PrintUpoHtml(Printout &printout, const QString &firm, const QByteArray &upo)
{
    const Receipt receipt(upo);
    Page page(printout, "_upo", printout.addDocument(firm));
    page.head("Urzędowe Poświadczenie Odbioru");
    writeStyles(page, styles, borderRules, page.colours().colour(FixedBgDark), false);
    page.body();
    page.line(div("tytul", "URZĘDOWE POŚWIADCZENIE ODBIORU<BR>&nbsp;"));
    page.line("<TABLE width=\"100%\" cellspacing=0 cellpadding=3>");
    row(page, "Numer referencyjny", receipt.refId, true);
    row(page, "Data i czas wpłynięcia", formatDateTime(receipt.arrived), true);
    row(page, "Firma", firm);
    row(page, "Dokument przyjął", receipt.receiver);
    row(page, "Formularz", receipt.form);
    row(page, "Urząd skarbowy", (receipt.taxOffice + ' ' + officeName(receipt.taxOffice)).trimmed());
    row(page, "NIP lub PESEL podatnika", receipt.taxpayer);
    row(page, "NIP lub PESEL drugiego podmiotu", receipt.secondParty);
    row(page, "Struktura logiczna dokumentu", receipt.structure);
    row(page, "Skrót dokumentu", inPieces(receipt.documentDigest));
    row(page, "Skrót złożonej struktury", inPieces(receipt.structureDigest));
    row(page, "Stempel czasu", inPieces(receipt.timeStamp));
    for (const QString &error : receipt.errors)
        row(page, "Błąd", error);
    if (const QString fault = signatureFault(upo); !fault.isEmpty())
        row(page, "Uwaga", fault, true);
    page.line("<TR>");
    page.cell({.css = "stylT", .colspan = 2}, {});
    page.line("</TR></TABLE>");
    return page.save();
}

void showUpo(const QString &firm, const QByteArray &upo)
{
    Printout printout = upoPrintout();
    PrintUpoHtml(printout, firm, upo);
    ShowPrintout(std::move(printout));
}
