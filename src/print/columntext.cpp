#include "print/columntext.h"
#include <algorithm>

namespace {

constexpr int unit = 8; // pages are laid out to this part of a pixel, see html/htmlpage.h
constexpr double cellMargins = 5; // pixels beside the text, with the line of the cell

QFont fontOf(const PageSettings &settings, ColumnText::Letters letters)
{
    const int normal = qRound(settings.fontSize * 96 / 72.0 * unit);
    QFont font(settings.fontName);
    font.setPixelSize(letters == ColumnText::Small ? normal * 3 / 5 : normal);
    font.setBold(letters == ColumnText::Bold);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

} // namespace

ColumnText::ColumnText(const PageSettings &settings, double percent, Letters letters)
    : m_metrics(fontOf(settings, letters))
{
    setWidth(sheetWidth(settings) * percent / 100);
}

double ColumnText::sheetWidth(const PageSettings &settings)
{
    const int paper = settings.landscape ? 297 : 210;
    return (paper - settings.leftMargin - settings.rightMargin) * 96 / 25.4;
}

void ColumnText::setWidth(double width)
{
    m_width = (width - cellMargins) * unit;
    m_lineCounts.clear();
}

static bool isFigure(QChar sign)
{
    return sign >= u'0' && sign <= u'9';
}

static bool isBetweenWords(QChar sign)
{
    return sign == u' ' || sign == u'\n' || sign == u'\r';
}

/// Whether any figure takes the same room there; in some fonts "11" is narrower than "10".
bool ColumnText::areDigitsAlikeBeside(QChar sign)
{
    if (sign.unicode() >= m_digitsAlike.size())
        return false;
    Alike &alike = m_digitsAlike[sign.unicode()];
    if (alike == Unknown) {
        const auto width = [this](QChar one, QChar other) { return m_metrics.horizontalAdvance(QString(one) + other); };
        alike = Yes;
        for (char16_t figure = u'1'; alike == Yes && figure <= u'9'; ++figure)
            if (width(sign, figure) != width(sign, u'0') || width(figure, sign) != width(u'0', sign))
                alike = No;
    }
    return alike == Yes;
}

/// Each document has another number, and most of them the same width: a text that stands for all that are broken as
/// this one is.
QString ColumnText::shapeOf(const QString &text)
{
    if (std::ranges::none_of(text, isFigure) || !std::ranges::all_of(text, [this](QChar sign) {
            return isBetweenWords(sign) || areDigitsAlikeBeside(sign);
        }))
        return text;
    QString shape = text;
    std::ranges::replace_if(shape, isFigure, u'0');
    return shape;
}

double ColumnText::widthOf(const QString &word)
{
    const QString shape = shapeOf(word);
    const auto known = m_widths.constFind(shape);
    return known != m_widths.constEnd() ? *known : *m_widths.insert(shape, m_metrics.horizontalAdvance(shape));
}

void ColumnText::addWord(QString word, QStringList &lines, double &room)
{
    const double blank = lines.last().isEmpty() ? 0 : widthOf(QString(" "));
    if (const double width = widthOf(word) + blank; width <= room) {
        lines.last() += (blank > 0 ? " " : "") + word;
        room -= width;
        return;
    }
    if (!lines.last().isEmpty())
        lines.append(QString());
    room = m_width;
    while (widthOf(word) > room) { // wider than the column: broken where it ends
        int fitting = 1, most = int(word.size()); // the longest beginning that has room, found by halves
        while (fitting < most) {
            const int half = (fitting + most + 1) / 2;
            if (widthOf(word.left(half)) <= room)
                fitting = half;
            else
                most = half - 1;
        }
        if (fitting == word.size())
            break;
        for (int part = fitting; part > 1; --part) // "5013/07/2013" in front of its year
            if (word[part - 1] == u'/' || word[part - 1] == u'-') {
                fitting = part;
                break;
            }
        lines.last() = word.left(fitting);
        lines.append(QString());
        word.remove(0, fitting);
    }
    lines.last() = word;
    room -= widthOf(word);
}

QString ColumnText::wrap(const QString &text, int most)
{
    QStringList lines;
    QString plain = text.trimmed();
    plain.remove(u'\r');
    for (const QString &paragraph : plain.split(u'\n')) {
        lines.append(QString());
        double room = m_width;
        for (const QString &word : paragraph.split(u' ', Qt::SkipEmptyParts))
            addWord(word, lines, room);
    }
    return lines.mid(0, most).join(u'\n');
}

double ColumnText::widthOf(QChar sign)
{
    if (sign.unicode() >= signs)
        return m_metrics.horizontalAdvance(sign);
    double &width = m_signWidths[sign.unicode()];
    return width > 0 ? width : width = m_metrics.horizontalAdvance(sign);
}

double ColumnText::leastWidth(const QString &text)
{
    double longest = 0, word = 0;
    for (const QChar sign : text)
        longest = std::max(longest, word = isBetweenWords(sign) ? 0 : word + widthOf(sign));
    return longest / unit + cellMargins;
}

/// Most texts are so short that nobody need ask how the letters stand beside each other.
bool ColumnText::surelyFits(const QString &text)
{
    constexpr double reserve = 1.05;
    double width = 0;
    for (const QChar sign : text)
        width += sign == u'\n' ? m_width : widthOf(sign);
    return width * reserve <= m_width;
}

int ColumnText::lineCount(const QString &text)
{
    if (surelyFits(text))
        return 1;
    const QString shape = shapeOf(text);
    const auto known = m_lineCounts.constFind(shape);
    return known != m_lineCounts.constEnd() ? *known : *m_lineCounts.insert(shape, int(wrap(shape).count(u'\n')) + 1);
}
