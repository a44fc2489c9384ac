/*
 * Finds European countries in one fixed table and checks and writes their VAT numbers. Callers
 * know a country by its row, with -1 for none found, so moving or inserting rows changes what
 * their numbers mean. euVatNumber uses the other functions to strip typed country codes and put
 * the chosen one in front.
 */
#include "base/countries.h"

#include "base/text.h"
#include <QRegularExpression>

struct Country {
    const char *code;
    const char *name;
    const char *vatForm;
};

// Poland must stay row 0, for which euVatNumber writes no code.
static constexpr Country countries[]{
    {"PL", "Polska", "\\d{10}"},
    {"AT", "Austria", "U\\d{8}"},
    {"BE", "Belgia", "[01]\\d{9}"},
    {"CY", "Cypr", "\\d{8}[A-Z]"},
    {"CZ", "Czechy", "\\d{8,10}"},
    {"DK", "Dania", "\\d{8}"},
    {"EE", "Estonia", "\\d{9}"},
    {"FI", "Finlandia", "\\d{8}"},
    {"FR", "Francja", "[A-Z0-9]{2}\\d{9}"},
    {"EL", "Grecja", "\\d{9}"},
    {"ES", "Hiszpania", "[A-Z]\\d{7}[A-Z0-9]|\\d{8}[A-Z]"},
    {"NL", "Holandia", "[A-Z0-9]{10}\\d{2}"},
    {"IE", "Irlandia", "\\d[A-Z0-9+*]\\d{5}[A-Z]{1,2}"},
    {"LT", "Litwa", "\\d{9}|\\d{12}"},
    {"LU", "Luksemburg", "\\d{8}"},
    {"LV", "Łotwa", "\\d{11}"},
    {"MT", "Malta", "\\d{8}"},
    {"DE", "Niemcy", "\\d{9}"},
    {"IT", "Włochy", "\\d{11}"},
    {"PT", "Portugalia", "\\d{9}"},
    {"SK", "Słowacja", "\\d{10}"},
    {"SI", "Słowenia", "\\d{8}"},
    {"SE", "Szwecja", "\\d{12}"},
    {"HU", "Węgry", "\\d{8}"},
    {"GB", "Wielka Brytania", "\\d{9}|\\d{12}|(GD|HA)\\d{3}"},
    {"BG", "Bułgaria", "\\d{9,10}"},
    {"RO", "Rumunia", "\\d{2,10}"},
    {"HR", "Chorwacja", "\\d{11}"},
};

QString euCountryCode(int country)
{
    return country >= 0 && country < int(std::size(countries)) ? countries[country].code : "";
}

int euCountryOf(QStringView code)
{
    const auto found = std::ranges::find_if(countries, [code](const Country &country) {
        return code.compare(QLatin1String(country.code), Qt::CaseInsensitive) == 0;
    });
    return found == std::end(countries) ? -1 : int(found - countries);
}

int euCountryNamed(const QString &beginning)
{
    const auto found = std::ranges::find_if(countries, [&](const Country &country) {
        // The first row that fits wins: "Słow" finds Słowacja, not Słowenia. An empty beginning
        // would fit the first row, so it is ruled out.
        return !beginning.isEmpty() && QString(country.name).startsWith(beginning, Qt::CaseInsensitive);
    });
    return found == std::end(countries) ? -1 : int(found - countries);
}

bool hasEuVatForm(int country, const QString &number)
{
    // Also guards the index below, as the code is empty for a row out of range.
    if (euCountryCode(country).isEmpty())
        return false;
    // Anchoring covers all alternatives together, so ten digits don't fit "\d{9}|\d{12}".
    const QRegularExpression form(QRegularExpression::anchoredPattern(countries[country].vatForm));
    return form.match(StripSeparators(number).toUpper()).hasMatch();
}

QString euVatNumber(int country, const QString &typed)
{
    QString number = typed.trimmed();
    const auto isBehindCountry = [&] {
        const int named = euCountryOf(QStringView(number).left(2));
        // With France chosen, "DE 123456789" loses its "DE" thanks to the blank; "DE123456789"
        // fits the French form and stays whole.
        const bool isKept = number.mid(2, 1) == u' ' && hasEuVatForm(named, number.mid(2)); // "DE 123456789"
        return named >= 0 && (isKept || !hasEuVatForm(country, number)); // French numbers begin with letters, too
    };
    // Each pass takes off two signs, so the loop ends. "DEDE123456789" for Germany shrinks to
    // "123456789" and returns as "DE 123456789".
    while (isBehindCountry())
        number = number.mid(2).trimmed();
    return country > 0 && !number.isEmpty() ? euCountryCode(country) + ' ' + number : number;
}
