#include "transfers/forms/transferlists.h"

#include "base/amounttext.h"
#include "base/formats.h"
#include "print/listpages.h"
#include "transfers/accountforms.h"
#include <map>

namespace {

using Column = ListPages::Column;
using Entry = ListPages::Entry;

constexpr int controlKind = 11, collectiveKind = 12;

Html title(const QString &text)
{
    return Html("<CENTER><SPAN style=\"font-size:12pt\"><B>") + text + "</B></SPAN></CENTER>";
}

Printout listPrintout(int kind, const QString &name, bool landscape)
{
    Printout printout(kind, {.landscape = landscape, .fontSize = 8});
    printout.ownName = name;
    return printout;
}

QString joined(const Row &transfer, const char *first, const char *second)
{
    return (transfer[first].asString() + ' ' + transfer[second].asString()).trimmed();
}

Entry amountOf(Currency amount)
{
    return {.text = formatAmount(amount), .alignment = Qt::AlignRight};
}

} // namespace

Printout collectiveOrder(const QList<Row> &transfers, const QString &account)
{
    Printout printout = listPrintout(collectiveKind, "Zbiorcze polecenie przelewów", false);
    const Row first = transfers.value(0);
    const QString currency = first["Waluta"].asString(); // they all have the same
    const bool isForeign = currency != "PLN";
    ListPages pages(printout, printout.ownName,
                    {{"Lp.", 30},
                     {"Odbiorca", 220},
                     {"Rachunek odbiorcy", 190},
                     {"Tytułem", 180},
                     {isForeign ? "Kwota " + currency : "Kwota", 80}},
                    true);
    pages.begin(title("ZBIORCZE POLECENIE PRZELEWU") + "<P>Zleceniodawca: <B>"
                    + joined(first, "Nazwa zleceniodawcy 1", "Nazwa zleceniodawcy 2") + "</B><BR>Z rachunku nr: <B>"
                    + account + "</B><BR>Data: <B>" + formatDate(first["Data"].asDate()) + "</B></P>",
                {});
    Currency sum;
    for (int i = 0; i < transfers.size(); ++i) {
        const Row &transfer = transfers[i];
        const Currency amount = transfer["Kwota"].asCurrency();
        sum += amount;
        pages.row({{QString::number(i + 1), Qt::AlignRight},
                   {joined(transfer, "Nazwa odbiorcy 1", "Nazwa odbiorcy 2")},
                   {payeeAccountOnPaper(transfer)},
                   {joined(transfer, "Tytułem 1", "Tytułem 2")},
                   amountOf(amount)});
    }
    pages.row({{"Razem", Qt::AlignRight, 4}, amountOf(sum)}, true);
    pages.end(
        Html("<P>Liczba przelewów: <B>") + int(transfers.size()) + "</B><BR>Słownie: <B>"
        + (isForeign ? CurrencyInWords(Words::Hundredths, sum) + ' ' + currency : CurrencyInWords(Words::Zloty, sum))
        + "</B></P><BR><BR><BR><P ALIGN=RIGHT>..................................................<BR>"
          "pieczęć i podpis zleceniodawcy</P>");
    return printout;
}

Printout controlList(const QList<Row> &transfers)
{
    Printout printout = listPrintout(controlKind, "Lista kontrolna", true);
    ListPages pages(printout, printout.ownName,
                    {{"Data", 70},
                     {"Odbiorca", 250},
                     {"Rachunek odbiorcy", 190},
                     {"Tytułem", 250},
                     {"Kwota", 90},
                     {"Waluta", 50},
                     {"Eksp.", 40}},
                    true);
    pages.begin(title("LISTA KONTROLNA PRZELEWÓW"), {});
    std::map<QString, std::pair<int, Currency>> sums;
    for (const Row &transfer : transfers) {
        const QString currency = transfer["Waluta"].asString();
        auto &[count, sum] = sums[currency];
        ++count;
        sum += transfer["Kwota"].asCurrency();
        pages.row({{formatDate(transfer["Data"].asDate())},
                   {joined(transfer, "Nazwa odbiorcy 1", "Nazwa odbiorcy 2")},
                   {payeeAccountOnPaper(transfer)},
                   {joined(transfer, "Tytułem 1", "Tytułem 2")},
                   amountOf(transfer["Kwota"].asCurrency()),
                   {currency},
                   {transfer["Wyeksportowany"].asBoolean() ? "X" : "", Qt::AlignHCenter}});
    }
    for (const auto &[currency, total] : sums)
        pages.row({{"Razem, liczba pozycji: " + QString::number(total.first), Qt::AlignRight, 4},
                   amountOf(total.second),
                   {currency},
                   {}},
                  true);
    pages.end();
    return printout;
}
