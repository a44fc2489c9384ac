#include "print/settings.h"
#include "base/polish.h"
#include "core/messages.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include <algorithm>
#include <array>

namespace {

IniStore printIni()
{
    return sharedIni("Print.ini");
}

constexpr std::array wideKinds = {212, 216, 217, 218, 259, 269};
constexpr std::array smallKinds = {212, 214, 216, 217, 218, 259, 269};

template <size_t n> bool isOneOf(int kind, const std::array<int, n> &kinds)
{
    return std::find(kinds.begin(), kinds.end(), kind) != kinds.end();
}

} // namespace

PageSettings LoadPrintSettings(int kind, const PageSettings &defaults)
{
    const IniStore store = printIni();
    const IniFile &ini = store.read();
    const QString section = PrintoutKindName(kind);
    const auto number = [&](const char *key, int byDefault, int least, int most) {
        return std::clamp(ini.readInteger(section, QString(key), byDefault), least, most);
    };

    PageSettings s = defaults;
    s.leftMargin = number("lewy_marg", s.leftMargin, 0, 100);
    s.topMargin = number("gorny_marg", s.topMargin, 0, 100);
    s.rightMargin = number("prawy_marg", s.rightMargin, 0, 100);
    s.bottomMargin = number("dolny_marg", s.bottomMargin, 0, 100);
    s.landscape = number("orientacja", s.landscape, 0, 1);
    s.fontName = ini.readString(section, u"font_styl", s.fontName);
    if (const qsizetype mark = s.fontName.indexOf(" CE"); mark >= 0)
        s.fontName.remove(mark, 3); // the Central European twin that older systems had
    s.fontSize = number("font_size", s.fontSize, 1, 100);
    s.colours.lightCell = number("bklightcell", s.colours.lightCell, 0, 4);
    s.colours.normalCell = number("bknormalcell", s.colours.normalCell, 0, 4);
    s.colours.darkCell = number("bkdarkcell", s.colours.darkCell, 0, 4);
    s.colours.table = number("bktable", s.colours.table, 0, 4);
    s.colours.noGreys = ini.readBool(section, u"nogreys", s.colours.noGreys);
    return s;
}

void SavePrintSettings(int kind, const PageSettings &s)
{
    IniStore store = printIni();
    if (!store.isOpen())
        return;
    const QString section = PrintoutKindName(kind);
    store.update([&](IniFile &ini) {
        ini.write(section, u"lewy_marg", s.leftMargin);
        ini.write(section, u"gorny_marg", s.topMargin);
        ini.write(section, u"prawy_marg", s.rightMargin);
        ini.write(section, u"dolny_marg", s.bottomMargin);
        ini.write(section, u"orientacja", int(s.landscape));
        ini.write(section, u"font_styl", s.fontName);
        ini.write(section, u"font_size", s.fontSize);
        ini.write(section, u"bklightcell", s.colours.lightCell);
        ini.write(section, u"bknormalcell", s.colours.normalCell);
        ini.write(section, u"bkdarkcell", s.colours.darkCell);
        ini.write(section, u"bktable", s.colours.table);
        ini.write(section, u"nogreys", s.colours.noGreys);
        ini.write(section, u"defaults", true);
    });
}

void ClearPrintSettings(int kind)
{
    IniStore store = printIni();
    if (store.isOpen())
        store.update([&](IniFile &ini) { ini.eraseSection(PrintoutKindName(kind)); });
}

void setGreysOfAllKinds(bool greys)
{
    printIni().update([=](IniFile &ini) {
        for (const QString &section : ini.sections()) {
            ini.write(section, u"defaults", greys);
            ini.write(section, u"nogreys", !greys);
        }
    });
}

void CheckOrientation(int kind, bool landscape)
{
    if (!landscape && isOneOf(kind, wideKinds))
        WarningMsg("Wydruk " + PolishUpperCase(PrintoutKindName(kind))
                   + " powinien być drukowany w orientacji poziomej.\r"
                     "Wydruk w orientacji pionowej może być nieczytelny.");
}

void CheckFontSize(int kind, int size)
{
    if (size > 10 && isOneOf(kind, smallKinds))
        WarningMsg(
            QString("Największa czcionka dozwolona dla wydruku %1 to 10.\rPrzy czcionce o podanym rozmiarze (%2) "
                    "wydruk może być nieczytelny.")
                .arg(PolishUpperCase(PrintoutKindName(kind)))
                .arg(size));
}
