#pragma once

#include <QList>
#include <QStringList>
#include <functional>

/// The table that a fixed-asset document is: rows of headings with their values below, inside a thick frame. It gives
/// the text of the document's layout, a line for each cell, so that users can read and change it:
///
///     AssetFormTable form({50, 30});
///     form.header("KARTA", "KS", 1, {{"Numer", "#ST_Nr_kolejny#"}});
///     form.fields({{"Nazwa", "#ST_Nazwa#", 2}, {"Symbol", "#ST_Numer_KŚT#"}});
///     return form.lines();
class AssetFormTable {
public:
    explicit AssetFormTable(const QList<int> &widths); ///< percent of each column but the last, which takes the rest

    struct Cell {
        QString heading;
        QString value;
        int columns = 1;
        QString align = {};
    };

    /// The firm's name at the left over `firmColumns`, the document's code at the right; between them the title, and
    /// under it `cells`. `underCode` is for the last column.
    void header(const QString &title, const QString &code, int firmColumns, const QList<Cell> &cells,
                int codeColumns = 1, const QString &underCode = {});
    void fields(const QList<Cell> &cells, int height = 50); ///< headings, below them the values in bold
    void texts(const QList<Cell> &cells, int height = 50); ///< the same for long texts, in small print
    void signatures(const QList<Cell> &cells); ///< headings over empty room
    void section(const QString &title); ///< over the whole width
    void headings(const QList<Cell> &cells); ///< of a list
    void entries(const QList<Cell> &cells); ///< a row of it
    void command(const QString &line); ///< of the layout: "#LOOP ŚT - części#"
    /// What is told of each track of depreciation; that of the tax track only where it differs. `condition` is the tag
    /// that says so, without its marks; `block` gets the end of the names of the track's tags, "" or "_P".
    void perTrack(const QString &condition, const std::function<void(const QString &end)> &block);

    QStringList lines() const; ///< with the style sheet
    QStringList rows(bool toEnd = false) const; ///< alone: they go on with another table

private:
    struct Placed {
        QString markup; ///< between the tags of the cell
        QString fill;
        int columns = 1;
        int rows = 1;
        int height = 0;
        QString align = {};
    };
    struct Row {
        QString command;
        QList<Placed> cells;
        bool begins = false; ///< a part of the form
        bool inside = false; ///< between firm and code
    };
    void add(QList<Placed> cells, bool begins);
    QString cellLine(const Row &row, qsizetype cell, bool last) const;

    QList<int> m_widths;
    QList<Row> m_rows;
};
