/*
 * Turns the HTML of one page file into sheets of text. The style sheets are read from the parsed
 * tree first, since tables need them. Then `PinFlow` walks the tree, and its lines and the rows of
 * tables are gathered as blocks in the order of the page. `cut` deals the blocks out to sheets,
 * dividing a block only when it is too tall for one.
 */
#include "print/pin/pinpage.h"

#include "html/markup.h"
#include <gumbo.h>
#include <iterator>
#include <numeric>

namespace {

/// Tables that take no more than this part of a page stay on one.
constexpr double smallTable = 0.15;

QString styleSheet(const GumboInternalNode &node)
{
    if (node.type != GUMBO_NODE_ELEMENT)
        return {};
    QString css;
    for (unsigned i = 0; i < node.v.element.children.length; ++i) {
        const auto &child = *static_cast<const GumboNode *>(node.v.element.children.data[i]);
        // Joins the text of the STYLE elements in the order of the document, however deep they
        // stand.
        css += node.v.element.tag == GUMBO_TAG_STYLE && child.type == GUMBO_NODE_TEXT
            ? QString::fromUtf8(child.v.text.text)
            : styleSheet(child);
    }
    return css;
}

/// Lines of text between tables.
std::vector<PinBlock> blocksOf(const std::vector<PinFlow::Line> &texts, int width)
{
    std::vector<PinBlock> blocks;
    for (const PinFlow::Line &line : texts) {
        QStringList lines = line.text == PinFlow::rule ? QStringList(QString(width, u'-')) : wrapped(line.text, width);
        // Needs the wrapped lines still together; after this each becomes a block, and a sheet may
        // end between them.
        endBoldWithLines(lines);
        for (const QString &text : lines)
            blocks.push_back({{{aligned(text, width, line.alignment)}}, {}});
    }
    return blocks;
}

void keepTogether(std::vector<PinBlock> &blocks, int height)
{
    const int whole = std::accumulate(blocks.begin(), blocks.end(), 0,
                                      [](int sum, const PinBlock &block) { return sum + block.height(); });
    // With a height of 60 the limit is 9 lines: a table of 9 becomes one block, one of 10 stays in
    // rows.
    if (blocks.size() < 2 || whole > height * smallTable)
        return;
    // The heading of the first block is the one that remains for the joined table.
    for (size_t i = 1; i < blocks.size(); ++i)
        blocks[0].lines.insert(blocks[0].lines.end(), blocks[i].lines.begin(), blocks[i].lines.end());
    blocks.resize(1);
}

std::vector<PinSheet> cut(const std::vector<PinBlock> &blocks, int height)
{
    std::vector<PinSheet> sheets(1);
    int used = 0;
    // Thin lines take no room in the count, so `used` can stay at the height while they are added.
    const auto add = [&](const PinLine &line) {
        if (!line.thin && ++used > height) { // a block that is taller than a page
            sheets.emplace_back();
            used = 1;
        }
        sheets.back().lines.push_back(line);
    };
    for (const PinBlock &block : blocks) {
        // At a height of 60 with 58 used, a block of 3 lines opens a new sheet. Its heading is
        // repeated there and counts as used.
        if (used > 0 && used + block.height() > height) {
            if (block.lines.size() == 1 && isBlank(block.lines.front().text))
                continue; // the end of the page sets apart as well
            sheets.emplace_back();
            used = 0;
            if (block.heading)
                std::ranges::for_each(*block.heading, add);
        }
        std::ranges::for_each(block.lines, add);
    }
    // There is at least one sheet, even for an empty page; a single one is both first and last.
    sheets.front().first = sheets.back().last = true;
    return sheets;
}

} // namespace

std::vector<PinSheet> pinSheets(const QString &html, const PinSettings &settings)
{
    // Stands before the walks, because `styleSheet` and `PinFlow` call themselves for each level
    // of nesting.
    checkNesting(html);
    // Gumbo's tree points into this text, so it must live longer than `page`.
    const QByteArray utf8 = html.toUtf8();
    const std::unique_ptr<GumboOutput, void (*)(GumboOutput *)> page(
        gumbo_parse_with_options(&kGumboDefaultOptions, utf8.constData(), size_t(utf8.size())),
        [](GumboOutput *output) { gumbo_destroy_output(&kGumboDefaultOptions, output); });
    const PinStyles styles = pinStyles(styleSheet(*page->root));

    std::vector<PinBlock> blocks;
    const auto add = [&blocks](std::vector<PinBlock> more) { std::ranges::move(more, std::back_inserter(blocks)); };
    PinFlow flow;
    flow.onTable = [&](const GumboInternalNode &table) {
        // The text before the table goes in first; the call after the walk adds what follows the
        // last table.
        add(blocksOf(flow.take(), settings.width));
        std::vector<PinBlock> rows = pinTable(table, styles, settings);
        keepTogether(rows, settings.height);
        add(std::move(rows));
    };
    flow.add(*page->root);
    add(blocksOf(flow.take(), settings.width));
    return cut(blocks, settings.height);
}
