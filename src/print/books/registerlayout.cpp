#include "print/books/registerlayout.h"
#include "base/errors.h"

namespace {

constexpr TRokMiesiac higherRates{2011, 1}; // 23, 8 and 5 %
constexpr TRokMiesiac farmers6{2008, 5};
constexpr TRokMiesiac importByArt33a{2008, 12};

/// Columns for net and VAT under each of `groups`, which begin with the sums `first`, `first` + 2 …
void addPairs(QList<RegisterColumn> &columns, const QList<std::pair<int, Html>> &groups, const QList<Html> &above = {})
{
    for (const auto &[first, group] : groups) {
        const bool last = first == groups.last().first;
        columns << RegisterColumn{first, "stylLT", above + QList<Html>{group, "netto"}}
                << RegisterColumn{first + 1, last ? "stylLTR" : "stylLT", above + QList<Html>{group, "VAT"}};
    }
}

RegisterLayout sales(Book book, TRokMiesiac month, bool shortForm)
{
    const bool taxi = book == Book::TaxiVat;
    RegisterLayout layout{"_ks", "Rejestr sprzedaży", {}, {}, {}, {}};
    if (book == Book::ForeignSalesVat) {
        layout.title = "REJESTR SPRZEDAŻY VAT - dostawa towarów oraz świadczenie usług (zagranica) ";
        layout.gross = {10, 11, 12};
        layout.columns = {{10, "stylLTR", {"Wewn. dost. tow. 0%"}},
                          {11, "stylTR", {"Eksport tow. 0%"}},
                          {12, "stylTR", {"Eksport usług np"}},
                          {13, "stylTR", {"Wewn. św. usług"}}};
        layout.widths = {shortForm ? 2. : 6., 8, 20, shortForm ? 30. : 26., 8, 8, 8, 8, 0};
        return layout;
    }
    layout.title = taxi ? Html("REJESTR SPRZEDAŻY VAT - świadczenie usług taksówek osobowych ")
                        : Html("REJESTR SPRZEDAŻY VAT - dostawa towarów oraz świadczenie usług (kraj) ");
    layout.gross = {0, 1, 2, 3, 4, 5, 6, 8};
    const bool higher = month >= higherRates;
    const Html rates[] = {higher ? Html("23%<br>albo 22%") : Html("22%"), higher ? Html("8%<br>albo 7%") : Html("7%"),
                          !higher    ? Html("3%")
                              : taxi ? Html("4%<br>albo 3%")
                                     : Html("5%<br>albo 3%")};
    for (int i = 0; i < 3; ++i)
        layout.columns << RegisterColumn{2 * i, "stylLT", {Html("netto ") + rates[i]}}
                       << RegisterColumn{2 * i + 1, "stylLT", {Html("VAT ") + rates[i]}};
    layout.columns << RegisterColumn{6, "stylLT", {"netto 0%"}} << RegisterColumn{7, "stylLT", {"netto 0%<br>art.129"}}
                   << RegisterColumn{8, "stylLT", {"netto zw"}} << RegisterColumn{9, "stylLTR", {"Podatek<br>należny"}};
    layout.widths = {shortForm ? 2. : 6., 8, 10, shortForm ? 25. : 21., 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 0};
    return layout;
}

QList<double> purchaseWidths(qsizetype amounts)
{
    QList<double> widths = {2, 5, 10, 19, 6};
    widths.resize(widths.size() + amounts, 58. / double(amounts));
    widths.last() = 0;
    return widths;
}

RegisterLayout purchases()
{
    RegisterLayout layout{"_ec",
                          "Nabycie towarów i usług",
                          "REJESTR ZAKUPÓW VAT - nabycie towarów i usług ",
                          {0, 1, 2, 3, 4, 5, 6, 7, 8, 9},
                          purchaseWidths(13),
                          {}};
    int first = 0;
    for (const Html &group : {Html("Pozostałe nabycia"), Html("Nabycia środków trwałych")}) {
        addPairs(layout.columns, {{first, "Opod. do sprz. opod."}, {first + 2, "Opod. do sprz. miesz."}}, {group});
        layout.columns << RegisterColumn{first + 4, "stylT", {group, "Za które nie przysł. odlicz."}};
        first += 5;
    }
    const Html notDeducted = "W tym VAT niepodlegający odliczeniu";
    layout.columns << RegisterColumn{10, "stylLT", {notDeducted, "Paliwa siln."}}
                   << RegisterColumn{11, "stylLT", {notDeducted, "Pojazdy sam."}}
                   << RegisterColumn{12, "stylLTR", {notDeducted, "Inne"}};
    return layout;
}

RegisterLayout byRate(Book book, TRokMiesiac month)
{
    const bool goods = book == Book::GoodsPurchaseRates;
    const Html title = goods               ? Html("STRUKTURA ZAKUPÓW wg stawek VAT - zakupy handlowe")
        : book == Book::OtherPurchaseRates ? "STRUKTURA ZAKUPÓW wg stawek VAT - pozostałe zakupy"
                                           : Html("STRUKTURA ZAKUPÓW wg stawek VAT - wszystkie zakupy");
    RegisterLayout layout{"_kz", title, title + " ", {2, 5, 8, 9, 10}, purchaseWidths(12), {}};
    const bool higher = month >= higherRates;
    const Html rates[] = {higher ? Html("23%,<br>22%") : Html("22%"), higher ? Html("8%,<br>7%") : Html("7%"),
                          higher                  ? (goods ? Html("5%,<br>3%, 6%") : Html("5%,<br>3%, 4%, 6%"))
                              : month >= farmers6 ? Html("3%, 6%")
                                                  : Html("3%, 5%")};
    const Html taxed = "Zakupy opodatkowane (w tym niepodlegające odliczeniu)";
    for (int i = 0; i < 9; ++i)
        layout.columns << RegisterColumn{i,
                                         "stylLT",
                                         {taxed,
                                          (i % 3 == 0       ? Html("netto ")
                                               : i % 3 == 1 ? Html("VAT ")
                                                            : Html("brutto "))
                                              + rates[i / 3]}};
    layout.columns << RegisterColumn{9, "stylLT", {taxed, "netto 0%"}}
                   << RegisterColumn{10, "stylLTR", {taxed, "netto zw"}}
                   << RegisterColumn{11, "stylTR", {"Podatek<br>naliczony"}};
    return layout;
}

RegisterLayout byTransaction(Book book, TRokMiesiac month)
{
    const bool sales = book == Book::OtherSales;
    RegisterLayout layout{
        "_rr",
        sales ? Html("REJESTR SPRZEDAŻY VAT - transakcje pozostałe") : Html("Rejestr zakupów VAT wg rodzajów"),
        sales ? Html("REJESTR SPRZEDAŻY VAT - transakcje pozostałe ") : Html("REJESTR ZAKUPÓW VAT wg transakcji "),
        {},
        {},
        {}};
    // Imports by art. 33a and art. 28b are parts of other columns in the purchases, and count once.
    layout.gross = sales ? QList{2, 3, 4, 5, 6, 7, 10, 11} : QList{0, 1, 2, 3, 6, 7, 10, 11};
    QList<std::pair<int, Html>> groups;
    if (!sales)
        groups << std::pair{0, Html("Transakcje krajowe")};
    groups << std::pair{2, Html("Wewn. nab. tow.")};
    if (month >= importByArt33a)
        groups << std::pair{4, Html("Import towarów art.33a")};
    groups << std::pair{6, Html("Import usług")};
    if (sales)
        groups << std::pair{8, Html("Import usług art.28b")};
    groups << std::pair{10, Html("Dost. tow. dla nab. podat.")};
    addPairs(layout.columns, groups);
    layout.columns << RegisterColumn{
        12, "stylTR", {sales ? Html("Podatek<br>należny") : Html("W tym VAT niepodl. odliczeniu")}};
    layout.widths = purchaseWidths(layout.columns.size());
    return layout;
}

} // namespace

bool hasFourDates(Book book, int year)
{
    return !isSalesRegister(book) && year > 2013;
}

RegisterLayout registerLayout(Book book, TRokMiesiac month, bool shortForm)
{
    if (isSalesRegister(book))
        return sales(book, month, shortForm);
    if (book != Book::PurchaseVat && month <= TRokMiesiac{1993, 7}) // there was no VAT
        throw Error("Wybierz najpierw odpowiedni okres.");
    RegisterLayout layout = book == Book::PurchaseVat ? purchases()
        : isByRate(book)                              ? byRate(book, month)
                                                      : byTransaction(book, month);
    layout.fourDates = hasFourDates(book, month.rok);
    return layout;
}
