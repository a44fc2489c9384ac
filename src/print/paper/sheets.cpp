/*
 * Lays out the page files of a printout, keeps the results packed in m_pages under their file
 * names, and paints them with header and footer on a printer or PDF. Layout runs in tasks on other
 * threads, but m_pages is filled only by the thread that calls these methods. Counting can go on
 * in small portions through countOn, or all at once through prepare, which run calls so that the
 * number of printed pages is known before any is painted. Sizes are in pixels of 1/96 inch until
 * print scales them to the device.
 */
#include "print/paper/sheets.h"
#include "base/clock.h"
#include "base/errors.h"
#include "base/files.h"
#include "base/formats.h"
#include "core/layoutpictures.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/settings.h"
#include <QCoreApplication>
#include <QDataStream>
#include <QDeadlineTimer>
#include <QFileInfo>
#include <QFontMetricsF>
#include <QPageLayout>
#include <QPagedPaintDevice>
#include <QPainter>

namespace {

// Pixels in a millimetre: 210 of them make about 793.7 pixels.
constexpr double millimetre = 96 / 25.4;

QFont frameFont(double points, bool bold = false)
{
    QFont font("Arial");
    // Larger by HtmlPage::unit than on paper; write() scales it down again. So 8 points are 10.67
    // pixels times that unit, and rounding to whole pixels loses less.
    font.setPixelSize(qRound(points * 96 / 72 * HtmlPage::unit));
    font.setBold(bold);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

/// Writes one line with its right or left end at `at`, on the baseline, and answers its width.
double write(QPainter &painter, QPointF at, const QFont &font, const QString &text, bool toTheLeft = false)
{
    constexpr double unit = HtmlPage::unit;
    // Measured in the enlarged font and divided back, so callers can reckon in page pixels.
    const double width = QFontMetricsF(font).horizontalAdvance(text) / unit;
    painter.save();
    // Moved before scaling, because the place is given in page pixels.
    painter.translate(at - QPointF(toTheLeft ? width : 0, 0));
    painter.scale(1 / unit, 1 / unit);
    painter.setFont(font);
    painter.drawText(QPointF(), text);
    painter.restore();
    return width;
}

/// From a place in a page's text on; -1 where there are fewer.
qsizetype behindRows(const QByteArray &text, qsizetype at, int count)
{
    // Each search begins one character behind the last find, so the same row isn't counted twice.
    // The place answered is where the closing tag of the last row begins.
    for (; count > 0 && at >= 0; --count)
        at = text.indexOf("</TR>", at + 1);
    return at;
}

} // namespace

Sheets::Sheets(const Printout &printout, QSizeF paper)
    : m_printout(printout), m_paper(printout.paper.value_or(paper) * millimetre), m_pictures(folderOfPictures())
{
}

QSizeF Sheets::paper(const PrintoutPage &page) const
{
    // The page's own direction, where it has one, goes before the setting for the whole printout.
    return page.landscape.value_or(m_printout.settings.landscape) ? m_paper.transposed() : m_paper;
}

QMarginsF Sheets::margins() const
{
    return m_printout.frame.margins(m_printout.settings);
}

QSizeF Sheets::room(const PrintoutPage &page) const
{
    // At least 50 mm each way, so that large margins can't leave a width or height of nothing or
    // less.
    return paper(page).shrunkBy(margins()).expandedTo(QSizeF(50, 50) * millimetre); // whatever the margins are
}

HtmlStyle Sheets::style() const
{
    HtmlStyle style;
    style.fontName = m_printout.settings.fontName.toUtf8();
    style.fontSize = m_printout.settings.fontSize;
    if (!m_pictures.isEmpty())
        style.pictureFolders += m_pictures;
    return style;
}

HtmlPage Sheets::layOut(const PrintoutPage &page) const
{
    HtmlPage laidOut = HtmlPage::load(page.written(), style());
    laidOut.layOut(room(page));
    return laidOut;
}

std::optional<HtmlPage> Sheets::beginningOf(const PrintoutPage &page) const
{
    constexpr int rows = 100; // of the smallest letters these fill a sheet
    if (isLaidOut(page))
        return {};
    const QByteArray text = readFile(page.written());
    const qsizetype end = behindRows(text, 0, rows);
    // A beginning is made only when 100 more rows follow the first 100: a page of 150 rows gives
    // none and is laid out whole.
    if (end < 0 || behindRows(text, end, rows) < 0)
        return {};
    // The text comes from memory here, so the folder of its file is passed along. The result isn't
    // put into m_pages, since its sheets aren't those of the whole page.
    HtmlPage beginning(text.left(end), QFileInfo(page.file).path(), style()); // what is open there ends there
    beginning.layOut(room(page));
    return beginning;
}

HtmlPage Sheets::laidOut(const PrintoutPage &page)
{
    // A page that nobody has prepared is laid out here, while the caller waits.
    if (!m_pages.contains(page.file))
        m_pages[page.file] = pack(layOut(page));
    HtmlPage laidOut;
    // Unpacked anew at each call, so a caller that needs several sheets of one page should keep
    // the result, as print() does.
    const QByteArray bytes = qUncompress(m_pages[page.file].bytes);
    QDataStream stream(bytes);
    stream >> laidOut;
    return laidOut;
}

PrintRun Sheets::run(const PrintChoice &choice)
{
    // Lists every page file that printRun will ask about, so each count is in m_pages by then.
    prepare(chosenPages(m_printout, choice));
    return printRun(m_printout, choice, [this](const PrintoutPage &page) { return m_pages[page.file].sheets; });
}

std::function<Sheets::Packed()> Sheets::taskOf(const PrintoutPage &page) const
{
    // File, style and room are worked out now, on the calling thread, and kept in the task. It
    // holds no pointer to this object and may outlast it.
    return [file = page.written(), style = style(), room = room(page)] {
        HtmlPage laidOut = HtmlPage::load(file, style);
        laidOut.layOut(room);
        return pack(laidOut);
    };
}

Sheets::Packed Sheets::pack(const HtmlPage &laidOut)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << laidOut;
    // Level 1 is the fastest compression. The number of sheets stands beside the bytes, so
    // counting needs no unpacking.
    return {qCompress(bytes, 1), laidOut.sheetCount()};
}

std::vector<const PrintoutPage *> Sheets::missing(const std::vector<const PrintoutPage *> &pages) const
{
    std::vector<const PrintoutPage *> missing;
    for (const PrintoutPage *page : pages)
        if (!m_pages.contains(page->file))
            missing.push_back(page);
    return missing;
}

// Meant to be called again and again while it answers true. The document matters only when a count
// begins; until that one is through, later calls go on with its pages.
bool Sheets::countOn(int document)
{
    if (!m_ahead) {
        m_counted = missing(chosenPages(m_printout, {.document = document}));
        // The function reads m_counted whenever a further task begins, so the list must not change
        // while m_ahead exists.
        m_ahead = std::make_unique<Ahead<Packed>>(m_counted.size(),
                                                  [this](size_t place) { return taskOf(*m_counted[place]); });
        m_next = 0;
    }
    // Takes finished pages for about 10 milliseconds and doesn't wait for one that is still being
    // made. The place is checked first, because isNextMade() needs a page that is left to take.
    for (const QDeadlineTimer end(10); m_next < m_counted.size() && !end.hasExpired() && m_ahead->isNextMade();) {
        const QString &file = m_counted[m_next++]->file; // whose turn it was, also when it can't be laid out
        m_pages[file] = m_ahead->take();
    }
    const bool going = m_next < m_counted.size();
    if (!going)
        m_ahead.reset();
    return going;
}

// Adds up the sheets of the page files before this one. With files of 2, 3 and 1 sheets, the first
// sheet of the second file gets number 3 of 6.
Side Sheets::side(int document, int page, int sheet) const
{
    const PrintoutDocument &shown = m_printout.documents()[size_t(document)];
    Side side = {.document = &shown, .page = &shown.pages[size_t(page)], .sheet = sheet, .number = sheet + 1};
    for (size_t i = 0; i < shown.pages.size(); ++i) {
        const auto known = m_pages.constFind(shown.pages[i].file);
        if (known == m_pages.constEnd()) {
            // One unknown file makes the total unknown, which is 0. The number is lost only if
            // that file comes before the shown one.
            side.documentTotal = 0;
            side.number = int(i) < page ? 0 : side.number;
            break;
        }
        side.documentTotal += known->sheets;
        side.number += int(i) < page ? known->sheets : 0;
    }
    side.documentNumber = side.number;
    return side;
}

void Sheets::prepare(const std::vector<const PrintoutPage *> &pages)
{
    // Ends the count that countOn has begun; what it has already put into m_pages stays and isn't
    // made again.
    m_ahead.reset();
    const auto missing = this->missing(pages);
    if (missing.empty())
        return;
    // The references are good because next() asks for tasks on this thread, while the list still
    // exists.
    Ahead<Packed> packed(missing.size(), [&](size_t place) { return taskOf(*missing[place]); });
    Progress progress(20, int(missing.size()), "Obliczanie liczby stron", "Obliczanie");
    for (const PrintoutPage *page : missing) {
        // Pages finished before the user breaks off stay in m_pages, so another attempt begins
        // further on.
        if (!progress.step())
            throw AbortError();
        // Results come in the order of the list, so each one belongs to the page of this round.
        m_pages[page->file] = packed.next();
    }
}

void Sheets::paintContent(QPainter &painter, const HtmlPage &page, int sheet) const
{
    painter.save();
    painter.translate(margins().left(), margins().top());
    page.paintSheet(painter, sheet);
    painter.restore();
}

// Needs a side with a document and a page; print() skips the empty ones before it gets here.
void Sheets::paintFrame(QPainter &painter, const Side &side, int total) const
{
    const SheetFrame &frame = m_printout.frame;
    const QMarginsF room = margins();
    const QRectF inside = QRectF(QPointF(), paper(*side.page)).marginsRemoved(room);
    painter.setPen(QPen(Qt::black, 1));
    painter.setBrush(Qt::NoBrush);

    if (frame.header) {
        constexpr double indent = 7;
        // The box lies above the room of the content, inside the top margin.
        const QRectF box(inside.left(), inside.top() - frame.gap - frame.headerHeight, inside.width(),
                         frame.headerHeight);
        painter.drawRect(box);
        const double line = box.top() + 13;
        const QFont plain = frameFont(8);
        // Either each document counts its own pages under its title, or the numbers run through
        // the whole printout.
        const bool own = frame.numberDocuments;
        const QString label = own       ? side.document->pages.front().title + " strona "
            : frame.pageLabel.isEmpty() ? QString("Strona ")
                                        : frame.pageLabel;
        double right = box.right() - indent;
        // 0 stands for a number that side() couldn't know yet.
        const auto counted = [](int number) { return number ? QString::number(number) : QString("…"); };
        // Written from right to left, each piece ending where the one before it begins: for
        // "Strona 3/12" first "/12", then a bold "3", then the label.
        right -= write(painter, {right, line}, plain, '/' + counted(own ? side.documentTotal : total), true);
        right -=
            write(painter, {right, line}, frameFont(8, true), counted(own ? side.documentNumber : side.number), true);
        right -= write(painter, {right, line}, plain, label, true) + indent;

        const double left = box.left() + indent;
        const QString text = frame.headerText.isEmpty() ? session().firm().name : frame.headerText;
        // Shortened to what the page number has left over. The font is measured enlarged, so the
        // width is enlarged too.
        write(painter, {left, line}, plain,
              QFontMetricsF(plain).elidedText(text, Qt::ElideRight, (right - left) * HtmlPage::unit));
    }
    if (frame.footer) {
        const double top = inside.bottom() + frame.gap;
        painter.drawLine(QPointF(inside.left(), top), QPointF(inside.right(), top));
        const QFont font = frameFont(6);
        write(painter, {inside.left(), top + frame.footerHeight - 2}, font, footerText());
        if (ProgIniReadBool(u"Wydruki HTML", u"DataICzasWStopce", false))
            write(painter, {inside.right(), top + frame.footerHeight - 2}, font, footerTime(), true);
    }
}

void Sheets::print(QPagedPaintDevice &device, const PrintRun &run, const std::function<bool(const Side &)> &onSide)
{
    const auto lie = [&](const Side &side) {
        // An empty side has no page to ask and takes the paper as it is.
        const QSizeF size = side.page ? paper(*side.page) : m_paper;
        const QPageSize paper(m_paper / millimetre, QPageSize::Millimeter, {}, QPageSize::FuzzyMatch);
        QPageLayout layout(paper, size.width() > size.height() ? QPageLayout::Landscape : QPageLayout::Portrait, {});
        // The margins are painted as part of the page, so the device must not add its own.
        layout.setMode(QPageLayout::FullPageMode);
        if (!device.setPageLayout(layout))
            throw Error("Nie można ustawić strony wydruku");
    };

    QPainter painter;
    HtmlPage page;
    const PrintoutPage *current = nullptr;
    for (const Side &side : run.sides) {
        // Asked before the side gets a page on the device, so a run that is stopped has no blank
        // page at its end.
        if (onSide && !onSide(side))
            break;
        // Before begin() or newPage(), because a new page takes the layout that is set at that
        // time.
        lie(side);
        if (painter.isActive() ? !device.newPage() : !painter.begin(&device))
            throw Error("Nie można rozpocząć drukowania");
        // The page has been begun all the same, and so comes out blank.
        if (!side.page)
            continue;
        // Sides of one page file follow each other, so it is unpacked once for all its sheets.
        if (side.page != current) {
            page = laidOut(*side.page);
            current = side.page;
        }
        painter.save();
        // From here on one unit is 1/96 inch on every device: at 600 dots per inch the factor is
        // 6.25.
        painter.scale(device.logicalDpiX() / 96.0, device.logicalDpiY() / 96.0);
        paintContent(painter, page, side.sheet);
        paintFrame(painter, side, run.total);
        painter.restore();
    }
}

QString footerText()
{
    return "Druk: " + QCoreApplication::applicationName() + u' ' + QCoreApplication::applicationVersion();
}

QString footerTime()
{
    // Read once, so that date and time belong together even around midnight.
    const QDateTime now = Clock::now();
    return "Data: " + formatDate(now.date()) + " Czas: " + now.time().toString(formats().time);
}
