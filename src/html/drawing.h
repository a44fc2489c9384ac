#pragma once

#include <QFont>
#include <QImage>
#include <QRect>
#include <vector>

class QDataStream;
class QPainter;

/// What a page consists of once it is laid out: boxes, lines, texts and pictures, in layout units. A plain value, quick
/// to paint and small to keep.
class Drawing {
public:
    enum class Side : quint8 { Left, Top, Right, Bottom }; ///< of its cell that a line runs along
    enum class Stroke : quint8 { Solid, Dashed, Dotted };

    void addFill(const QRect &box, QRgb colour);
    void addLine(const QRect &box, Side side, QRgb colour, Stroke stroke = Stroke::Solid);
    void addText(QPoint start, const QFont &font, QRgb colour, const QString &text); ///< `start` is on the baseline
    void addPicture(const QRect &box, const QImage &image);

    /// Paints what stands between two heights. Lines and the edges of boxes fall on whole dots of screens and pictures;
    /// paper takes them as they are.
    void paint(QPainter &painter, int top, int bottom) const;

    friend QDataStream &operator<<(QDataStream &out, const Drawing &drawing);
    friend QDataStream &operator>>(QDataStream &in, Drawing &drawing);

private:
    struct Fill {
        QRect box;
        QRgb colour;
    };
    struct Line {
        QRect box;
        QRgb colour;
        Side side;
        Stroke stroke;
    };
    struct Text {
        QPoint start;
        QRgb colour;
        int font;
        QString text;
    };
    struct Picture {
        QRect box;
        int image;
    };

    // Painted in this order. Nothing of a page lies on top of a text.
    std::vector<Fill> m_fills;
    std::vector<Line> m_lines;
    std::vector<Picture> m_pictures;
    std::vector<Text> m_texts;
    std::vector<QFont> m_fonts;
    std::vector<QImage> m_images;
};
