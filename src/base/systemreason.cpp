#include "base/systemreason.h"

#include <cstring>

namespace {

struct SystemCode {
    int code;
    const char *reason;
};

constexpr SystemCode codes[]{
    {EPERM, "brak uprawnień"},
    {EACCES, "brak uprawnień"},
    {ENOENT, "nie ma takiego pliku ani katalogu"},
    {EIO, "błąd odczytu lub zapisu na dysku"},
    {ENXIO, "nie ma takiego urządzenia"},
    {ENODEV, "nie ma takiego urządzenia"},
    {ENOMEM, "za mało pamięci"},
    {EBUSY, "jest w użyciu"},
    {ETXTBSY, "jest w użyciu"},
    {EEXIST, "już istnieje"},
    {ENOTDIR, "to nie jest katalog"},
    {EISDIR, "to jest katalog"},
    {EINVAL, "to nie jest zwykły plik"},
    {ENFILE, "otwarto zbyt wiele plików"},
    {EMFILE, "otwarto zbyt wiele plików"},
    {EFBIG, "plik jest za duży dla tego dysku"},
    {ENOSPC, "brak miejsca na dysku"},
    {EDQUOT, "brak miejsca na dysku dla tego użytkownika"},
    {EROFS, "dysk jest tylko do odczytu"},
    {ENAMETOOLONG, "za długa nazwa"},
    {ENOTEMPTY, "katalog nie jest pusty"},
    {ELOOP, "dowiązanie nie jest tu dozwolone"},
    {ENOLCK, "brak blokad na tym dysku"},
    {ENOTSUP, "ten dysk tego nie umożliwia"},
    {ESTALE, "plik na serwerze zniknął lub został zastąpiony"},
    {ETIMEDOUT, "serwer nie odpowiada"},
    {EHOSTDOWN, "serwer jest nieosiągalny"},
    {EHOSTUNREACH, "serwer jest nieosiągalny"},
    {ENETUNREACH, "brak połączenia z siecią"},
    {ECONNREFUSED, "serwer odmówił połączenia"},
};

constexpr std::pair<const char *, const char *> texts[]{
    {"unable to open database file", "nie można go otworzyć"},
    {"disk I/O error", "błąd odczytu lub zapisu na dysku"},
    {"access permission denied", "brak uprawnień"},
    {"Unknown error", "nieznany błąd"},
};

} // namespace

QString systemReason(int code)
{
    for (const auto &[known, reason] : codes)
        if (known == code)
            return reason;
    return QString::fromLocal8Bit(std::strerror(code));
}

QString systemReason(const QString &told)
{
    for (const auto &[known, reason] : codes)
        if (told == QString::fromLocal8Bit(std::strerror(known)))
            return reason;
    for (const auto &[known, reason] : texts)
        if (told == QLatin1String(known))
            return reason;
    return told;
}
