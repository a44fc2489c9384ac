#include "base/plurals.h"

QString byNumber(int n, const char *one, const char *few, const char *many)
{
    const int ofHundred = n % 100, last = n % 10;
    const bool isFew = last >= 2 && last <= 4 && (ofHundred < 12 || ofHundred > 14);
    return n == 1 ? one : isFew ? few : many;
}

QString PluralDokument(int n, const QString &word)
{
    return word + byNumber(n, "", "y", "ów");
}
QString PluralPrzelew(int n, const QString &word)
{
    return word + byNumber(n, "", "y", "ów");
}
QString PluralRaport(int n, const QString &word)
{
    return word + byNumber(n, "", "y", "ów");
}
QString PluralWpis(int n, const QString &word)
{
    return word + byNumber(n, "", "y", "ów");
}
QString GenitiveKontrahent(int n, const QString &word)
{
    return word + byNumber(n, "a", "ów", "ów");
}
QString PluralRaz(int n, const QString &word)
{
    return word + byNumber(n, "", "y", "y");
}
QString AccusativeFirma(int n, const QString &word)
{
    return word.chopped(1) + byNumber(n, "ę", "y", "");
}
QString AccusativePozycja(int n, const QString &word)
{
    return word.chopped(1) + byNumber(n, "ę", "e", "i");
}
QString PluralDowodWewnetrzny(int n)
{
    return byNumber(n, "dowód wewnętrzny", "dowody wewnętrzne", "dowodów wewnętrznych");
}
QString PluralFakturaWewnetrzna(int n)
{
    return byNumber(n, "fakturę wewnętrzną", "faktury wewnętrzne", "faktur wewnętrznych");
}
QString InstrumentalWpis(int n)
{
    return byNumber(n, "wpisem", "wpisami", "wpisami");
}
