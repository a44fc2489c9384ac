#pragma once

#include "base/row.h"
#include "print/forms/formtable.h"
#include "tax/boxes.h"

/// An official form in one of its variants.
struct Form {
    Html symbol; ///< "VAT-7K"
    Html version; ///< "(7)"
    int pages;
    int edition; ///< that its texts and boxes go by: VAT-7(13), VAT-7K(7) and VAT-7D(4) are all of the 13th
    char sister; ///< 'K' or 'D', 0 for the form itself
    const FormBoxes *boxes;
};

/// A box whose label stands above its value. Boxes of a row without `to` share the width.
struct FormBox {
    QByteArray name;
    Html label;
    int to = 0;
    std::optional<Html> content = {}; ///< in place of the value of that name
    const char *css = nullptr; ///< of the value, where it is not that of texts
    CellBg bg = CellBgWhite;
};

/// A page of an official form, written from top to bottom in the words that such forms are made of.
///
/// Boxes are called by their names in the form's box list, which gives them their numbers: "{Vs_razem}" in a text is
/// the number of that box. A box that the variant lacks prints nothing, with its row. The values are those of a row, by
/// the same names; an empty row gives the blank form.
class FormPage {
public:
    /// `page` has its head and body begun. `boxHeight` is that of the values, in pixels.
    FormPage(Page page, const Form &form, Row values, int boxHeight);

    const Form &form() const { return m_form; }
    int edition() const { return m_form.edition; }
    bool has(const QByteArray &box) const { return !box.isEmpty() && m_form.boxes->has(box); }
    /// The text of this form's edition: the last one that is not for a later edition.
    Html pick(std::initializer_list<std::pair<int, Html>> byEdition) const;

    // Headings and texts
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

    // Rows of amounts. `base` and `tax` are the two columns of boxes.
    void numberRows(int next) { m_row = next; } ///< 0: rows without numbers
    void tax(const Html &label, const char *base, const char *tax = nullptr);
    void sub(const Html &label, const char *base, const char *tax = nullptr); ///< "2a.", of the row before
    void total(const Html &comment, const char *base, const char *tax);
    void amount(const Html &label, const char *box) { amount(label, {}, box); }
    void amount(const Html &label, const Html &comment, const char *box);
    /// An amount of two rows: the number beside the label, the value beside the comment.
    void result(const Html &label, const Html &comment, const char *box, const char *base = nullptr);
    /// Boxes side by side that an amount is made of.
    void parts(const Html &lead, std::vector<FormBox> boxes);
    /// The next box has a heavy frame on these sides (LTRB).
    FormPage &heavy(const char *sides = "LTR");
    FormPage &indent(int width = 5);
    void showGrosze(bool show) { m_grosze = show; } ///< amounts are whole zloty otherwise

    // Boxes with a label
    void boxes(std::vector<FormBox> boxes, int height = 0);
    /// In a small table of their own, above the sections. `lead` stands to their left: "za", "W ROKU PODATKOWYM".
    void headBoxes(std::vector<FormBox> boxes, const QString &width, std::optional<FormCell> lead = {},
                   const char *align = "");
    void ticks(std::vector<FormBox> boxes, const Html &question = {}); ///< numbers above check marks
    void signature(); ///< name, telephone, date and the place to sign
    void address();

    // Contents of boxes
    Html value(const QByteArray &box) const;
    Html column(const QByteArray &name) const; ///< of the row, without a box of its own
    Html check(const Html &text, bool marked) const;
    Html tick(const QByteArray &column, const Html &text) const { return check(text, m_values[column].asBoolean()); }
    /// Check marks of which the box's value marks one: its number from 0, or yes for the first and no for the second.
    Html choice(const QByteArray &box, const std::vector<Html> &options, int blanks = 5) const;
    Html yesNo(const QByteArray &box, int blanks = 11) const { return choice(box, {"1. tak", "2. nie"}, blanks); }

    /// A row of the page's table, after the margin that every row begins with.
    void row(std::vector<FormCell> cells);
    void fullRow(std::vector<FormCell> cells) { m_table.row(std::move(cells)); } ///< without the margin
    void heavyLine(); ///< between sections
    /// A cell with the box, or an empty shaded one when the variant lacks it.
    FormCell amountBox(int to, const QByteArray &box, const char *lines);
    FormCell shaded(int to, const char *lines, const Html &content) const; ///< a cell of the form's background
    void closeTable();
    Page &page() { return m_page; }
    Html fill(const Html &text) const; ///< puts the numbers of boxes into a text
    Html numbered(const QByteArray &box, const Html &label) const;

    /// Writes what is open and the tag with the page's number, and saves. Answers the file's name.
    QString save(int number);

private:
    QVariant read(const QByteArray &box) const;
    /// The cells of such boxes, those of the labels and those of the values below, from `from` on.
    std::pair<std::vector<FormCell>, std::vector<FormCell>> labelled(const std::vector<FormBox> &boxes, int from,
                                                                     int height) const;
    QString frame(const QString &sides) const;
    FormCell unitCell(const Html &unit, const char *lines) const;

    Page m_page;
    Form m_form;
    Row m_values;
    FormTable m_table;
    int m_height;
    int m_row = 0;
    char m_sub = 'a';
    bool m_grosze = false;
    const char *m_heavy = "";
    int m_indent = 0;
};

Html blanks(int count); ///< "&nbsp;&nbsp;..."
Html zlotyAndGrosze(); ///< the unit above such amounts
