#pragma once

#include "print/pin/pinflow.h"
#include "print/pin/pinsettings.h"
#include <QHash>
#include <memory>

struct PinLine {
    QString text;
    bool thin = false; ///< an empty one that only keeps its neighbours apart
};

/// Lines that stay on one page.
struct PinBlock {
    std::vector<PinLine> lines;
    std::shared_ptr<const std::vector<PinLine>> heading; ///< stands above it when it begins a page

    int height() const;
};

/// The sides of a table's cells that have a line.
struct PinBorders {
    bool top = false, bottom = false, left = false, right = false;
};
using PinStyles = QHash<QString, PinBorders>; ///< by class, in small letters

/// What a style sheet says about borders.
PinStyles pinStyles(const QString &css);

/// What a column of a table needs, in characters with the line or blank beside it.
struct PinColumn {
    int asked = 0; ///< its width on the page; 0: none
    int longest = 1; ///< its longest line
    int word = 1; ///< its longest word
};

/// The widths of all columns. One that is too narrow for its lines takes room from those that have too much; where none
/// has, lines will be broken. Throws when the words are wider than the page.
std::vector<int> columnWidths(const std::vector<PinColumn> &columns, int pageWidth, bool fillPage);

/// A table drawn with "-" and "|", a block for each row.
std::vector<PinBlock> pinTable(const GumboInternalNode &table, const PinStyles &styles, const PinSettings &settings);
