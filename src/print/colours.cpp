/*
 * Turns a cell fill into a colour or a cell attribute for one printout, and reads and stores the
 * five palette colours in the program settings.
 */
#include "print/colours.h"
#include "core/settings.h"
#include <QRegularExpression>
#include <algorithm>

QString PageColours::colour(CellBg fill) const
{
    // Without greys the place is ignored and white answers; otherwise it is held to 0..4, so a
    // place of 7 gives black instead of reading past the array.
    const auto cell = [this](int place) { return palette[noGreys ? 0 : size_t(std::clamp(place, 0, 4))]; };
    switch (fill) {
    case NoBg:
        return {};
    case FixedBgWhite:
    case CellBgWhite:
        return palette[0];
    case FixedBgLight:
        return palette[1];
    case FixedBgGrey:
        return palette[2];
    case FixedBgDark:
    case FixedBgShade:
        return palette[3];
    case FixedBgBlack:
    case CellBgBlack:
        return palette[4];
    case CellBgLight:
        return cell(lightCell);
    case CellBgNormal:
        return cell(normalCell);
    case CellBgDark:
        return cell(darkCell);
    case CellBgTable:
        return noGreys ? palette[3] : cell(table);
    case CellBgLine:
        return palette[noGreys ? 3 : 4];
    }
    return {};
}

Html PageColours::attribute(CellBg fill) const
{
    return fill == NoBg ? Html() : Html::markup(" bgcolor=" + colour(fill) + " ");
}

static const QString section = "Wydruki HTML";
static const QString keys[] = {"White", "LightGrey", "Grey", "DarkGrey", "Black"};

std::array<QString, 5> HtmlPalette()
{
    static const QRegularExpression colour("^#[0-9A-Fa-f]{6}$");
    std::array<QString, 5> palette = PageColours().palette;
    // A value that isn't "#" and six hex digits after trimming, such as "#fff", leaves the
    // built-in colour standing in its place.
    for (size_t i = 0; i < palette.size(); ++i)
        if (const QString set = ProgIniReadString(section, keys[i], palette[i]).trimmed(); colour.match(set).hasMatch())
            palette[i] = set;
    return palette;
}

void setHtmlPalette(const std::array<QString, 5> &palette)
{
    // The comparison is with the colours in effect, built-in ones included, so an unchanged
    // palette writes no keys.
    if (palette == HtmlPalette())
        return;
    programIni().update([&](IniFile &ini) {
        for (size_t i = 0; i < palette.size(); ++i)
            ini.write(section, keys[i], palette[i]);
    });
}
