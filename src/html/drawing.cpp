#include "html/drawing.h"
#include <QDataStream>
#include <QPaintEngine>
#include <QPainter>
#include <algorithm>

namespace {

/// Boxes and lines on one device.
class Boxes {
public:
    explicit Boxes(QPainter &painter)
        : m_painter(painter), m_dots(painter.paintEngine()->type() == QPaintEngine::Raster)
    {
        painter.save();
        if (!m_dots)
            return;
        m_ratio = painter.device()->devicePixelRatio();
        m_toDots = painter.combinedTransform(); // with the scale of the screen
        painter.setWorldMatrixEnabled(false);
        painter.setViewTransformEnabled(false);
        painter.setRenderHint(QPainter::Antialiasing, false); // neighbours meet without a seam
    }
    ~Boxes() { m_painter.restore(); }

    QRect box(const QRect &units) const
    {
        if (!m_dots)
            return units;
        const QRectF exact = m_toDots.mapRect(QRectF(units));
        return {QPoint(qRound(exact.left()), qRound(exact.top())),
                QPoint(qRound(exact.right()) - 1, qRound(exact.bottom()) - 1)};
    }

    /// No line vanishes, and lines of one width look it: the thickness is rounded, and the side of the cell stays.
    QRect strip(const QRect &units, Drawing::Side side) const
    {
        if (!m_dots)
            return units;
        const bool upright = side == Drawing::Side::Left || side == Drawing::Side::Right;
        const int thickness = std::max(1, int((upright ? units.width() : units.height()) * m_toDots.m11() + 0.01));
        QRect dots = box(units);
        switch (side) {
        case Drawing::Side::Left:
            dots.setWidth(thickness);
            break;
        case Drawing::Side::Right:
            dots.setLeft(dots.right() + 1 - thickness);
            break;
        case Drawing::Side::Top:
            dots.setHeight(thickness);
            break;
        case Drawing::Side::Bottom:
            dots.setTop(dots.bottom() + 1 - thickness);
            break;
        }
        return dots;
    }

    void fill(const QRect &box, QRgb colour)
    {
        // Painters of screens with a scale still apply it here.
        m_painter.fillRect(QRectF(box.x() / m_ratio, box.y() / m_ratio, box.width() / m_ratio, box.height() / m_ratio),
                           QColor::fromRgba(colour));
    }

    void stroke(const QRect &strip, QRgb colour, Drawing::Stroke stroke)
    {
        if (stroke == Drawing::Stroke::Solid)
            return fill(strip, colour);
        if (strip.isEmpty()) // its dashes would never reach the end
            return;
        const bool across = strip.width() > strip.height();
        const int dash = std::min(strip.width(), strip.height()) * (stroke == Drawing::Stroke::Dashed ? 3 : 1);
        const int end = across ? strip.right() : strip.bottom();
        for (int at = across ? strip.left() : strip.top(); at <= end; at += 2 * dash)
            fill((across ? QRect(at, strip.y(), dash, strip.height()) : QRect(strip.x(), at, strip.width(), dash))
                     & strip,
                 colour);
    }

private:
    QPainter &m_painter;
    bool m_dots;
    QTransform m_toDots;
    double m_ratio = 1;
};

template <class Part> void write(QDataStream &out, const std::vector<Part> &parts)
{
    out << quint32(parts.size());
    if constexpr (std::is_trivially_copyable_v<Part>)
        out.writeRawData(reinterpret_cast<const char *>(parts.data()), int(parts.size() * sizeof(Part)));
    else
        for (const Part &part : parts)
            out << part;
}

template <class Part> void read(QDataStream &in, std::vector<Part> &parts)
{
    quint32 count = 0;
    in >> count;
    parts.resize(count);
    if constexpr (std::is_trivially_copyable_v<Part>)
        in.readRawData(reinterpret_cast<char *>(parts.data()), int(parts.size() * sizeof(Part)));
    else
        for (Part &part : parts)
            in >> part;
}

} // namespace

void Drawing::addFill(const QRect &box, QRgb colour)
{
    // Most cells are white and stand on white paper.
    const bool onPaper =
        std::none_of(m_fills.begin(), m_fills.end(), [&](const Fill &f) { return f.box.intersects(box); });
    if (colour != qRgb(255, 255, 255) || !onPaper)
        m_fills.push_back({box, colour});
}

void Drawing::addLine(const QRect &box, Side side, QRgb colour, Stroke stroke)
{
    // The borders of neighbours join to one line.
    const bool upright = side == Side::Left || side == Side::Right;
    if (stroke == Stroke::Solid)
        for (auto line = m_lines.rbegin(); line != m_lines.rend() && line < m_lines.rbegin() + 64; ++line) {
            if (line->side != side || line->colour != colour || line->stroke != stroke)
                continue;
            QRect &known = line->box;
            if (upright && known.x() == box.x() && known.width() == box.width() && known.bottom() + 1 == box.top()) {
                known.setBottom(box.bottom());
                return;
            }
            if (!upright && known.y() == box.y() && known.height() == box.height() && known.right() + 1 == box.left()) {
                known.setRight(box.right());
                return;
            }
        }
    m_lines.push_back({box, colour, side, stroke});
}

void Drawing::addText(QPoint start, const QFont &font, QRgb colour, const QString &text)
{
    const auto known = std::find(m_fonts.begin(), m_fonts.end(), font);
    const int place = int(known - m_fonts.begin());
    if (known == m_fonts.end())
        m_fonts.push_back(font);
    m_texts.push_back({start, colour, place, text});
}

void Drawing::addPicture(const QRect &box, const QImage &image)
{
    m_pictures.push_back({box, int(m_images.size())});
    m_images.push_back(image);
}

void Drawing::paint(QPainter &painter, int top, int bottom) const
{
    const auto isHere = [top, bottom](const QRect &box) { return box.top() < bottom && box.bottom() >= top; };
    // What reaches over several sheets, as the lines of a long table do, ends with each of them.
    const auto within = [top, bottom](QRect box) {
        box.setTop(std::max(box.top(), top));
        box.setBottom(std::min(box.bottom(), bottom - 1));
        return box;
    };
    {
        Boxes boxes(painter);
        for (const Fill &fill : m_fills)
            if (isHere(fill.box))
                boxes.fill(boxes.box(within(fill.box)), fill.colour);
        for (const Line &line : m_lines)
            if (isHere(line.box))
                boxes.stroke(boxes.strip(within(line.box), line.side), line.colour, line.stroke);
    }
    for (const Picture &picture : m_pictures)
        if (isHere(picture.box))
            painter.drawImage(picture.box, m_images[size_t(picture.image)]);

    int font = -1;
    for (const Text &text : m_texts) {
        if (text.start.y() <= top || text.start.y() > bottom)
            continue; // left out of the file, not only out of sight
        if (text.font != font)
            painter.setFont(m_fonts[size_t(font = text.font)]);
        painter.setPen(QColor::fromRgba(text.colour));
        painter.drawText(text.start, text.text);
    }
}

QDataStream &operator<<(QDataStream &out, const Drawing &d)
{
    write(out, d.m_fills);
    write(out, d.m_lines);
    write(out, d.m_pictures);
    write(out, d.m_fonts);
    write(out, d.m_images);
    out << quint32(d.m_texts.size());
    for (const Drawing::Text &text : d.m_texts)
        out << text.start << text.colour << text.font << text.text;
    return out;
}

QDataStream &operator>>(QDataStream &in, Drawing &d)
{
    read(in, d.m_fills);
    read(in, d.m_lines);
    read(in, d.m_pictures);
    read(in, d.m_fonts);
    read(in, d.m_images);
    quint32 count = 0;
    in >> count;
    d.m_texts.resize(count);
    for (Drawing::Text &text : d.m_texts)
        in >> text.start >> text.colour >> text.font >> text.text;
    return in;
}
