#include "base/countries.h"

#include "base/text.h"
#include <QRegularExpression>

struct Country {
    const char *code;
    const char *vatForm;
};

static constexpr Country countries[]{
    {"PL", "\\d{10}"},
    {"AT", "U\\d{8}"},
    {"BE", "[01]\\d{9}"},
    {"CY", "\\d{8}[A-Z]"},
    {"CZ", "\\d{8,10}"},
    {"DK", "\\d{8}"},
    {"EE", "\\d{9}"},
    {"FI", "\\d{8}"},
    {"FR", "[A-Z0-9]{2}\\d{9}"},
    {"EL", "\\d{9}"},
    {"ES", "[A-Z]\\d{7}[A-Z0-9]|\\d{8}[A-Z]"},
    {"NL", "[A-Z0-9]{10}\\d{2}"},
    {"IE", "\\d[A-Z0-9+*]\\d{5}[A-Z]{1,2}"},
    {"LT", "\\d{9}|\\d{12}"},
    {"LU", "\\d{8}"},
    {"LV", "\\d{11}"},
    {"MT", "\\d{8}"},
    {"DE", "\\d{9}"},
    {"IT", "\\d{11}"},
    {"PT", "\\d{9}"},
    {"SK", "\\d{10}"},
    {"SI", "\\d{8}"},
    {"SE", "\\d{12}"},
    {"HU", "\\d{8}"},
    {"GB", "\\d{9}|\\d{12}|(GD|HA)\\d{3}"},
    {"BG", "\\d{9,10}"},
    {"RO", "\\d{2,10}"},
    {"HR", "\\d{11}"},
};

QString EuCountryCode(int country)
{
    return country >= 0 && country < int(std::size(countries)) ? countries[country].code : "";
}

int EuCountryOf(QStringView code)
{
    const auto found = std::ranges::find_if(countries, [code](const Country &country) {
        return code.compare(QLatin1String(country.code), Qt::CaseInsensitive) == 0;
    });
    return found == std::end(countries) ? -1 : int(found - countries);
}

bool hasEuVatForm(int country, const QString &number)
{
    if (EuCountryCode(country).isEmpty())
        return false;
    const QRegularExpression form(QRegularExpression::anchoredPattern(countries[country].vatForm));
    return form.match(StripSeparators(number).toUpper()).hasMatch();
}

QString euVatNumber(int country, const QString &typed)
{
    QString number = typed.trimmed();
    const auto isBehindCountry = [&] {
        const int named = EuCountryOf(QStringView(number).left(2));
        const bool isKept = number.mid(2, 1) == u' ' && hasEuVatForm(named, number.mid(2)); // "DE 123456789"
        return named >= 0 && (isKept || !hasEuVatForm(country, number)); // French numbers begin with letters, too
    };
    while (isBehindCountry())
        number = number.mid(2).trimmed();
    return country > 0 && !number.isEmpty() ? EuCountryCode(country) + ' ' + number : number;
}
