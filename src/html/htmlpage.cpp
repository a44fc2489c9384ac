#include "html/htmlpage.h"
#include "base/errors.h"
#include "html/canvas.h"
#include "html/markup.h"
#include <QDataStream>
#include <QFile>
#include <QFileInfo>
#include <QImage>
#include <QPainter>
#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr int unit = HtmlPage::unit;

/// A little too tall for one sheet: up to this much is shrunk rather than cut.
constexpr double mostShrink = 0.85;

/// What browsers do by themselves.
constexpr char masterStyles[] = R"(
html, body, div, p, center, form, h1, h2, h3, h4, h5, h6, ul, ol, hr, pre, blockquote, address { display: block }
head, style, title, script, meta, link, noscript { display: none }
table { display: table; border-spacing: 2px }
tr { display: table-row }
thead { display: table-header-group }
tbody { display: table-row-group }
tfoot { display: table-footer-group }
td, th { display: table-cell; padding: 1px; vertical-align: middle }
th { font-weight: bold; text-align: center }
caption { display: table-caption; text-align: center }
li { display: list-item }
ul, ol { margin: 1em 0; padding-left: 40px }
p { margin: 1em 0 }
h1 { font-size: 2em; margin: 0.67em 0; font-weight: bold }
h2 { font-size: 1.5em; margin: 0.83em 0; font-weight: bold }
h3 { font-size: 1.17em; margin: 1em 0; font-weight: bold }
h4 { margin: 1.33em 0; font-weight: bold }
hr { border: 1px inset #808080; margin: 8px 0 }
b, strong { font-weight: bold }
i, em { font-style: italic }
u, ins { text-decoration: underline }
s, strike, del { text-decoration: line-through }
small { font-size: smaller }
big { font-size: larger }
tt, code, pre { font-family: monospace }
pre { white-space: pre }
nobr { display: inline-block; white-space: nowrap }
sup { display: inline-block; font-size: 70%; vertical-align: top }
sub { display: inline-block; font-size: 70%; vertical-align: bottom }
center { text-align: center }
center > table { margin-left: auto; margin-right: auto }
br, img { display: inline-block }
img[align=absmiddle] { vertical-align: middle }
)";

litehtml::context &styles()
{
    static litehtml::context context = [] {
        litehtml::context made;
        made.load_master_stylesheet(
            scaledMarkup("<style>" + QString(masterStyles) + "</style", unit).mid(7).chopped(7).constData());
        return made;
    }();
    return context;
}

/// What of a page no sheet may cut, and how far down the page reaches: floating tables stand below its own height.
struct Extents {
    struct Block {
        int top, bottom;
    };
    std::vector<Block> blocks;
    int lowest = 0;
    int tallest; ///< cells up to this height stay in one piece

    /// Answers whether there is a table cell in the element or the element is one.
    bool collect(const litehtml::element::ptr &element, int top)
    {
        if (element->skip() || element->get_display() == litehtml::display_none)
            return false;
        const int contentTop = top + element->get_position().y;
        const int contentBottom = contentTop + element->get_position().height;
        const Block own{contentTop - element->padding_top() - element->border_top(),
                        contentBottom + element->padding_bottom() + element->border_bottom()};
        const size_t before = blocks.size();
        bool holdsCell = false;
        for (size_t i = 0; i < element->get_children_count(); ++i)
            holdsCell |= collect(element->get_child(int(i)), contentTop);

        const bool leaf = element->get_children_count() == 0;
        const bool cell = element->get_display() == litehtml::display_table_cell;
        if ((!leaf && !cell) || own.bottom <= own.top)
            return holdsCell || cell;
        lowest = std::max(lowest, own.bottom);
        if (leaf) {
            blocks.push_back(own);
        } else if (own.bottom - own.top < tallest && !holdsCell) {
            blocks.resize(before);
            blocks.push_back(own);
        }
        return holdsCell || cell;
    }
};

} // namespace

HtmlPage::HtmlPage(const QByteArray &file, const QString &folder, const HtmlStyle &style)
    : m_file(file), m_folder(folder), m_style(style)
{
}

HtmlPage HtmlPage::load(const QString &fileName, const HtmlStyle &style)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        throw Error(ErrorKind::FileError, fileName + ": " + file.errorString());
    return HtmlPage(file.readAll(), QFileInfo(fileName).path(), style);
}

void HtmlPage::layOut(QSizeF room)
{
    HtmlCanvas canvas(m_style, m_folder); // outlives the document, which gives its fonts back
    const QByteArray text = scaledMarkup(decodePage(m_file), unit);
    const auto document = litehtml::document::createFromUTF8(text.constData(), &canvas, &styles());
    const auto render = [&](int width) {
        canvas.viewport = QSize(width, int(room.height() * unit));
        return document->render(width);
    };

    const int width = int(room.width() * unit);
    int taken = render(width);
    if (taken > width)
        taken = std::max(taken, render(taken));
    m_scale = taken > width ? double(width) / taken : 1;

    const auto sheet = [&] { return int(room.height() * unit / m_scale); };
    Extents extents{{}, 0, sheet() / 2};
    extents.collect(document->root(), 0);
    m_height = extents.lowest;
    m_starts = {0};
    if (m_height > sheet() && sheet() >= m_height * mostShrink) {
        // Shrunk to the height, the page gets as much wider: it still fills the paper.
        m_scale *= double(sheet()) / m_height;
        render(int(width / m_scale));
    } else {
        std::vector<Extents::Block> &blocks = extents.blocks;
        std::sort(blocks.begin(), blocks.end(), [](auto a, auto b) { return a.bottom > b.bottom; });
        while (m_starts.back() + sheet() < m_height) {
            int end = m_starts.back() + sheet();
            for (const Extents::Block &block : blocks) // from the lowest: an earlier end may cut another block
                if (block.top < end && end < block.bottom && block.top > m_starts.back())
                    end = block.top;
            m_starts.push_back(end);
        }
    }
    m_drawing = {};
    document->draw(reinterpret_cast<litehtml::uint_ptr>(&m_drawing), 0, 0, nullptr);
}

void HtmlPage::paintSheet(QPainter &painter, int sheet) const
{
    const int top = m_starts[size_t(sheet)];
    const int bottom = sheet + 1 < sheetCount() ? m_starts[size_t(sheet) + 1] : std::numeric_limits<int>::max();
    painter.save();
    painter.scale(m_scale / unit, m_scale / unit);
    painter.translate(0, -top);
    m_drawing.paint(painter, top, bottom);
    painter.restore();
}

double HtmlPage::height() const
{
    return m_height * m_scale / unit;
}

QDataStream &operator<<(QDataStream &out, const HtmlPage &page)
{
    return out << page.m_drawing << page.m_scale << page.m_height
               << QList<int>(page.m_starts.begin(), page.m_starts.end());
}

QDataStream &operator>>(QDataStream &in, HtmlPage &page)
{
    QList<int> starts;
    in >> page.m_drawing >> page.m_scale >> page.m_height >> starts;
    page.m_starts.assign(starts.begin(), starts.end());
    return in;
}

QImage pageImage(const HtmlPage &page, QSizeF paper, double margin, double zoom)
{
    constexpr double gap = 12;
    const int count = page.sheetCount();
    QImage image(qCeil(paper.width() * zoom), qCeil((paper.height() * count + gap * (count - 1)) * zoom),
                 QImage::Format_RGB32);
    image.fill(Qt::gray);
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    painter.scale(zoom, zoom);
    for (int sheet = 0; sheet < count; ++sheet) {
        painter.fillRect(QRectF(QPointF(), paper), Qt::white);
        painter.save();
        painter.translate(margin, margin);
        page.paintSheet(painter, sheet);
        painter.restore();
        painter.translate(0, paper.height() + gap);
    }
    return image;
}
