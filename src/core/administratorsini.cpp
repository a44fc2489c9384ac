#include "core/administratorsini.h"

#include "core/sharedfiles.h"

IniStore &administratorsIni()
{
    static IniStore store;
    if (const IniStore current = sharedIni("administrator.ini"); store.path() != current.path())
        store = current;
    return store;
}

IniStore &proxyIni()
{
    return isDatabaseOnServer() ? administratorsIni() : programIni();
}

QString administratorsIniReadString(QStringView section, QStringView key, const QString &byDefault)
{
    return administratorsIni().read().readString(section, key, byDefault);
}
