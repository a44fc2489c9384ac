/*
 * Lays down how each kind of line in a transfer file is built. The place of an entry in a table is
 * its place on the line after the marker, and the reader asks for as many fields as the table has
 * entries, plus the marker. The names are the keys by which the import later takes values out of
 * the rows, so a name that changes here has to change there.
 */
#pragma once

#include "cash/invoicing/transferfile.h"

/// The fields of each kind of line, in their order.
namespace transferfile {

// Decides how the reader turns the text of a field into a value. A number that can't be read stops
// the file for Integer, Amount and Rate, but becomes 0 for Key.
enum class Kind {
    Text,
    Lines, ///< a text with line breaks
    Integer,
    Key, ///< of a row there; what is no number counts as none
    Amount,
    Rate, ///< four decimals
    Day,
    Moment, ///< a day with its time
    Flag,
    Mark, ///< "X"
    Choice, ///< one of `choices`, by its number
};

// An entry with a name alone is a text. `choices` counts only for Kind::Choice, where the place in
// the list becomes the value.
struct TransferField {
    const char *name;
    Kind kind = Kind::Text;
    QStringList choices = {};
};
using TransferFields = std::vector<TransferField>;

// "Rodzaj" gives 0 for a cash desk and 1 for a bank account; the import compares these numbers, so
// the order of the choices matters.
inline const TransferFields reportFields{
    {"Rodzaj", Kind::Choice, {"Kasa", "Bank"}},
    {"Kasa"},
    {"Rachunek"},
    {"Konto"}, // of a cash desk: its long name
    {"Uklad"},
    {"Pierwszy", Kind::Integer},
    {"Wroku", Kind::Integer},
    {"Wmiesiacu", Kind::Integer},
    {"Forma"},
    {"Waluta"},
    {"UkladKP"},
    {"PierwszyKP", Kind::Integer},
    {"WrokuKP", Kind::Integer},
    {"WmiesiacuKP", Kind::Integer},
    {"UkladKW"},
    {"PierwszyKW", Kind::Integer},
    {"WrokuKW", Kind::Integer},
    {"WmiesiacuKW", Kind::Integer},
    {"@Nr", Kind::Integer},
    {"@Uklad"},
    {"@AutoUklad", Kind::Flag},
    {"Od", Kind::Moment},
    {"Do", Kind::Moment},
    {"Sporzadzil"},
    {"Sprawdzil"},
    {"Uwagi", Kind::Lines},
    {"Notatki", Kind::Lines},
    {"Obrot_WN", Kind::Amount},
    {"Obrot_MA", Kind::Amount},
    {"Saldo", Kind::Amount},
    {"Stan", Kind::Amount},
    {"Ile_kp", Kind::Integer},
    {"Ile_kw", Kind::Integer},
    {"Ile_inny", Kind::Integer},
    {"KpOd"},
    {"KpDo"},
    {"KwOd"},
    {"KwDo"},
    {"Closed", Kind::Mark},
    {"Obrot_WN_wal", Kind::Amount},
    {"Obrot_MA_wal", Kind::Amount},
    {"SaldoWaluta", Kind::Amount},
    {"StanWaluta", Kind::Amount},
    {"Prefix"},
    {"Swift"},
    {"DivideIntoUsers", Kind::Flag},
    {"F7Faktury", Kind::Integer},
    {"UserSymbol"},
};

// "Rodzaj" gives 0 for KP, 1 for KW and 2 for Inny. The import checks numbers of the first two and
// takes a null as 2.
inline const TransferFields itemFields{
    {"Rodzaj", Kind::Choice, {"KP", "KW", "Inny"}},
    {"RodzajKonta", Kind::Choice, {"Odbiorcy", "Dostawcy", "Określ w pozycjach"}},
    {"@Nr", Kind::Integer},
    {"@Uklad"},
    {"@AutoUklad", Kind::Flag},
    {"@NrInny"},
    {"Data", Kind::Moment},
    {"Skrot"},
    {"Nip"},
    {"Dane", Kind::Lines},
    {"Osoba"},
    {"Opis1"},
    {"Opis2", Kind::Lines},
    {"Obrot_WN", Kind::Amount},
    {"Obrot_MA", Kind::Amount},
    {"Liczba_pozycji", Kind::Integer},
    {"Uwagi", Kind::Lines},
    {"Notatki", Kind::Lines},
    {"@Prg", Kind::Flag},
    {"Obrot_WN_waluta", Kind::Amount},
    {"Obrot_MA_waluta", Kind::Amount},
    {"Kurs", Kind::Rate},
    {"WalutaKontrahenta"},
    {"Odbiorca", Kind::Flag},
    {"Dostawca", Kind::Flag},
    {"Inny", Kind::Flag},
    {"KontoOdbiorcy"},
    {"KontoDostawcy"},
    {"WalutaR"},
    {"Kraj"},
};

/// Also of what stays open.
inline const TransferFields paymentFields{
    {"Rodzaj", Kind::Choice, {"Wn (+)", "Ma (-)"}},
    {"ToPay", Kind::Amount},
    {"Termin", Kind::Day},
    {"Paid", Kind::Amount},
    {"Data", Kind::Day},
    {"Forma"},
    {"KP"},
    {"Nr_faktury"},
    {"Konto"},
    {"Kompensata", Kind::Flag},
    {"@IFakt", Kind::Integer},
    {"@IPz", Kind::Integer},
    {"DataW", Kind::Day},
    {""},
    {"@IDoc1", Kind::Integer},
    {"@PaidWaluta", Kind::Amount},
    {"@Data", Kind::Day},
    {"@Forma"},
    {"@KP"},
    {"Kurs", Kind::Rate},
    {"@Kurs", Kind::Rate},
    {"ToPayWaluta", Kind::Amount},
    {"PaidWaluta", Kind::Amount},
    {"RoznicaKurs", Kind::Amount},
    {"WalutaToPay"},
    {"ToPayKurs", Kind::Rate},
    {"PaidWalutaKP", Kind::Amount},
    {"@ImportI", Kind::Key},
    {"@ImportIKomp", Kind::Key},
};

// A field with this day, written 30-12-1899, is read as null, whether it is a Day or a Moment.
inline const QDate noDay(1899, 12, 30);

} // namespace transferfile
