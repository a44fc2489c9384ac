#include "base/plurals.h"

namespace {

struct Forms {
    const char *one;
    const char *few; ///< 2 to 4, and what ends in them
    const char *many;
    int teensFrom = 0; ///< these counts take `many` whatever they end in
    int teensTo = -1;
};

QString form(int n, const Forms &forms)
{
    if (n == 1)
        return forms.one;
    if (n >= forms.teensFrom && n <= forms.teensTo)
        return forms.many;
    return n % 10 >= 2 && n % 10 <= 4 ? forms.few : forms.many;
}

constexpr Forms dokument{"", "y", "ów", 10, 20};
constexpr Forms raport{"", "y", "ów", 11, 19};
constexpr Forms wpis{"", "y", "ów"};
constexpr Forms kontrahent{"a", "ów", "ów"};
constexpr Forms raz{"", "y", "y"};
constexpr Forms firma{"ę", "y", ""};
constexpr Forms pozycja{"ę", "e", "i", 11, 19};
constexpr Forms dowodWewnetrzny{"dowód wewnętrzny", "dowody wewnętrzne", "dowodów wewnętrznych"};
constexpr Forms fakturaWewnetrzna{"fakturę wewnętrzną", "faktury wewnętrzne", "faktur wewnętrznych"};
constexpr Forms wpisem{"wpisem", "wpisami", "wpisami"};

} // namespace

QString PluralDokument(int n, const QString &word)
{
    return word + form(n, dokument);
}
QString PluralPrzelew(int n, const QString &word)
{
    return word + form(n, dokument);
}
QString PluralRaport(int n, const QString &word)
{
    return word + form(n, raport);
}
QString PluralWpis(int n, const QString &word)
{
    return word + form(n, wpis);
}
QString GenitiveKontrahent(int n, const QString &word)
{
    return word + form(n, kontrahent);
}
QString PluralRaz(int n, const QString &word)
{
    return word + form(n, raz);
}
QString AccusativeFirma(int n, const QString &word)
{
    return word.chopped(1) + form(n, firma);
}
QString AccusativePozycja(int n, const QString &word)
{
    return word.chopped(1) + form(n, pozycja);
}
QString PluralDowodWewnetrzny(int n)
{
    return form(n, dowodWewnetrzny);
}
QString PluralFakturaWewnetrzna(int n)
{
    return form(n, fakturaWewnetrzna);
}
QString InstrumentalWpis(int n)
{
    return form(n, wpisem);
}
