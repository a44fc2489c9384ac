#include "core/firmsections.h"

#include "base/files.h"
#include "base/polish.h"
#include "base/text.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/sharedfiles.h"

static bool isFirmSection(const QString &name)
{
    return samePolishText(name.left(6), u"Firma_");
}

static bool hasInstallation()
{
    return hasSharedFile("program.ini");
}

void EraseFirmSections(IniFile &ini, FirmSections which)
{
    const QString current = QString::number(session().firm().number);
    for (const QString &name : ini.sections())
        if (isFirmSection(name) && (which == FirmSections::All || DigitsOnly(name) == current))
            ini.eraseSection(name);
}

void EraseFirmSections(FirmSections which)
{
    if (hasInstallation())
        programIni().update([which](IniFile &ini) { EraseFirmSections(ini, which); });
}

static void copySection(const IniFile &source, IniFile &target, const QString &name)
{
    target.eraseSection(name);
    for (const QString &key : source.keys(name))
        target.write(name, key, source.readString(name, key));
}

void CopyFirmSections(const IniFile &source, IniFile &target)
{
    const auto isMeant = [](const QString &name) { return isFirmSection(name) || samePolishText(name, u"Zestaw"); };
    for (const QString &name : target.sections())
        if (isMeant(name))
            target.eraseSection(name);
    for (const QString &name : source.sections())
        if (isMeant(name))
            copySection(source, target, name);
}

void CopyFirmSections(const QString &path)
{
    if (!hasInstallation() || !pathExists(path)) // without a file the firms would only lose their settings
        return;
    const IniFile source = IniFile::load(path);
    programIni().update([&](IniFile &ini) { CopyFirmSections(source, ini); });
}
