#include "print/books/stocktaking.h"
#include <algorithm>

namespace {

using Blocks = std::vector<StocktakingBlock>;

bool isFirstOfYear(QDate date)
{
    return date.month() == 1 && date.day() == 1;
}
bool isLastOfYear(QDate date)
{
    return date.month() == 12 && date.day() == 31;
}

/// From stocktaking to stocktaking, since the first of January.
Blocks intervals(const std::vector<Stocktaking> &taken, QDate periodBegin, QDate periodEnd)
{
    if (taken.empty())
        return {{periodBegin, periodEnd, {}, {}}};
    Blocks blocks;
    if (!isFirstOfYear(taken.front().date))
        blocks.push_back({QDate(periodBegin.year(), 1, 1), taken.front().date.addDays(-1), {}, {}});
    for (size_t i = 0; i < taken.size(); ++i) {
        const bool last = i + 1 == taken.size();
        const QDate from = i == 0 ? taken[i].date : taken[i].date.addDays(1);
        StocktakingBlock block{
            from, last ? periodEnd : taken[i + 1].date, StocktakingBlock::Value{from, taken[i].value}, {}};
        if (!last)
            block.closing = StocktakingBlock::Value{taken[i + 1].date, taken[i + 1].value};
        blocks.push_back(block);
    }
    if (isLastOfYear(taken.back().date) && blocks.size() > 1) { // nothing comes after it
        blocks.pop_back();
        blocks.back().to = periodEnd;
        blocks.back().closing.reset();
        if (blocks.back().opening)
            blocks.back().closing = StocktakingBlock::Value{periodEnd, taken.back().value};
    }
    return blocks;
}

void dropLone(StocktakingBlock &block)
{
    if (block.opening.has_value() != block.closing.has_value()) {
        block.opening.reset();
        block.closing.reset();
    }
}

} // namespace

Blocks stocktakingBlocks(const std::vector<Stocktaking> &taken, QDate periodBegin, QDate periodEnd)
{
    Blocks blocks = intervals(taken, periodBegin, periodEnd);
    size_t first = blocks.size() - 1;
    while (first > 0 && blocks[first].opening && blocks[first].from > periodBegin)
        --first;
    blocks.erase(blocks.begin(), blocks.begin() + qsizetype(first));
    blocks.front().from = periodBegin;

    for (StocktakingBlock &block : blocks)
        dropLone(block);
    if (blocks.size() > 1 && blocks.back().from > periodEnd) // after a stocktaking on the last day
        blocks.pop_back();
    if (blocks.size() > 1) {
        StocktakingBlock all{periodBegin, blocks.back().to, {}, {}, true};
        const auto opened = std::find_if(blocks.begin(), blocks.end(), [](auto &block) { return block.opening; });
        const auto closed = std::find_if(blocks.rbegin(), blocks.rend(), [](auto &block) { return block.closing; });
        if (opened != blocks.end() && closed != blocks.rend()) {
            all.opening = opened->opening;
            all.closing = closed->closing;
        }
        blocks.push_back(all);
    }
    return blocks;
}
