#pragma once

#include "base/row.h"
#include "print/forms/formtable.h"
#include "tax/declaration.h"

/// How the pages of a form look, apart from what stands on them.
struct FormLook {
    const char *file; ///< how the names of their files begin: "_v7"
    int pages;
    void (*styles)(PageText &page, const QString &borderColour, bool compact);
    bool compact = false;
    int boxHeight = 20; ///< of the values, in pixels
    const char *title = "%1 / %2"; ///< "VAT-7(14) / 1"; %3 is the number of pages
    bool tag = true; ///< the small box with the form's symbol and the page's number below
};

/// A box whose label stands above its value. Boxes of a row without `to` share the width. In `headBoxes` one without a
/// name is a word between the others: "LUB".
struct FormBox {
    QByteArray name;
    Html label;
    int to = 0;
    std::optional<Html> content = {}; ///< in place of the value of that name
    const char *css = nullptr; ///< of the value, where it is not that of texts
    CellBg bg = CellBgWhite;
    bool right = false; ///< the value stands there, not in the middle
};

/// What stands over one or more columns of a grid, and how many rows it reaches down.
struct GridTitle {
    template <size_t n>
    GridTitle(const char (&markup)[n], int columnCount = 1, int rowCount = 1) // NOLINT
        : GridTitle(Html(markup), columnCount, rowCount)
    {
    }
    GridTitle(Html content, int columnCount = 1, int rowCount = 1) // NOLINT
        : text(std::move(content)), columns(columnCount), rows(rowCount)
    {
    }

    Html text;
    int columns, rows;
};

/// A page of an official form, written from top to bottom in the words that such forms are made of.
///
/// Boxes are called by their names in the form's box list, which gives them their numbers: "{Vs_razem}" in a text is
/// the number of that box. A box that the variant lacks prints nothing, with its row. The values are those of a row, by
/// the same names; an empty row gives the blank form. A form without a list has any box, and its labels hold the
/// numbers.
class FormPage {
public:
    FormPage(Printout &printout, int document, const FormVariant &form, const FormLook &look, int number, Row values);

    const FormVariant &form() const { return m_form; }
    int edition() const { return m_form.edition; }
    bool has(const QByteArray &box) const { return !box.isEmpty() && (!m_form.boxes || m_form.boxes->has(box)); }
    /// The text of this form's edition: the last one that is not for a later edition.
    Html pick(std::initializer_list<std::pair<int, Html>> byEdition) const;

    // Headings and texts
    /// The form's symbol, and its title in the middle below; `space` follows, in pixels.
    void title(const Html &title, int space = 0);
    /// "C. ROZLICZENIE ...", after a heavy line. The remark follows on the same line, the unit ("zł, gr") stands above
    /// the amounts.
    void section(const Html &title, const Html &remark = {}, const Html &unit = {});
    void group(const Html &title, const std::vector<Html> &columns = {}); ///< "D.1 PRZENIESIENIA"
    void columns(const std::vector<Html> &titles, const Html &remark = {}); ///< over the last columns of amounts
    void text(const Html &text, const Html &unit = {});
    void texts(const Html &left, const Html &right);
    /// "Podstawa prawna:" and the like, each with its text.
    void legal(const std::vector<std::pair<Html, Html>> &items, CellBg bg = CellBgWhite);
    void gap(int height); ///< between tables
    // Under the tables, in type of the size
    void footnote(const QString &size, const Html &text);
    void footnoteHeading(const QString &size, const Html &text);

    // What the next row of boxes has that others have not: `p.height(28).boxes(...)`
    FormPage &height(int pixels); ///< of its values
    FormPage &heavy(const char *sides = "LTR"); ///< a heavy frame on these sides (LTRB) of its last box
    FormPage &indent(int width = 5);
    FormPage &after(const Html &text); ///< stands behind its values, in normal type: " %"

    /// The next rows of boxes are about one thing of several, whose number stands beside them; 0 ends it.
    void item(int number);

    // Rows of amounts. `base` and `tax` are the two columns of boxes.
    void numberRows(int next) { m_row = next; } ///< 0: rows without numbers
    void tax(const Html &label, const char *base, const char *tax = nullptr);
    void sub(const Html &label, const char *base, const char *tax = nullptr); ///< "2a.", of the row before
    /// An amount of which the taxpayer says what it is for, in the box before it.
    void described(const Html &label, const char *kind, const char *amount);
    void total(const Html &comment, const char *base, const char *tax);
    void amount(const Html &label, const char *box) { amount(label, {}, box); }
    void amount(const Html &label, const Html &comment, const char *box);
    /// An amount of two rows: the number beside the label, the value beside the comment.
    void result(const Html &label, const Html &comment, const char *box, const char *base = nullptr);
    /// Boxes side by side that an amount is made of.
    void parts(const Html &lead, std::vector<FormBox> boxes);
    void showGrosze(bool show) { m_grosze = show; } ///< amounts are whole zloty otherwise

    // Grids: rows of boxes under common headings.
    //
    //     p.grid({23, 49, 75, 100});
    //     p.titles({"Źródło przychodów", "Przychód", {"Dochód / strata", 2}});
    //     p.gridRow("1. Najem", "N_przychod N_dochod N_strata");

    /// Its columns end there, in percent of the width; it holds until the next one.
    void grid(std::vector<int> columnEnds);
    void titles(const std::vector<GridTitle> &titles);
    void units(const std::vector<Html> &units); ///< under the titles; the last one stands over all columns left
    void letters(); ///< a, b, c ... over the columns that no title reaches into
    /// Boxes named as in a box list ("D_p*6 D_razem"), "-" for a cell without one. With as many as there are columns
    /// the row has no label; a row of which the variant has no box is left out.
    void gridRow(const Html &label, const QString &boxes);
    void gridAside(const Html &content, int rows); ///< makes one cell of the last column of the next rows

    // Boxes with a label
    void boxes(std::vector<FormBox> boxes);
    /// In a small table of their own, above the sections. `lead` stands to their left ("za", "W ROKU PODATKOWYM"),
    /// `tail` to their right, after where the last of them ends.
    void headBoxes(std::vector<FormBox> boxes, const QString &width, std::optional<FormCell> lead = {},
                   const char *align = "", std::optional<FormCell> tail = {});
    void ticks(std::vector<FormBox> boxes, const Html &question = {}); ///< numbers above check marks
    /// Name, telephone, date and the place to sign.
    void signature(const Html &date = "Data wypełnienia (dzień-miesiąc-rok)");
    void address(const QByteArray &prefix = {}); ///< the boxes of "address" in the list, or of "seat.address"

    // Contents of boxes
    Html value(const QByteArray &box) const;
    Html column(const QByteArray &name) const; ///< of the row, without a box of its own
    Html check(const Html &text, bool marked) const;
    Html tick(const QByteArray &column, const Html &text) const { return check(text, m_values[column].asBoolean()); }
    /// Check marks of which the box's value marks one: its number from 0, or yes for the first and no for the second.
    Html choice(const QByteArray &box, const std::vector<Html> &options, int blanks = 5) const;
    Html yesNo(const QByteArray &box, int blanks = 11) const { return choice(box, {"1. tak", "2. nie"}, blanks); }

    // For what has no word of its own
    void row(std::vector<FormCell> cells); ///< of the page's table, after the margin that every row begins with
    void fullRow(std::vector<FormCell> cells) { m_table.row(std::move(cells)); } ///< without the margin
    void heavyLine(); ///< between sections
    /// A cell with the box, or an empty shaded one when the variant lacks it.
    FormCell amountBox(int to, const QByteArray &box, const char *lines) const;
    FormCell shaded(int to, const char *lines, const Html &content) const; ///< a cell of the form's background
    void closeTable();
    Page &page() { return m_page; }
    const Row &values() const { return m_values; }
    Html fill(const Html &text) const; ///< puts the numbers of boxes into a text
    Html numbered(const QByteArray &box, const Html &label) const;

    /// Writes what is open and the tag with the page's number, and saves. Answers the file's name.
    QString save();

private:
    struct NextRow {
        int height = 0;
        const char *heavy = "";
        int indent = 0;
        Html after = {};
    };
    NextRow takeNext(); ///< what was said of the row that is written now
    QVariant read(const QByteArray &box) const;
    FormCell amountBox(int to, const QByteArray &box, const char *lines, const NextRow &row) const;
    /// The cells of such boxes, those of the labels and those of the values below, from `from` on.
    std::pair<std::vector<FormCell>, std::vector<FormCell>> labelled(const std::vector<FormBox> &boxes, int from,
                                                                     int height) const;
    FormCell unitCell(int to, const Html &unit, const char *lines) const;
    std::vector<int> openColumns(); ///< where those of the grid's next row end that no cell from above reaches into
    void gridCells(const Html &label, std::vector<FormCell> cells); ///< places them

    Page m_page;
    FormVariant m_form;
    FormLook m_look;
    int m_number;
    Row m_values;
    FormTable m_table;
    int m_row = 0;
    char m_sub = 'a';
    Html m_item; ///< until it is written
    bool m_inItem = false;
    bool m_grosze = false;
    NextRow m_next;
    std::vector<int> m_grid; ///< where its columns end
    std::map<int, int> m_reached; ///< how many rows a cell from above still reaches into, by the column's end
    Html m_aside;
    int m_asideRows = 0;
};

/// Writes a page of a declaration as the document of that number and answers the file's name.
using FormPageWriter = QString(Printout &printout, int document, const Declaration &print);

Html blanks(int count); ///< "&nbsp;&nbsp;..."
Html zlotyAndGrosze(int gap = 7); ///< the unit above such amounts
