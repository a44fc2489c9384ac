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

/// Whether any figure takes the same room there; in some fonts "11" is narrower than "10".
bool ColumnText::areDigitsAlikeBeside(QChar sign)
{
    const auto known = m_digitsAlike.constFind(sign);
    if (known != m_digitsAlike.constEnd())
        return *known;
    const auto width = [this](QChar one, QChar other) { return m_metrics.horizontalAdvance(QString(one) + other); };
    bool alike = true;
    for (char16_t figure = u'1'; alike && figure <= u'9'; ++figure)
        alike = width(sign, figure) == width(sign, u'0') && width(figure, sign) == width(u'0', sign);
    return *m_digitsAlike.insert(sign, alike);
}

/// Each document has another number, and most of them the same width.
double ColumnText::widthOf(QString word)
{
    if (std::ranges::any_of(word, isFigure)
        && std::ranges::all_of(word, [this](QChar sign) { return areDigitsAlikeBeside(sign); }))
        std::ranges::replace_if(word, isFigure, u'0');
    const auto known = m_widths.constFind(word);
    return known != m_widths.constEnd() ? *known : *m_widths.insert(word, m_metrics.horizontalAdvance(word));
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
    constexpr int textsKept = 10'000;
    auto known = m_wrapped.constFind(text);
    if (known == m_wrapped.constEnd()) {
        if (m_wrapped.size() == textsKept) // numbers of documents, mostly
            m_wrapped.clear();
        known = m_wrapped.insert(text, wrapAll(text));
    }
    return lineCount(*known) <= most ? *known : known->section(u'\n', 0, most - 1);
}

QString ColumnText::wrapAll(const QString &text)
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
    return lines.join(u'\n');
}
