#pragma once

#include "html/drawing.h"
#include <QStringList>

struct Extents;

/// How pages are set where they don't say otherwise, and which pictures they may show besides those in their folder.
struct HtmlStyle {
    QByteArray fontName = "Arial";
    double fontSize = 10; ///< points
    QStringList pictureFolders;
};

/// One page file, laid out for paper and painted with QPainter. Screen, printer and PDF show the same lines at the same
/// places. It loads nothing from the network.
///
/// All measures are pixels of 1/96 inch: a painter for paper is scaled to them.
class HtmlPage {
public:
    static constexpr int unit = 8; ///< the layout is exact to this part of a pixel

    HtmlPage() = default;
    HtmlPage(const QByteArray &file, const QString &folder, const HtmlStyle &style = {});
    static HtmlPage load(const QString &fileName, const HtmlStyle &style = {}); ///< throws when it can't be read

    /// Lays the page out for sheets with this much room inside their margins. Sheets end between the rows of tables and
    /// the lines of text, and begin with the THEAD of the table that they continue; "page-break-before" and "-after:
    /// always" and "page-break-inside: avoid" hold, and "page-break-before: avoid" for rows of tables. A page that is a
    /// little too tall for one sheet is shrunk to fit it, and one that is too wide for any is shrunk to the width.
    void layOut(QSizeF room);
    int sheetCount() const { return int(m_sheets.size()); }
    /// Paints what stands on a sheet, from 0, with the corner of its room at the painter's origin.
    void paintSheet(QPainter &painter, int sheet) const;
    double scale() const { return m_scale; } ///< below 1 when the page was shrunk
    double height() const; ///< of the whole page as painted

    // A page that is laid out can be put aside and painted later; it can't be laid out again then.
    friend QDataStream &operator<<(QDataStream &out, const HtmlPage &page);
    friend QDataStream &operator>>(QDataStream &in, HtmlPage &page);

private:
    /// A stretch of the page from top to bottom, in layout units.
    struct Strip {
        int top = 0, bottom = 0;
        int height() const { return bottom - top; }
    };
    struct Sheet {
        int top; ///< where it begins
        Strip head; ///< what it repeats above that
    };
    friend struct Extents;
    void breakIntoSheets(const Extents &extents, int room);

    QByteArray m_file;
    QString m_folder;
    HtmlStyle m_style;
    // Laid out
    Drawing m_drawing;
    double m_scale = 1;
    int m_height = 0; // layout units
    std::vector<Sheet> m_sheets;
};

/// All sheets of a page file one below the other, as they come out of a printer.
QImage pageImage(const HtmlPage &page, QSizeF paper, double margin, double zoom);
