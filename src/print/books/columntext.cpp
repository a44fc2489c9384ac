#include "print/books/columntext.h"
#include <algorithm>

namespace {

constexpr int unit = 8; // pages are laid out to this part of a pixel, see html/htmlpage.h
constexpr double cellMargins = 5; // pixels beside the text, with the line of the cell

QFont smallFont(const PageSettings &settings)
{
    QFont font(settings.fontName);
    font.setPixelSize(qRound(settings.fontSize * 96 / 72.0 * unit) * 3 / 5); // xx-small
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

double sheetWidth(const PageSettings &settings)
{
    const int paper = settings.landscape ? 297 : 210;
    return (paper - settings.leftMargin - settings.rightMargin) * 96 / 25.4;
}

} // namespace

ColumnText::ColumnText(const PageSettings &settings, double percent)
    : m_metrics(smallFont(settings)), m_width((sheetWidth(settings) * percent / 100 - cellMargins) * unit)
{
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
    const double blank = lines.last().isEmpty() ? 0 : widthOf(" ");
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

int ColumnText::lineCount(const QString &text)
{
    const QString shape = shapeOf(text);
    const auto known = m_lineCounts.constFind(shape);
    return known != m_lineCounts.constEnd() ? *known : *m_lineCounts.insert(shape, int(wrap(shape).count(u'\n')) + 1);
}

static constexpr int longestText = 31; // lines of an entry's own description

QString TextColumns::eventOf(const BookEntry &entry)
{
    QStringList texts;
    if (!entry.event.isEmpty())
        texts << event.wrap(entry.event);
    if (!entry.ownText.isEmpty())
        texts << event.wrap(entry.ownText, longestText);
    return texts.join(u'\n');
}

int TextColumns::eventLines(const BookEntry &entry)
{
    return (entry.event.isEmpty() ? 0 : event.lineCount(entry.event))
        + (entry.ownText.isEmpty() ? 0 : std::min(event.lineCount(entry.ownText), longestText));
}
