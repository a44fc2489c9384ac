#pragma once

#include "print/html.h"
#include <array>

/// The cell fills that pages name. The fixed ones are the five colours of the palette: official forms use them. The
/// others follow the settings of the printout.
enum CellBg {
    NoBg,
    FixedBgWhite,
    FixedBgLight,
    FixedBgGrey,
    FixedBgDark,
    FixedBgBlack,
    FixedBgShade, ///< the same as FixedBgDark
    CellBgWhite,
    CellBgLight,
    CellBgNormal,
    CellBgDark,
    CellBgBlack,
    CellBgTable, ///< lines of the table
    CellBgLine, ///< dark instead of black without grey shades
};

/// What colour each fill has in one printout.
struct PageColours {
    std::array<QString, 5> palette = {"#ffffff", "#ececec", "#dcdcdc", "#bcbcbc", "#000000"}; ///< white to black
    // Places in the palette.
    int lightCell = 1;
    int normalCell = 2;
    int darkCell = 3;
    int table = 0;
    bool noGreys = false; ///< white cells and dark lines, whatever the four above say

    QString colour(CellBg fill) const; ///< "#ececec"
    Html attribute(CellBg fill) const; ///< " bgcolor=#ececec ", nothing for NoBg
    bool operator==(const PageColours &) const = default;
};

/// The five colours as the installation has them set; what is no colour there gives way to the program's own.
std::array<QString, 5> HtmlPalette();
void setHtmlPalette(const std::array<QString, 5> &palette);
