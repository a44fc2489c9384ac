#pragma once

#include "print/page.h"

/// A cell of a form's table. `to` is where it ends, in percent of the table's width; it begins where the cell before it
/// ended.
struct FormCell {
    int to = 100;
    Cell look; ///< its spans are set by the table, but for `rowspan`
    Html content = {};
    Html label = {}; ///< written above the content, as a box within the cell
    const char *css = "WartoscL"; ///< of the content of such a box; nothing: a text in its middle
};

/// A table of an official form, kept until it is whole. The grid of its columns follows from where its cells end, and
/// so do their spans; nobody counts columns.
class FormTable {
public:
    /// Throws when the cells, with those that reach down from above, don't fill the width.
    void row(std::vector<FormCell> cells);
    bool isEmpty() const { return m_rows.empty(); }
    /// Writes the table, `width` wide, and forgets it.
    void write(Page &page, const QString &width = "100%", const char *align = "");

private:
    struct Placed {
        int from;
        FormCell cell;
    };
    struct Above {
        int to;
        int rows; ///< that it still reaches down
    };
    std::vector<std::vector<Placed>> m_rows;
    std::map<int, Above> m_above; ///< cells that reach into the next row, by where they begin
};
