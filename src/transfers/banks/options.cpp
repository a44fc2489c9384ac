#include "transfers/banks/options.h"

namespace {

const char *const repeatedBank = "Niektóre banki wymagają aby w polach zawierających numer rachunku zleceniodawcy i "
                                 "odbiorcy znajdował sie na początku powtórzony numer banku (standardowo wyłączone)";

/// The codes of operations that the hint of each code lists.
QByteArray operationCodes(const char *byDefault)
{
    return QByteArray("domyślnie - ") + byDefault
        + "\n1 - operacja płacowa"
          "\n2 - operacja krajowa"
          "\n3 - operacja ZUS"
          "\n4 - polecenie zapłaty"
          "\n5 - uruchomienie kredytu"
          "\n6 - spłata kredytu"
          "\n7 - wypłata lokaty"
          "\n9 - ustanowienie lokaty - stand. parametry"
          "\n10 - operacja zagraniczna"
          "\n11 - sprzedaż waluty - stand. parametry"
          "\n12 - kupno waluty - stand. parametry"
          "\n13 - operacja płacowa"
          "\n14 - operacja krajowa"
          "\n15 - polecenie zapłaty"
          "\n16 - operacja US"
          "\n102 - przelew z dyskietki";
}

QHash<int, OptionLook> makeLooks()
{
    using enum Option;
    using enum OptionLook::Kind;
    static const QByteArray ordinaryCodes = operationCodes("2"), taxCodes = operationCodes("16"),
                            zusCodes = operationCodes("3");
    const std::initializer_list<std::pair<Option, OptionLook>> looks{
        {CommonFile,
         {Check, "wspólny plik dla wszystkich numerów banków zleceniodawcy",
          "Wszystkie przelewy zostaną wyeksportowane do jednego pliku, bez względu na nr banku zleceniodawcy.\n"
          "Jeśli wyłączysz tą opcję, dla różnych numerów banku zleceniodawcy zostaną utworzone różne pliki."}},
        {BankSlaski,
         {Check, "Bank Śląski",
          "Zaznacz jeśli masz rachunek w Banku Śląskim.\n(Inny format rachunku odbiorcy i zleceniodawcy)"}},
        {Bre, {Check, "BRE"}},
        {IBre, {Check, "iBRE", "W każdym wierszu zostanie dodane pole \"REF:\""}},
        {InvestBank, {Check, "InvestBank"}},
        {Bise, {Check, "BISE"}},
        {PayeeBankRepeated, {Check, "Nr rachunku odbiorcy z powtórzonym numerem banku", repeatedBank}},
        {PayerBankRepeated, {Check, "Nr rachunku zleceniodawcy z powtórzonym numerem banku", repeatedBank}},
        {PayerWithoutCheckDigits,
         {Check, "Rachunek zleceniodawcy bez liczby kontrolnej",
          "Jeśli rachunek zleceniodawcy  jest w formacie NRB i bank wymaga aby L.k. w rachunku zleceniodawcy było "
          "pomijane (standardowo wyłączone)"}},
        {ZusPeriodYearFirst,
         {Check, "Nr deklaracji ZUS w formacie RRRRMM",
          "Zaznacz jeśli wystąpią problemy z przesyłaniem przelewów do ZUS (standardowo wyłączone)"}},
        {PolishLetters,
         {List,
          "Polskie litery",
          "Standard polskich liter (standardowo LATIN2)",
          {"Brak", "Latin2", "Windows 1250", "ISO 8859-2"}}},
        {TransferDate,
         {Check, "Data przelewu", "Zaznacz, jeśli Twój bank wymaga pola z datą przelewu (standardowo wyłączone)"}},
        {DateFormat, {Line, "Format", "Daty", {}, 10}},
        {DateSeparator, {Line, "Separator", "Daty", {}, 1}},
        {GoniecPayer, {List, "Rachunek zleceniodawcy", "", {"identyfikator", "pełny numer"}}},
        {OrdinaryCode, {Line, "Kod typu operacji: Zwykły", ordinaryCodes.constData(), {}, 3}},
        {TaxCode, {Line, "Kod typu operacji: Podatki", taxCodes.constData(), {}, 3}},
        {ZusCode, {Line, "Kod typu operacji: Zus", zusCodes.constData(), {}, 3}},
        {Elixir, {Check, "Elixir", "Rodzaj przelewu: Tani/Elixir"}},
        {RowsPerFile,
         {Line,
          "Liczba pozycji w pliku",
          "Plik docelowy zostanie podzielony na części zawierające określoną tutaj liczbę pozycji",
          {},
          5}},
        {TemplateVersion, {Line, "Nr wersji", "Nr wersji szablonu importu przelewów (domyślnie 4120414)", {}, 20}},
        {Kb24Format, {List, "Format", "Format pliku eksportowego", {"tekstowy", "csv"}}},
        {Kb24Payer, {Check, "Nr rachunku zleceniodawcy", "Czy w pliku ma występować nr rachunku zleceniodawcy"}},
        {CitiSystem, {List, "System", "", {"CitiDirect", "Citibank Online"}}},
        {Internet, {Check, "Internet"}},
        {SingleTransfers, {Check, "Przelewy indywidualne", "Rodzaj przelewu: grupowy/indywidualny"}},
        {PayeeData,
         {Check, "Dodatkowe dane rachunku beneficjenta",
          "Zaznacz jeśli masz problemy z importem w programie bankowym"}},
        {Sorbnet, {Check, "Uwzględniać znacznik SORBNET"}},
        {GetinKind, {List, "Rodzaj przelewu", "", {"Lista płac", "Inny - Eliksir", "Inny - Sybir"}}},
    };
    QHash<int, OptionLook> byOption;
    for (const auto &[option, look] : looks)
        byOption[int(option)] = look;
    return byOption;
}

} // namespace

const OptionLook &lookOf(Option option)
{
    static const QHash<int, OptionLook> looks = makeLooks();
    return *looks.constFind(int(option));
}
