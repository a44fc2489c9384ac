#pragma once

#include <QtGlobal>
#include <vector>

/// The keys of a cursor's rows in their order: 8 bytes a row. Finding a key's place, and putting one in or out
/// anywhere, cost the same few hundred nanoseconds in a list of ten rows and of a million. Keys are positive and stand
/// in it once.
class KeyList {
public:
    void assign(std::vector<int> keys);
    void clear() { assign({}); }

    int size() const { return m_size; }
    int at(int place) const;
    int placeOf(int key) const; ///< -1 when it is not there
    void insert(int place, int key);
    void append(int key) { insert(m_size, key); }
    void removeAt(int place);

    void copy(int from, int count, std::vector<int> &keys) const; ///< replaces `keys` by so many from there on

private:
    struct Block {
        std::vector<int> keys;
        int first = 0; ///< place of its first key
    };
    int blockAt(int place) const; ///< number of the block in order
    void renumber(int from);
    void remember(int key, int block);
    void split(int number);

    std::vector<Block> m_blocks; ///< in no order; their numbers stay
    std::vector<int> m_order; ///< numbers of the blocks, first to last
    std::vector<int> m_blockOf; ///< by key; -1: not there. Not kept for short lists, they are searched
    int m_size = 0;
};
