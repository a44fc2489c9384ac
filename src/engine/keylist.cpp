#include "engine/keylist.h"

#include <algorithm>

static constexpr int blockSize = 512;
static constexpr int searchedUpTo = 8 * blockSize;

/// Whether the places of so many keys are worth a list by key; a few enormous ones are searched for.
static bool isDense(int greatest, int count)
{
    return greatest / 64 < count + 32 * blockSize;
}

void KeyList::assign(std::vector<int> keys)
{
    m_blocks.clear();
    m_order.clear();
    m_blockOf = {};
    m_size = int(keys.size());
    if (m_size > searchedUpTo)
        if (const auto [least, greatest] = std::ranges::minmax(keys); least >= 0 && isDense(greatest, m_size))
            m_blockOf.assign(size_t(greatest) + 1, -1);
    for (int from = 0; from < m_size || from == 0; from += blockSize) {
        const int number = int(m_blocks.size());
        const auto begin = keys.begin() + from;
        m_blocks.push_back({{begin, begin + std::min(blockSize, m_size - from)}, from});
        m_order.push_back(number);
        if (!m_blockOf.empty())
            for (const int key : m_blocks.back().keys)
                m_blockOf[size_t(key)] = number;
    }
}

int KeyList::blockAt(int place) const
{
    const auto behind = std::upper_bound(m_order.begin(), m_order.end(), place, [this](int place, int number) {
        return place < m_blocks[size_t(number)].first;
    });
    return int(behind - m_order.begin()) - 1;
}

int KeyList::at(int place) const
{
    const Block &block = m_blocks[size_t(m_order[size_t(blockAt(place))])];
    return block.keys[size_t(place - block.first)];
}

int KeyList::placeOf(int key) const
{
    const auto placeIn = [key](const Block &block) {
        const auto found = std::find(block.keys.begin(), block.keys.end(), key);
        return found == block.keys.end() ? -1 : block.first + int(found - block.keys.begin());
    };
    if (!m_blockOf.empty()) {
        const int number = key >= 0 && size_t(key) < m_blockOf.size() ? m_blockOf[size_t(key)] : -1;
        return number < 0 ? -1 : placeIn(m_blocks[size_t(number)]);
    }
    for (const Block &block : m_blocks)
        if (const int place = placeIn(block); place >= 0)
            return place;
    return -1;
}

void KeyList::remember(int key, int block)
{
    if (m_blockOf.empty())
        return;
    if (key < 0 || !isDense(key, m_size)) {
        m_blockOf = {};
        return;
    }
    if (size_t(key) >= m_blockOf.size())
        m_blockOf.resize(std::max(size_t(key) + 1, m_blockOf.size() + m_blockOf.size() / 8), -1);
    m_blockOf[size_t(key)] = block;
}

void KeyList::insert(int place, int key)
{
    if (m_blocks.empty())
        assign({});
    // At a border the key joins the block before it, so that appending fills the last one.
    const int order = blockAt(std::max(place - 1, 0));
    const int number = m_order[size_t(order)];
    Block &block = m_blocks[size_t(number)];
    block.keys.insert(block.keys.begin() + (place - block.first), key);
    ++m_size;
    remember(key, number);
    if (int(block.keys.size()) > 2 * blockSize)
        split(order);
    renumber(order + 1);
    if (m_blockOf.empty() && m_size > 2 * searchedUpTo) { // no longer short
        std::vector<int> keys;
        copy(0, m_size, keys);
        assign(std::move(keys));
    }
}

void KeyList::split(int order)
{
    const int number = int(m_blocks.size());
    m_blocks.emplace_back();
    Block &full = m_blocks[size_t(m_order[size_t(order)])];
    Block &next = m_blocks.back();
    next.keys.assign(full.keys.begin() + blockSize, full.keys.end());
    full.keys.resize(blockSize);
    full.keys.shrink_to_fit();
    m_order.insert(m_order.begin() + order + 1, number);
    for (const int key : next.keys)
        remember(key, number);
}

void KeyList::removeAt(int place)
{
    const int order = blockAt(place);
    Block &block = m_blocks[size_t(m_order[size_t(order)])];
    const auto gone = block.keys.begin() + (place - block.first);
    remember(*gone, -1);
    block.keys.erase(gone);
    --m_size;
    renumber(order + 1);
}

void KeyList::renumber(int from)
{
    for (size_t order = size_t(std::max(from, 1)); order < m_order.size(); ++order) {
        const Block &before = m_blocks[size_t(m_order[order - 1])];
        m_blocks[size_t(m_order[order])].first = before.first + int(before.keys.size());
    }
}

void KeyList::copy(int from, int count, std::vector<int> &keys) const
{
    keys.clear();
    count = std::min(count, m_size - from);
    for (int order = count > 0 ? blockAt(from) : 0; int(keys.size()) < count; ++order) {
        const Block &block = m_blocks[size_t(m_order[size_t(order)])];
        const auto begin = block.keys.begin() + (from + int(keys.size()) - block.first);
        keys.insert(keys.end(), begin, begin + std::min<ptrdiff_t>(block.keys.end() - begin, count - int(keys.size())));
    }
}
