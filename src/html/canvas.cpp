#include "html/canvas.h"
#include "base/errors.h"
#include "base/files.h"
#include "html/elements.h"
#include <QBuffer>
#include <QDir>
#include <QFileInfo>
#include <QFontMetricsF>
#include <QImageReader>
#include <QUrl>
#include <QXmlStreamReader>

using namespace litehtml;

namespace {

constexpr int unit = HtmlPage::unit;

Drawing &drawingOf(uint_ptr handle)
{
    return *reinterpret_cast<Drawing *>(handle);
}

QRgb colourOf(const web_color &c)
{
    return qRgba(c.red, c.green, c.blue, c.alpha);
}

/// Qt reads whatever file a drawing names as a picture or a style sheet of its own. False too for a packed one.
bool namesNoFile(const QByteArray &drawing)
{
    QXmlStreamReader xml(drawing);
    while (!xml.atEnd())
        if (xml.readNext() == QXmlStreamReader::ProcessingInstruction || xml.name() == u"image")
            return false;
    return !xml.hasError();
}

} // namespace

struct HtmlCanvas::Font {
    QFont font;
    QFontMetricsF metrics;
    QHash<QByteArray, int> widths; // most words of a page are on it many times
};

HtmlCanvas::HtmlCanvas(HtmlStyle style, QString folder) : m_style(std::move(style)), m_folder(std::move(folder))
{
}

HtmlCanvas::~HtmlCanvas() = default;

uint_ptr HtmlCanvas::create_font(const char *faces, int size, int weight, font_style italic, unsigned decoration,
                                 font_metrics *metrics)
{
    QFont font;
    QStringList families;
    for (const QString &face : QString::fromUtf8(faces).split(u','))
        families += face.trimmed().remove(u'"').remove(u'\'');
    font.setFamilies(families);
    font.setPixelSize(std::max(size, 1));
    font.setWeight(QFont::Weight(weight));
    font.setItalic(italic == fontStyleItalic);
    font.setUnderline(decoration & font_decoration_underline);
    font.setStrikeOut(decoration & font_decoration_linethrough);
    font.setOverline(decoration & font_decoration_overline);
    font.setHintingPreference(QFont::PreferNoHinting); // the same widths on every device

    auto made = std::make_unique<Font>(Font{font, QFontMetricsF(font), {}});
    if (metrics) {
        metrics->ascent = qRound(made->metrics.ascent());
        metrics->descent = qRound(made->metrics.descent());
        metrics->height = qRound(made->metrics.ascent() + made->metrics.descent() + made->metrics.leading());
        metrics->x_height = qRound(made->metrics.xHeight());
        metrics->draw_spaces = italic == fontStyleItalic || decoration;
    }
    const auto handle = reinterpret_cast<uint_ptr>(made.get());
    m_fonts[handle] = std::move(made);
    return handle;
}

void HtmlCanvas::delete_font(uint_ptr font)
{
    m_fonts.erase(font);
}

int HtmlCanvas::text_width(const char *text, uint_ptr handle)
{
    Font &font = *reinterpret_cast<Font *>(handle);
    const QByteArray key(text);
    const auto known = font.widths.constFind(key);
    if (known != font.widths.constEnd())
        return *known;
    return font.widths[key] = qRound(font.metrics.horizontalAdvance(QString::fromUtf8(text)));
}

void HtmlCanvas::draw_text(uint_ptr drawing, const char *text, uint_ptr handle, web_color color, const position &at)
{
    const Font &font = *reinterpret_cast<Font *>(handle);
    drawingOf(drawing).addText({at.x, at.bottom() - qRound(font.metrics.descent())}, font.font, colourOf(color),
                               QString::fromUtf8(text));
}

int HtmlCanvas::pt_to_px(int pt) const
{
    return qRound(pt * 96.0 / 72 * unit);
}

int HtmlCanvas::get_default_font_size() const
{
    return qRound(m_style.fontSize * 96 / 72 * unit);
}

const char *HtmlCanvas::get_default_font_name() const
{
    return m_style.fontName.constData();
}

void HtmlCanvas::get_image_size(const char *source, const char *, size &size)
{
    const QImage &image = picture(QString::fromUtf8(source));
    size.width = qRound(image.width() / image.devicePixelRatio() * unit);
    size.height = qRound(image.height() / image.devicePixelRatio() * unit);
}

void HtmlCanvas::draw_background(uint_ptr drawing, const background_paint &paint)
{
    const position &box = paint.clip_box;
    if (paint.color.alpha)
        drawingOf(drawing).addFill({box.x, box.y, box.width, box.height}, colourOf(paint.color));
    if (paint.image.empty())
        return;
    if (const QImage &image = picture(QString::fromStdString(paint.image)); !image.isNull())
        drawingOf(drawing).addPicture(
            {paint.position_x, paint.position_y, paint.image_size.width, paint.image_size.height}, image);
}

void HtmlCanvas::draw_borders(uint_ptr drawing, const borders &b, const position &box, bool)
{
    using Side = Drawing::Side;
    const auto draw = [&](const border &border, const QRect &strip, Side side) {
        if (border.width > 0 && border.style > border_style_hidden)
            drawingOf(drawing).addLine(strip, side, colourOf(border.color),
                                       border.style == border_style_dotted       ? Drawing::Stroke::Dotted
                                           : border.style == border_style_dashed ? Drawing::Stroke::Dashed
                                                                                 : Drawing::Stroke::Solid);
    };
    draw(b.top, {box.x, box.y, box.width, b.top.width}, Side::Top);
    draw(b.bottom, {box.x, box.bottom() - b.bottom.width, box.width, b.bottom.width}, Side::Bottom);
    draw(b.left, {box.x, box.y, b.left.width, box.height}, Side::Left);
    draw(b.right, {box.right() - b.right.width, box.y, b.right.width, box.height}, Side::Right);
}

void HtmlCanvas::draw_list_marker(uint_ptr drawing, const list_marker &marker)
{
    drawingOf(drawing).addFill({marker.pos.x, marker.pos.y, marker.pos.width, marker.pos.height},
                               colourOf(marker.color));
}

void HtmlCanvas::get_client_rect(position &client) const
{
    client = position(0, 0, viewport.width(), viewport.height());
}

void HtmlCanvas::get_media_features(media_features &media) const
{
    media.type = media_type_print;
    media.width = media.device_width = viewport.width();
    media.height = media.device_height = viewport.height();
    media.color = 8;
    media.resolution = 96 * unit;
}

void HtmlCanvas::split_text(const char *text, const std::function<void(const char *)> &onWord,
                            const std::function<void(const char *)> &onSpace)
{
    document_container::split_text(
        text,
        [&onWord](const char *word) {
            for (const QString &part : breakableParts(QString::fromUtf8(word)))
                onWord(part.toUtf8().constData());
        },
        onSpace);
}

void HtmlCanvas::transform_text(std::string &text, text_transform transform)
{
    const QString given = QString::fromStdString(text);
    if (transform == text_transform_uppercase)
        text = given.toUpper().toStdString();
    else if (transform == text_transform_lowercase)
        text = given.toLower().toStdString();
    else if (transform == text_transform_capitalize && !given.isEmpty())
        text = (given.left(1).toUpper() + given.mid(1)).toStdString();
}

std::shared_ptr<element> HtmlCanvas::create_element(const char *tag, const string_map &,
                                                    const std::shared_ptr<document> &document)
{
    return createPageElement(tag, document);
}

const QImage &HtmlCanvas::picture(const QString &source)
{
    const auto known = m_pictures.constFind(source);
    if (known != m_pictures.constEnd())
        return *known;

    QByteArray bytes;
    if (source.startsWith("data:"))
        bytes = QByteArray::fromBase64(source.mid(source.indexOf(u',') + 1).toLatin1());
    else if (const QString file = allowedFile(source); !file.isEmpty())
        try {
            bytes = readFile(file);
        } catch (const Error &) { // a page without its picture is still one
        }
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer);
    const bool drawing = reader.format().startsWith("svg");
    if (drawing && !namesNoFile(bytes))
        return m_pictures[source] = {};
    constexpr int sharper = 6; // drawings are painted large enough for paper
    if (drawing)
        reader.setScaledSize(reader.size() * sharper);
    QImage image = reader.read();
    constexpr int asOneElement = 50; // bytes: a few kilobytes become a hundred megabytes, and a page can have many
    spend(image.sizeInBytes() / asOneElement);
    image.setDevicePixelRatio(drawing ? sharper : 1);
    return m_pictures[source] = image;
}

/// The file that a page names, when it lies beside the page or among the pictures it may show; else nothing.
QString HtmlCanvas::allowedFile(const QString &source) const
{
    const QString name = QUrl(source).isLocalFile() ? QUrl(source).toLocalFile() : QString(source).replace(u'\\', u'/');
    for (const QString &folder : QStringList(m_folder) + m_style.pictureFolders) {
        const QString root = QFileInfo(folder).canonicalFilePath();
        const QFileInfo file(QDir(folder), name);
        if (!root.isEmpty() && file.canonicalFilePath().startsWith(root + u'/')) // "" when missing
            return file.filePath();
    }
    return {};
}
