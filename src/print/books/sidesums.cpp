#include "print/books/sidesums.h"
#include "entries/books.h"
#include "entries/columns.h"

PositionSums &PositionSums::operator+=(const PositionSums &other)
{
    net += other.net;
    vat += other.vat;
    gross += other.gross;
    return *this;
}

PositionSums SumBlock::total() const
{
    PositionSums sums;
    for (const Line &line : lines)
        sums += line.sums;
    return sums;
}

std::optional<LedgerSide> sideOf(int column)
{
    if (revenueSide.has(column))
        return RevenueSide;
    if (expenseSide.has(column))
        return ExpenseSide;
    return std::nullopt;
}

void SideSums::add(const SummedPosition &position)
{
    const auto side = sideOf(position.column);
    if (!side)
        return;
    if (position.kind != EntryKind::None)
        m_rates[*side][position.kind][int(position.rate)] += position;
    m_columns[*side][position.column] += position;
    if (*side == RevenueSide || position.rate == VatRate::Np)
        return;
    m_purposes[position.purpose] += position;
    if (position.column == fixedAssetColumn)
        m_assetPurposes[position.purpose] += position;
}

std::vector<SumBlock> SideSums::byRate(LedgerSide side) const
{
    std::vector<SumBlock> blocks;
    for (const auto &[kind, rates] : m_rates[side]) {
        SumBlock &block = blocks.emplace_back(SumBlock{nameLetterOf(kind), {}});
        for (const auto &[rate, sums] : rates)
            block.lines.push_back({vatRateTexts.at(size_t(rate)), sums});
    }
    return blocks;
}

std::vector<SumBlock> SideSums::byPurpose() const
{
    std::vector<SumBlock> blocks;
    for (const auto &[kind, purposes] : {std::pair{"PZ", &m_purposes}, std::pair{"ST", &m_assetPurposes}}) {
        if (purposes->empty())
            continue;
        SumBlock &block = blocks.emplace_back(SumBlock{kind, {}});
        for (const auto &[purpose, sums] : *purposes)
            block.lines.push_back({purposeName(Purpose(purpose)), sums});
    }
    return blocks;
}

SumBlock SideSums::byColumn(LedgerSide side) const
{
    SumBlock block;
    for (const auto &[column, sums] : m_columns[side])
        block.lines.push_back({LedgerColumnShortName(column), sums});
    return block;
}
